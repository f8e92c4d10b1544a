/**
 * Word and Excel files, as the exporters ask for them. The papers of 24 codes take seconds to write, so each file is
 * written in a thread of its own; its libraries are loaded there and leave with it.
 */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { PrintDocument, Watermark } from "#core/artifact/print-document.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { type DocxProfile, examDocxProfile, fileDocxProfile, lessonDocxProfile } from "./docx/profiles.ts";
import { distinctFigures, type FigurePngLookup } from "./figure-pngs.ts";
import type { OfficeJob } from "./office-thread.ts";

/** Rejects with whatever the thread throws. */
async function inThread(job: OfficeJob): Promise<Uint8Array> {
  const [bytes] = await once(
    new Worker(new URL("./office-thread.ts", import.meta.url), { workerData: job }),
    "message",
  );
  return bytes;
}

interface DocxRequest {
  watermark: Watermark;
  title: string;
  pngOf?: FigurePngLookup;
}

/** One file with a section for each document; set like an exam unless `profile` says otherwise. */
export function writeDocx(request: DocxRequest & { documents: PrintDocument[]; profile?: DocxProfile }) {
  const { documents, watermark, title, pngOf, profile = examDocxProfile } = request;
  const pngs = new Map(distinctFigures(documents).map(({ svg }) => [svg, pngOf?.(svg)]));
  return inThread({ docx: { documents, watermark, title, profile, pngs } });
}

type SingleRequest = DocxRequest & { document: PrintDocument };

/** A lesson plan or a research report. */
export const writeLessonDocx = ({ document, ...request }: SingleRequest) =>
  writeDocx({ ...request, documents: [document], profile: lessonDocxProfile });

/** A file that the assistant wrote. */
export const writeFileDocx = ({ document, ...request }: Omit<SingleRequest, "watermark">) =>
  writeDocx({ ...request, documents: [document], watermark: NO_WATERMARK, profile: fileDocxProfile });

/** The tables of a file that the assistant wrote. */
export const writeXlsx = (markdown: string) => inThread({ xlsx: markdown });
