/** What the assistant gets when it is asked to read documents from beginning to end. */
import { DOCUMENT_PASSAGES_MAX } from "#core/assistant/context.ts";
import { passagesWithinBudget } from "#core/assistant/whole-documents.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { markedLine } from "#core/documents/citation-markers.ts";
import { CONTEXT_BUDGET_CHARS, EXPAND_NONE, type Passage, WHOLE_TEXT_BUDGET_CHARS } from "#core/documents/retrieval.ts";
import { passageBlockMap } from "../citations/sent-blocks.ts";
import { buildRetrievalContext } from "./context.ts";
import type { DocumentContext } from "./document-context.ts";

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
  const fitted = all.passages.map((each) => (each.text.length > CONTEXT_BUDGET_CHARS ? cutPassage(each) : each));
  const { passages, toanVan: whole } = passagesWithinBudget(fitted, WHOLE_TEXT_BUDGET_CHARS, all.droppedCandidates > 0);
  for (const [index, passage] of passages.entries()) {
    if (passage !== all.passages[index]) whole.set(passage.documentId, "cat");
  }
  const header = all.header.filter(({ documentId }) => whole.has(documentId));
  const droppedCandidates = all.droppedCandidates + all.passages.length - passages.length;
  return { output: { ...all, header, passages, droppedCandidates }, whole };
}

/** A block or a slide is one chunk whatever its length, but a request takes only so much in one passage. */
function cutPassage(passage: Passage): Passage {
  const lines = new Map<string, string>();
  let room = CONTEXT_BUDGET_CHARS;
  for (const [blockId, text] of passageBlockMap(passage.text, passage.blockIds)) {
    if (room <= markedLine(blockId, "").length) break;
    const line = truncateText(markedLine(blockId, text), room);
    lines.set(blockId, line);
    room -= `${line}\n`.length;
  }
  return { ...passage, text: [...lines.values()].join("\n"), blockIds: [...lines.keys()] };
}
