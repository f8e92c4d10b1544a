/** Has the worker read a stored document, and stores what comes of it: first as it is, later with its scans recognised. */

import type { DatabaseSync } from "node:sqlite";
import { setImmediate as nextTurn } from "node:timers/promises";
import { CodedError } from "#core/base/coded-error.ts";
import type { DocumentReading } from "#core/documents/reading.ts";
import { DocumentReadError } from "#core/documents/vocabulary.ts";
import { InvalidInputError } from "#data/base/errors.ts";
import { readLargeFile } from "#data/base/files.ts";
import type { HiddenBlocks } from "#data/documents/carried-exclusions.ts";
import { listFinishedPages } from "#data/documents/page-preparation.ts";
import { saveDocumentReading } from "#data/documents/readings.ts";
import { beginRead, type DocumentRecord, endRead, updatePagesRead } from "#data/documents/records.ts";
import type { OcrPageLines, ReadInput } from "#worker/messages.ts";
import type { AppCore } from "../../host/app-core.ts";
import { emitDocuments } from "../emit.ts";
import { AbortError, ReaderStall } from "../engine/worker-lane.ts";
import type { WorkerPool } from "../engine/worker-pool.ts";
import { errorName, logFailure } from "../log.ts";
import { exclusionClosure } from "../structure/exclusion-closure.ts";
import { placeholderReading } from "./placeholder.ts";

export interface ReadTools {
  core: AppCore;
  reader: Pick<WorkerPool, "read">;
  /** Hears of every reading that was stored. */
  onRead(documentId: string): Promise<void>;
}

/** Each stall costs most of a minute; a document with more of them is taken for unreadable. */
const MAX_SKIPPED_PAGES = 3;
const PROGRESS_STEP_PAGES = 5;
/** What Tesseract is less sure of is mostly stamps, signatures and ruling. */
const MIN_LINE_CONFIDENCE = 0.35;

const SQLITE_CONSTRAINT = 19;
/** The low byte of SQLite's code is the kind of failure. */
const isStoreRefusal = (error: unknown) =>
  error instanceof InvalidInputError || (((error as { errcode?: number }).errcode ?? 0) & 0xff) === SQLITE_CONSTRAINT;

const readErrorCode = (error: unknown) =>
  (error instanceof CodedError && DocumentReadError.safeParse(error.code).data) || "INTERNAL_ERROR";

/** A read starts from the file, so what was recognised for an earlier one goes along again. */
export const ocrLinesOf = (db: DatabaseSync, documentId: string): OcrPageLines[] =>
  listFinishedPages(db, documentId).map(({ pageNo, lines }) => ({
    pageNo,
    lines: lines
      .filter(({ text, conf }) => conf >= MIN_LINE_CONFIDENCE && /[\p{L}\p{N}]/u.test(text))
      .map(({ text, box }) => ({ text, box })),
  }));

export function DocumentReads({ core, reader, onRead }: ReadTools) {
  const db = () => core.store.db();

  function showProgress(documentId: string, pagesRead: number) {
    try {
      if (updatePagesRead(db(), documentId, pagesRead, core.clock())) emitDocuments(core);
    } catch {
      // The read is worth more than its progress bar.
    }
  }

  /** A page on which the worker hangs or dies is left out, and the read begins again. */
  async function readSkippingStalls(
    document: DocumentRecord,
    known: Pick<ReadInput, "tree" | "ocr">,
    signal: AbortSignal,
  ) {
    const input = {
      documentId: document.id,
      kind: document.kind,
      bytes: await readLargeFile(db(), document.sha256),
      ...known,
    };
    for (let skip: number[] = []; ; ) {
      let shown = 0;
      const onPage = (done: number) => {
        if (document.status !== "reading" || done < shown + PROGRESS_STEP_PAGES || signal.aborted) return;
        shown = done;
        showProgress(document.id, done);
      };
      try {
        return await reader.read({ ...input, skip }, { signal, onPage });
      } catch (error) {
        const page = error instanceof ReaderStall ? error.page : null;
        if (page === null || skip.includes(page) || skip.length >= MAX_SKIPPED_PAGES || signal.aborted) throw error;
        logFailure("document reader stopped on a page:", document.id, page);
        skip = [...skip, page];
      }
    }
  }

  function save(documentId: string, reading: DocumentReading, code: DocumentReadError | null) {
    const hiddenBy: HiddenBlocks = (sectionIds, structure) => exclusionClosure(sectionIds, structure).blocks;
    return saveDocumentReading(db(), documentId, reading, core.clock(), code, hiddenBy);
  }

  /** `onFailure` may store something in place of a reading, and says whether it did. A stopped read stores nothing. */
  async function readAndStore(
    document: DocumentRecord,
    known: Pick<ReadInput, "tree" | "ocr">,
    signal: AbortSignal,
    onFailure: (code: DocumentReadError) => boolean,
  ) {
    let reading: DocumentReading | undefined;
    let stored: boolean;
    try {
      reading = await readSkippingStalls(document, known, signal);
      // Receiving a long reading takes a blink, and so does storing it: the window has its turn between them.
      await nextTurn();
      stored = !signal.aborted && save(document.id, reading, null);
    } catch (error) {
      if (signal.aborted || error instanceof AbortError) return;
      // A full disk is not the document's fault: it stays as it is, and is read again at the next start.
      if (reading && !isStoreRefusal(error)) throw error;
      const code = readErrorCode(error);
      logFailure("document reading failed:", document.id, code, errorName(error));
      stored = onFailure(code);
    }
    if (!stored) return;
    // The citations of an open conversation may have got other ids.
    if (document.status !== "reading") core.emit("conversation");
    try {
      await onRead(document.id);
    } finally {
      emitDocuments(core);
    }
  }

  return {
    /** The first read. When it fails, the document keeps the reason and a reading without text. */
    async readQueuedDocument(document: DocumentRecord, tree: ReadInput["tree"], signal: AbortSignal) {
      if (document.status !== "reading" || document.readError) return;
      if (!beginRead(db(), document.id, core.clock())) return emitDocuments(core);
      showProgress(document.id, 0);
      try {
        await readAndStore(document, { tree }, signal, (code) => save(document.id, placeholderReading(document), code));
      } finally {
        endRead(db(), core.clock());
      }
    },
    /** When this fails, the document keeps the reading that it has. */
    rereadWithOcr: (document: DocumentRecord, ocr: OcrPageLines[], signal: AbortSignal) =>
      readAndStore(document, { ocr }, signal, () => false),
  };
}
