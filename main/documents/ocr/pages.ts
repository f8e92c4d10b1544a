/**
 * Recognises the scanned pages of one document, and keeps account of those that fail. A page gets one attempt in each
 * start of the application; the store counts them, and gives the page up after three.
 */
import { PagePrep } from "#core/documents/page-image.ts";
import { toPgm } from "#core/picture/gray.ts";
import { listPagesToPrepare, recordPagePrepFailure, savePagePrep } from "#data/documents/page-preparation.ts";
import { findDocument } from "#data/documents/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import { type PageSource, type PageWindowClient, pageSourceOf } from "../engine/page-window-client.ts";
import type { WorkerPool } from "../engine/worker-pool.ts";
import { errorName, logFailure } from "../log.ts";
import { CHECK_PAGE } from "./check-page.ts";
import { pageOcrRecord } from "./record.ts";

export interface PreparationTools {
  core: AppCore;
  renderer: Pick<PageWindowClient, "ocr">;
  reader: Pick<WorkerPool, "recognize">;
}

/** After so many failed pages in a row, the rest of a document waits for the next start. */
const MAX_CONSECUTIVE_FAILURES = 3;

/** A stop does not wait for the window or the recogniser: their work goes on unseen. */
const until = <Value>(signal: AbortSignal, work: Promise<Value>) =>
  new Promise<Value>((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener("abort", stop);
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop));
  });

/** `onChange` is called for each record that is stored. */
export function DocumentPages({ core, renderer, reader }: PreparationTools, onChange: () => void) {
  const db = () => core.store.db();
  /** Whether this machine can draw and recognise at all. "broken" lasts until the next start. */
  let pipeline: "unknown" | "works" | "broken" = "unknown";
  /** Pages that failed or were passed over in this start. */
  const skipped = new Set<string>();

  const isBroken = () => pipeline === "broken";
  const skip = (documentId: string, pages: number[]) => {
    for (const pageNo of pages) skipped.add(`${documentId}:${pageNo}`);
  };
  const waiting = (documentId: string, tried: boolean) =>
    listPagesToPrepare(db(), documentId, { tried }).filter((pageNo) => !skipped.has(`${documentId}:${pageNo}`));

  async function recognizePage(source: PageSource, pageNo: number, signal: AbortSignal) {
    const prepared = await until(signal, renderer.ocr(source, pageNo));
    const pgm = toPgm(prepared.image);
    const tsv = await until(signal, reader.recognize(pgm, source.key));
    signal.throwIfAborted();
    return pageOcrRecord(pageNo, prepared, pgm, tsv);
  }

  async function checkPipeline(signal: AbortSignal) {
    if (pipeline !== "unknown") return;
    try {
      PagePrep.parse(await recognizePage(CHECK_PAGE, 1, signal));
      pipeline = "works";
    } catch (error) {
      signal.throwIfAborted();
      logFailure("page preparation stopped for this start: the check page failed", errorName(error));
      pipeline = "broken";
    }
  }

  function recordFailure(documentId: string, pages: number[], failure: "refused" | "failed") {
    skip(documentId, pages);
    const counted = pipeline === "works";
    if (recordPagePrepFailure(db(), documentId, pages, failure, core.clock(), { counted })) onChange();
  }

  /** Prepares the first of the pages. The others share its failure when it is the file's. */
  async function attempt(documentId: string, source: PageSource, pages: number[], signal: AbortSignal) {
    const pageNo = pages[0]!;
    try {
      const record = await recognizePage(source, pageNo, signal);
      if (savePagePrep(db(), documentId, record, core.clock())) {
        pipeline = "works";
        onChange();
      }
      return "prepared";
    } catch (error) {
      signal.throwIfAborted();
      const name = errorName(error);
      const failure = name === "PageRefused" ? "refused" : "failed";
      skip(documentId, [pageNo]);
      logFailure("page preparation failed:", documentId, pageNo, failure, name);
      if (failure === "failed") await checkPipeline(signal);
      recordFailure(documentId, name === "FileUnreadable" ? pages : [pageNo], failure);
      return name === "FileUnreadable" || isBroken() ? "hopeless" : failure;
    }
  }

  return {
    isBroken,
    hasRetryPages: (documentId: string) => waiting(documentId, true).length > 0,

    /** Either the pages that were `tried` in an earlier start, or the others. True when each has had its attempt. */
    async prepareDocumentPages(documentId: string, tried: boolean, signal: AbortSignal) {
      const pages = waiting(documentId, tried);
      for (let failures = 0; pages.length > 0; ) {
        const document = findDocument(db(), documentId);
        const source = document && pageSourceOf(core.store, document);
        if (!source || signal.aborted || isBroken()) return false;
        const outcome = await attempt(documentId, source, pages, signal);
        pages.shift();
        if (outcome === "hopeless") return false;
        failures = outcome === "failed" ? failures + 1 : 0;
        if (failures < MAX_CONSECUTIVE_FAILURES) continue;
        skip(documentId, pages);
        if (pages.length > 0) logFailure("page preparation stopped for this start:", documentId, pages.length);
        return false;
      }
      return true;
    },
  };
}
