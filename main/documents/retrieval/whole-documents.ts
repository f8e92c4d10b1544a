/** What the assistant gets when it is asked to read documents from beginning to end. */
import { DOCUMENT_PASSAGES_MAX } from "#core/assistant/context.ts";
import { passagesWithinBudget } from "#core/assistant/whole-documents.ts";
import { CONTEXT_BUDGET_CHARS, EXPAND_NONE, WHOLE_TEXT_BUDGET_CHARS } from "#core/documents/retrieval.ts";
import { buildRetrievalContext } from "./context.ts";
import type { DocumentContext } from "./document-context.ts";
import { cutPassage } from "./passage.ts";

/** `whole` tells of each document whether all of it is there ("du") or it was cut ("cat"). */
export function wholeDocumentsContext(documents: readonly DocumentContext[]) {
  const all = buildRetrievalContext({
    contextOf: (id) => documents.find(({ documentId }) => documentId === id) ?? null,
    labels: [],
    anchors: documents.flatMap(({ chunks }) => chunks().map(({ id }) => ({ kind: "chunk" as const, id }))),
    hits: [],
    budgetChars: Number.POSITIVE_INFINITY,
    maxPassages: DOCUMENT_PASSAGES_MAX,
    forAi: true,
    expand: EXPAND_NONE,
  });
  const fitted = all.passages.map((each) => cutPassage(each, CONTEXT_BUDGET_CHARS));
  const { passages, toanVan: whole } = passagesWithinBudget(fitted, WHOLE_TEXT_BUDGET_CHARS, all.droppedCandidates > 0);
  for (const [index, passage] of passages.entries()) {
    if (passage !== all.passages[index]) whole.set(passage.documentId, "cat");
  }
  const header = all.header.filter(({ documentId }) => whole.has(documentId));
  const droppedCandidates = all.droppedCandidates + all.passages.length - passages.length;
  return { output: { ...all, header, passages, droppedCandidates }, whole };
}
