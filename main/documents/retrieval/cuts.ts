/** Keeps the stored chunks of documents in step with their readings and genres. */
import { setImmediate as nextTurn } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import type { Genre, GenreSource } from "#core/documents/vocabulary.ts";
import { type ChunkCut, listDocumentsToChunk, replaceDocumentChunks } from "#data/documents/chunks.ts";
import { readDocumentContent } from "#data/documents/reading-rows.ts";
import { type DocumentRecord, findDocument } from "#data/documents/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import { chunkDocument } from "../chunks/chunk-document.ts";
import { DocumentQueue } from "../document-queue.ts";
import { emitDocuments } from "../emit.ts";
import { errorName, logFailure } from "../log.ts";
import { detectGenre, genreFor } from "../structure/genre.ts";

export function DocumentCuts(core: AppCore, onCut: (documentId: string) => void) {
  const { db } = core.store;

  function save(documentId: string, cut: ChunkCut) {
    const saved = replaceDocumentChunks(db(), documentId, cut, core.clock());
    onCut(documentId);
    if (saved) emitDocuments(core);
    return saved;
  }

  function cutDocument({ id, kind }: DocumentRecord, chosen: { genre: Genre; genreSource: GenreSource }) {
    const reading = readDocumentContent(db(), id);
    const { chunks, g10 } = chunkDocument({ ...reading, documentId: id, kind, genre: chosen.genre });
    const saved = save(id, { ...chosen, chunks, g10 });
    return { saved, chunks: saved ? chunks.length : 0 };
  }

  /** Each stage takes a blink for a long book, and the window has its turn before each. */
  async function cutInTurns(documentId: string): Promise<void> {
    await nextTurn();
    const document = findDocument(db(), documentId);
    if (!document || document.status === "reading") return;
    const reading = readDocumentContent(db(), documentId);
    await nextTurn();
    const chosen = genreFor(document, reading);
    await nextTurn();
    const cut = chunkDocument({ ...reading, documentId, kind: document.kind, genre: chosen.genre });
    await nextTurn();
    // Meanwhile the teacher may have chosen a genre, or a new reading may have come.
    if (!isDeepStrictEqual(findDocument(db(), documentId), document)) return cutInTurns(documentId);
    save(documentId, { ...chosen, ...cut });
  }

  function guessGenre({ id, kind }: DocumentRecord) {
    try {
      return detectGenre(kind, readDocumentContent(db(), id));
    } catch {
      return "other"; // Detection may be the very thing that failed.
    }
  }

  /** Shows the teacher that the cut failed, and has the next start try again. */
  function saveEmptyCut(documentId: string) {
    try {
      const document = findDocument(db(), documentId);
      if (!document) return;
      const [genre, genreSource] = [document.genre ?? guessGenre(document), document.genreSource ?? "detected"];
      save(documentId, { genre, genreSource, chunks: [], g10: { chunks: 0, pass: false, violations: 0, blocks: [] } });
    } catch {
      // A document without a cut is found by the next sweep just the same.
    }
  }

  /** Never rejects. */
  async function cut(documentId: string) {
    try {
      await cutInTurns(documentId);
    } catch (error) {
      logFailure("document cut failed:", documentId, errorName(error));
      saveEmptyCut(documentId);
    }
  }

  const queue = DocumentQueue({
    store: core.store,
    queues: ["sweep"],
    work: ({ id }) => cut(id),
  });

  return {
    cutDocument,
    cut,
    /** Cuts what an earlier run left uncut. */
    async sweep() {
      try {
        for (const id of listDocumentsToChunk(db())) if (!queue.has(id)) queue.add("sweep", id);
      } catch {
        return; // The store cannot be read now; the documents wait in it.
      }
      await queue.idle();
    },
    stopProject: queue.stopProject,
    stopAll: queue.stopAll,
  };
}
