/** Keeps the documents of the last searches ready, since the next question is mostly about the same ones. */
import type { DatabaseSync } from "node:sqlite";
import { sum } from "#core/base/lists.ts";
import { readDocumentChunks } from "#data/documents/chunks.ts";
import { listDocumentExclusions } from "#data/documents/exclusions.ts";
import { readDocumentReading } from "#data/documents/readings.ts";
import { findDocument } from "#data/documents/records.ts";
import { type DocumentContext, documentContextIndex } from "./document-context.ts";

/** The text of some twenty long books. */
const CAPACITY_CHARS = 30_000_000;
/** That is hundreds of megabytes, which a teacher who has stopped asking gets back. */
const IDLE_MS = 10 * 60_000;

export function ContextCache(db: () => DatabaseSync) {
  /** The one that was used last stands last. */
  const kept = new Map<string, { version: string; chars: number; context: DocumentContext }>();

  let idle: NodeJS.Timeout | undefined;

  function makeRoom() {
    let chars = sum([...kept.values()].map((entry) => entry.chars));
    for (const [id, entry] of kept) {
      if (chars <= CAPACITY_CHARS) return;
      kept.delete(id);
      chars -= entry.chars;
    }
  }

  return {
    /** Null until the document has been cut. The marks are read anew each time: a stale one would leak. */
    get(documentId: string) {
      const document = findDocument(db(), documentId);
      if (!document?.genre) return null;
      const exclusions = listDocumentExclusions(db(), documentId);
      const version = `${document.updatedAt} ${exclusions}`;
      let entry = kept.get(documentId);
      if (entry?.version !== version) {
        const { name, genre } = document;
        const chunks = readDocumentChunks(db(), documentId);
        const reading = readDocumentReading(db(), documentId)!;
        const context = documentContextIndex({ ...reading, documentId, name, genre, chunks, exclusions });
        entry = { version, chars: sum(chunks.map(({ chars }) => chars)), context };
      }
      kept.delete(documentId);
      kept.set(documentId, entry);
      makeRoom();
      clearTimeout(idle);
      idle = setTimeout(() => kept.clear(), IDLE_MS).unref();
      return entry.context;
    },
    forget: (documentId: string) => kept.delete(documentId),
    clear: () => kept.clear(),
  };
}
export type ContextCache = ReturnType<typeof ContextCache>;
