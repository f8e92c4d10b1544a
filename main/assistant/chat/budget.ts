/** Fits what goes with a question into the limits of a request. Nothing here refuses: what does not fit is dropped and counted. */
import {
  type ChatDocument,
  type ContextItem,
  OUTLINE_ENTRY_MAX,
  OUTLINE_MAX_ENTRIES,
  PASSAGE_PATH_MAX,
} from "#core/assistant/context.ts";
import { CONTEXT_MAX_BYTES, contextBudgetBytes, contextSize } from "#core/assistant/context-budget.ts";
import { CONTEXT_MAX_ITEMS, DOCUMENTS_MAX } from "#core/assistant/input.ts";
import type { WholeTextMarks } from "#core/assistant/whole-documents.ts";
import { sum } from "#core/base/lists.ts";
import { isBlank, truncateText } from "#core/base/plain-text.ts";
import type { RetrievalResult } from "#core/documents/retrieval.ts";

/** The oldest items of the screen make room for the guide. */
export const mergeGuide = (items: readonly ContextItem[], guide: readonly ContextItem[]) =>
  [...items.filter((item) => !guide.some(({ id }) => id === item.id)), ...guide].slice(-CONTEXT_MAX_ITEMS);

/** Drops items from the front. Given the size of the untrimmed documents, it lets no passage go for an item. */
export function trimContextItems(given: readonly ContextItem[], documentsSize: number, budget: number) {
  const room = Math.min(CONTEXT_MAX_BYTES, budget - documentsSize);
  const items = [...given];
  while (items.length > 0 && contextSize(items) > room) items.shift();
  return { items, trimmedTo: items.length < given.length ? items.length : null };
}

const countPassages = (documents: readonly ChatDocument[]) => sum(documents.map(({ passages }) => passages.length));

/** Drops passages from the end. */
export function trimDocuments(items: readonly ContextItem[], entries: readonly ChatDocument[]) {
  const documents = entries.slice(0, DOCUMENTS_MAX);
  const budget = contextBudgetBytes(documents);
  while (documents.length > 0 && contextSize(items, documents) > budget) {
    const last = documents.pop()!;
    const passages = last.passages.slice(0, -1);
    if (passages.length > 0) documents.push({ ...last, passages, ...(last.toanVan && { toanVan: "cat" }) });
  }
  return { documents, dropped: countPassages(entries) - countPassages(documents) };
}

export function documentEntries(result: RetrievalResult, whole?: WholeTextMarks): ChatDocument[] {
  const passagesOf = Map.groupBy(result.passages, ({ documentId }) => documentId);
  return result.header.flatMap(({ documentId: id, name, genre, outline }) => {
    const passages = passagesOf.get(id);
    if (!passages) return [];
    const toanVan = whole?.get(id);
    return {
      ...(toanVan && { toanVan }),
      id,
      name,
      genre,
      outline: outline
        .filter((entry) => !isBlank(entry))
        .slice(0, OUTLINE_MAX_ENTRIES)
        .map((entry) => truncateText(entry, OUTLINE_ENTRY_MAX)),
      passages: passages.map(({ chunkId, path, label, text }) => ({
        id: chunkId,
        path: truncateText(path, PASSAGE_PATH_MAX),
        label: label || null,
        text,
      })),
    };
  });
}
