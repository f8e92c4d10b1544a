/** A teacher who adds a document and asks for a review means that document, whichever other one the words match. */
import type { DatabaseSync } from "node:sqlite";
import { sum } from "#core/base/lists.ts";
import { WHOLE_TEXT_BUDGET_CHARS } from "#core/documents/retrieval.ts";
import { readKnownDocuments } from "#data/assistant/known-documents.ts";
import { listSearchableDocuments, readDocumentChunks } from "#data/documents/chunks.ts";
import { readDocumentName } from "../../documents/retrieval/named-documents.ts";
import { foldWords } from "../../documents/structure/sections.ts";

/** Fewer words are a topic rather than a title. */
const TITLE_LEAST_WORDS = 3;
/** A document up to this length, such as an essay, leaves room for another. */
const SHORT_CHARS = WHOLE_TEXT_BUDGET_CHARS / 8;

/**
 * Those added since the last question, the newest first; of several, one that is called by its title does not wait for
 * a long one. Before the first question only these two count: the others are what the project was set up with.
 */
export function addedDocuments(db: DatabaseSync, projectId: string, question: string) {
  const known = readKnownDocuments(db, projectId);
  const added = listSearchableDocuments(db, projectId).filter((id) => !known?.includes(id));
  if (added.length < 2) return added;
  const [newest, ...older] = added as [string, ...string[]];
  const called = calledByTitle(db, added, question);
  const isShort = sum(readDocumentChunks(db, newest).map(({ chars }) => chars)) <= SHORT_CHARS;
  return [...new Set([...(isShort ? [newest, ...called] : [...called, newest]), ...(known ? older : [])])];
}

/** The document, if any, of whose name the question spells out the longest line. A title may take two lines. */
function calledByTitle(db: DatabaseSync, documentIds: readonly string[], question: string) {
  const withoutNumbers = (words: readonly string[]) => words.filter((word) => !/^\d/.test(word));
  const said = ` ${foldWords(question)} `;
  const titles = documentIds.flatMap((id) =>
    readDocumentName(db, id)
      .flatMap((line, at, lines) => [line, withoutNumbers(line), [...line, ...(lines[at + 1] ?? [])]])
      .filter((words) => words.length >= TITLE_LEAST_WORDS && said.includes(` ${words.join(" ")} `))
      .map(({ length }) => ({ id, length })),
  );
  return titles
    .sort((a, b) => b.length - a.length)
    .slice(0, 1)
    .map(({ id }) => id);
}
