/**
 * What the main process and the document worker say to each other. Neither side validates these records; the reading
 * is validated when it is stored.
 */
import type { CodedError } from "#core/base/coded-error.ts";
import type { BoundingBox, DocumentReading } from "#core/documents/reading.ts";
import type { DocumentKind } from "#core/documents/vocabulary.ts";

/** Paths of the files that the worker loads. */
export interface WorkerResources {
  tesseractCore: string;
  tesseractWasm: string;
  vieData: string;
}

/** The worker thread's `workerData`. Without resources it probes no picture and recognises no page. */
export interface WorkerStartData {
  resources?: WorkerResources;
}

/** The page count that a PDF claims, and whether its tree holds something that is neither a page nor a branch. */
export interface PageTree {
  count: number;
  broken: boolean;
}

export interface InspectResult {
  kind: DocumentKind;
  ext: "pdf" | "docx" | "pptx" | "png" | "jpg";
  pages: number;
  /** Only of a PDF; null when the tree cannot be walked. */
  tree?: PageTree | null;
}

export interface OcrPageLines {
  pageNo: number;
  lines: { text: string; box: BoundingBox }[];
}

export interface ReadInput {
  documentId: string;
  kind: DocumentKind;
  bytes: Uint8Array;
  /** As inspection found it. When absent, the tree is walked again. */
  tree?: PageTree | null;
  /** Pages that stalled an earlier attempt. */
  skip?: readonly number[];
  /** The pages that recognition is done with; one without lines gave none, or was given up. */
  ocr?: readonly OcrPageLines[];
}

export type WorkerJob =
  { op: "inspect"; bytes: Uint8Array } | { op: "read"; input: ReadInput } | { op: "recognize"; image: Uint8Array };

export type WorkerRequest = WorkerJob & { id: number };

export interface WorkerResults {
  inspect: InspectResult;
  read: DocumentReading;
  /** Tesseract's TSV text. */
  recognize: string;
}

/** A request is answered by "accepted" first, and by exactly one "result" or "error" last. */
export type WorkerReply = { id: number } & (
  | { type: "accepted" }
  | { type: "start"; page: number }
  | { type: "progress"; done: number; total: number }
  | { type: "beat" }
  | { type: "result"; value: WorkerResults[keyof WorkerResults] }
  | { type: "error"; code: CodedError["code"] | null; params?: CodedError["params"] }
);
