/** Recognises scanned pages in the background: a fresh import first, the failures of earlier starts after it. */
import { setImmediate as nextTurn, setTimeout as wait } from "node:timers/promises";
import {
  comparePagePrepVersion,
  listDocumentsToPrepare,
  resetPagePrep,
  writePagePrepVersion,
} from "#data/documents/page-preparation.ts";
import { listPageImageDocumentIds } from "#data/documents/records.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import { DocumentQueue } from "../document-queue.ts";
import { emitDocuments } from "../emit.ts";
import { DocumentPages, type PreparationTools } from "./pages.ts";

/** However many pages are stored, the screens reload once in this time. */
const CHANGE_INTERVAL_MS = 1000;

/** `onPrepared` hears of a document whose waiting pages have had their attempts, as far as they go in this start. */
export function PagePreparation({
  onPrepared,
  ...tools
}: PreparationTools & { onPrepared(documentId: string): unknown }) {
  const { core } = tools;
  const db = () => core.store.db();
  const resuming = new Set<Promise<void>>();
  let resumption = new AbortController();
  let changeTimer: NodeJS.Timeout | undefined;

  function emitChange() {
    clearTimeout(changeTimer);
    changeTimer = undefined;
    emitDocuments(core);
  }

  const pages = DocumentPages(tools, () => {
    changeTimer ??= setTimeout(emitChange, CHANGE_INTERVAL_MS).unref();
  });

  const queue = DocumentQueue({
    store: core.store,
    queues: ["new", "retry"],
    async work({ id }, signal, from) {
      if (pages.isBroken()) return;
      const isThrough = await pages.prepareDocumentPages(id, from === "retry", signal);
      if (signal.aborted) return;
      onPrepared(id);
      if (isThrough && from === "new" && pages.hasRetryPages(id)) queue.add("retry", id);
    },
  });

  function enqueue(documentId: string) {
    if (!pages.isBroken()) queue.add("new", documentId);
  }

  /** An updated application may manage the pages that the last one could not. */
  async function resetAfterUpdate(signal: AbortSignal) {
    const change = comparePagePrepVersion(db(), core.appVersion);
    if (change === "none") return;
    for (const documentId of listPageImageDocumentIds(db())) {
      resetPagePrep(db(), documentId, change, core.clock());
      await nextTurn(undefined, { signal });
    }
    writePagePrepVersion(db(), core.appVersion, core.clock());
  }

  async function resumeWork(delayMs: number, signal: AbortSignal) {
    try {
      if (delayMs > 0) await wait(delayMs, undefined, { signal, ref: false });
      if (pages.isBroken()) return;
      await resetAfterUpdate(signal);
      if (!signal.aborted) listDocumentsToPrepare(db()).forEach(enqueue);
    } catch (error) {
      if (!signal.aborted) recordDiag(core, { area: "documents", step: "resume_preparation", error });
    }
  }

  return {
    enqueue,
    /** Takes up whatever the store says is left to do. */
    resume({ delayMs = 0 } = {}) {
      const task = resumeWork(delayMs, resumption.signal).finally(() => resuming.delete(task));
      resuming.add(task);
    },
    stopProject: queue.stopProject,
    async stopAll() {
      resumption.abort();
      resumption = new AbortController();
      await queue.stopAll();
      if (changeTimer) emitChange();
    },
    async idle() {
      await Promise.all(resuming);
      await queue.idle();
    },
  };
}
export type PagePreparation = ReturnType<typeof PagePreparation>;
