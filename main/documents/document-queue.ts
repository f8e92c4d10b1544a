/** Works through documents one at a time, and can be called off for a project or altogether. */
import { type DocumentRecord, findDocument } from "#data/documents/records.ts";
import type { StoreHandle } from "../host/store-handle.ts";

export function DocumentQueue<Queue extends string>(options: {
  store: StoreHandle;
  /** The most urgent first. Each is first in, first out, and holds a document once. */
  queues: readonly Queue[];
  work(document: DocumentRecord, signal: AbortSignal, queue: Queue): Promise<void>;
}) {
  const queues = new Map(options.queues.map((name) => [name, new Set<string>()]));
  let current: { document: DocumentRecord; controller: AbortController; done: Promise<void> } | undefined;

  function lookUp(documentId: string) {
    try {
      return findDocument(options.store.db(), documentId);
    } catch {
      // The store has closed. What was left undone is found again at the next start.
      return null;
    }
  }

  function takeNext() {
    for (const [queue, ids] of queues) {
      for (const id of ids) {
        ids.delete(id);
        const document = lookUp(id);
        if (document) return { document, queue };
      }
    }
    return undefined;
  }

  function pump() {
    const next = current ? undefined : takeNext();
    if (!next) return;
    const controller = new AbortController();
    const done = Promise.resolve()
      .then(() => options.work(next.document, controller.signal, next.queue))
      // The work records what it can of its failures; none may hold up the next document.
      .catch(() => {})
      .then(() => {
        current = undefined;
        pump();
      });
    current = { document: next.document, controller, done };
  }

  /** Forgets the waiting documents of the projects that are meant, and those that are gone. */
  function drop(isMeant: (projectId: string) => boolean) {
    for (const ids of queues.values()) {
      for (const id of ids) {
        const document = lookUp(id);
        if (!document || isMeant(document.projectId)) ids.delete(id);
      }
    }
  }

  async function stop(isMeant: (projectId: string) => boolean) {
    for (drop(isMeant); current && isMeant(current.document.projectId); drop(isMeant)) {
      current.controller.abort();
      await current.done;
    }
  }

  return {
    add(queue: Queue, documentId: string) {
      queues.get(queue)!.add(documentId);
      pump();
    },
    /** Waiting or in work. */
    has: (documentId: string) =>
      current?.document.id === documentId || [...queues.values()].some((ids) => ids.has(documentId)),
    /** Both settle when the work has ended. What is added later is worked on again. */
    stopProject: (projectId: string) => stop((id) => id === projectId),
    stopAll: () => stop(() => true),
    async idle() {
      while (current) await current.done;
    },
  };
}
