/**
 * The source documents of projects: imports them, reads them one at a time, and reads them again when their scanned
 * pages have been recognised. What is left to do always stands in the store, so a start takes up where the last one ended.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { listDocumentsToSettle, listPagesToSettle } from "#data/documents/page-preparation.ts";
import { listDocumentsBeingRead, setReadError } from "#data/documents/records.ts";
import type { ReadInput } from "#worker/messages.ts";
import { DocumentQueue } from "../document-queue.ts";
import { emitDocuments } from "../emit.ts";
import type { WorkerPool } from "../engine/worker-pool.ts";
import { findActiveProject, importIntoProject, sourceFileFilter } from "./import.ts";
import { DocumentReads, ocrLinesOf, type ReadTools } from "./read.ts";
import { listDocumentRows, viewDocument } from "./view.ts";

export function DocumentsService(tools: ReadTools & { reader: Pick<WorkerPool, "inspect"> }) {
  const { core, reader } = tools;
  const db = () => core.store.db();
  const { readQueuedDocument, rereadWithOcr } = DocumentReads(tools);
  /** The project of each import that is under way. */
  const imports = new Map<Promise<unknown>, string>();
  /** From inspection to the first read. */
  const pageTrees = new Map<string, ReadInput["tree"]>();
  /** A second read may fail; the same pages are offered once in a start, and not for ever. */
  const offered = new Set<string>();

  const reads = DocumentQueue({
    store: core.store,
    queues: ["read"],
    work(document, signal) {
      const tree = pageTrees.get(document.id);
      pageTrees.delete(document.id);
      return readQueuedDocument(document, tree, signal);
    },
  });

  const rereads = DocumentQueue({
    store: core.store,
    queues: ["reread"],
    async work(document, signal) {
      // Lets the window have its turn between the documents of a sweep, and the first read leave its queue.
      await nextTurn(undefined, { signal });
      if (document.status === "reading" || reads.has(document.id)) return;
      const due = listPagesToSettle(db(), document.id);
      const key = `${document.id}:${due}`;
      if (due.length === 0 || offered.has(key)) return;
      const ocr = ocrLinesOf(db(), document.id);
      // Without new text, a read that failed would only fail again.
      if (document.readError && ocr.every(({ lines }) => lines.length === 0)) return;
      await rereadWithOcr(document, ocr, signal);
      if (!signal.aborted) offered.add(key);
    },
  });

  const pickFile = () => core.shell.showOpenDialog(sourceFileFilter);

  function importFile(projectId: string, path: string) {
    const work = importIntoProject(core, reader, projectId, path)
      .then(({ outcome, documentId, tree }) => {
        if (outcome === "imported") {
          emitDocuments(core);
          pageTrees.set(documentId, tree);
          reads.add("read", documentId);
        }
        return { outcome, documentId };
      })
      .finally(() => imports.delete(work));
    imports.set(work, projectId);
    return work;
  }

  const applyOcr = (documentId: string) => rereads.add("reread", documentId);

  return {
    pickFile,
    importFile,
    async importDocument(projectId: string) {
      findActiveProject(db(), projectId);
      const path = await pickFile();
      return path === null ? { outcome: "cancelled" as const, documentId: null } : importFile(projectId, path);
    },
    list: (projectId: string) => listDocumentRows(db(), projectId),
    view: (documentId: string) => viewDocument(db(), documentId),

    resume() {
      for (const { id } of listDocumentsBeingRead(db())) if (!reads.has(id)) reads.add("read", id);
    },
    readAgain(documentId: string) {
      setReadError(db(), documentId, null);
      emitDocuments(core);
      reads.add("read", documentId);
    },
    applyOcr,
    /** Settles the pages that wait for nothing: recognised just before the last end, or left so by an older version. */
    sweepOcr() {
      listDocumentsToSettle(db()).forEach(applyOcr);
    },

    async stopProject(projectId: string) {
      await Promise.allSettled([...imports].flatMap(([work, id]) => (id === projectId ? [work] : [])));
      await Promise.all([reads.stopProject(projectId), rereads.stopProject(projectId)]);
    },
    /** What is imported afterwards is read again, as it must be after a sign-out. */
    async stopAll() {
      await Promise.allSettled(imports.keys());
      await Promise.all([reads.stopAll(), rereads.stopAll()]);
      pageTrees.clear();
    },
    async idle() {
      await reads.idle();
      await rereads.idle();
    },
  };
}
export type DocumentsService = ReturnType<typeof DocumentsService>;
