/** A teacher who adds a document and asks for a review means that document, whichever other one the words match. */
import type { DatabaseSync } from "node:sqlite";
import { sum } from "#core/base/lists.ts";
import { WHOLE_TEXT_BUDGET_CHARS } from "#core/documents/retrieval.ts";
import { listDocumentReadiness, readKnownDocuments } from "#data/assistant/known-documents.ts";
import { readDocumentChunks } from "#data/documents/chunks.ts";
import { readDocumentName } from "../../documents/retrieval/named-documents.ts";
import { foldWords } from "../../documents/structure/sections.ts";
import { itemOf } from "../facts.ts";

/** Fewer words are a topic rather than a title. */
const TITLE_LEAST_WORDS = 3;
/** A document up to this length, such as an essay, leaves room for another. */
const SHORT_CHARS = WHOLE_TEXT_BUDGET_CHARS / 8;

export const isShort = (db: DatabaseSync, documentId: string) =>
  sum(readDocumentChunks(db, documentId).map(({ chars }) => chars)) <= SHORT_CHARS;

/**
 * `added` are those since the last answer, the newest first, and the `files` of the conversation; one that is called by
 * its title does not wait for a long one. Before the first question only the files or the newest count: the others are
 * what the project was set up with. `latest` is the first of them: while it has no text, nothing may be taken for it.
 */
export function addedDocuments(db: DatabaseSync, projectId: string, question: string, files: readonly string[]) {
  const known = readKnownDocuments(db, projectId);
  const documents = listDocumentReadiness(db, projectId);
  const attached = files.flatMap((file) => documents.filter(({ id }) => id === file));
  const fresh = documents.filter(({ id }) => !known?.includes(id));
  const [first, ...others] = known ? [...fresh, ...attached] : attached.length > 0 ? attached : fresh.slice(0, 1);
  if (!first) return { added: [] };
  const readable = documents.flatMap(({ id, hasText }) => (hasText ? id : []));
  const rivals = first.hasText && fresh.includes(first) ? fresh.map(({ id }) => id) : readable;
  const called = calledByTitle(db, rivals, question);
  const added = [
    ...(isShort(db, first.id) ? [first.id, ...called] : [...called, first.id]),
    ...others.map(({ id }) => id),
  ];
  return { added: added.filter((id) => readable.includes(id)), latest: first };
}

function readingState({ hasText, waits }: { hasText: boolean; waits: boolean }) {
  if (hasText) return "Đây là tệp thầy cô nạp gần đây nhất.";
  return waits
    ? "App còn đang đọc tệp vừa nạp này nên trợ lý chưa có nội dung của nó. Thầy cô hỏi lại khi tệp đã đọc xong."
    : "App không đọc được chữ nào trong tệp vừa nạp này nên trợ lý không có nội dung của nó.";
}

/** Without this the model would have to guess which document was just sent, or review whatever else it is given. */
export const latestItem = (latest: { id: string; name: string; hasText: boolean; waits: boolean }) =>
  itemOf(`tep_moi.${latest.id}`, latest.name, [{ id: "tep_moi.trang_thai", text: readingState(latest) }]);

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
