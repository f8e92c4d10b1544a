/** Some requests cannot be met from passages: grading an essay takes all of it. These rules tell when, and how much is sent. */
import { foldAccents } from "../base/plain-text.ts";
import { type Passage, WHOLE_TEXT_BUDGET_CHARS, WHOLE_TEXT_MAX_DOCUMENTS } from "../documents/retrieval.ts";
import type { ChatDocument } from "./context.ts";
import type { AssistantMode } from "./mode.ts";

/** By document id: whether all of its text is sent, or only its beginning. */
export type WholeTextMarks = Map<string, NonNullable<ChatDocument["toanVan"]>>;

const ACTIONS = "chấm|nhận xét|đánh giá|góp ý|tóm tắt|tổng hợp|rà soát|soát lỗi|kiểm tra lỗi|sửa lỗi|phân tích";
const WORKS =
  "bài|báo cáo|tài liệu|tệp|file|luận văn|luận án|tiểu luận|khoá luận|khóa luận|đồ án|văn bản|giáo trình|chương|" +
  "đề cương|bản thảo|cái này";
const WHOLE_TEXTS =
  "toàn văn|đọc hết|đọc toàn bộ|cả bài|cả báo cáo|cả tài liệu|cả file|cả tệp|toàn bộ bài|toàn bộ báo cáo|" +
  "toàn bộ tài liệu|toàn bộ file|toàn bộ tệp|tất cả các chương";

const anyPhrase = (phrases: string) =>
  new RegExp(String.raw`(?<![\p{L}\p{N}])(?:${phrases.replaceAll(" ", String.raw`\s+`)})(?![\p{L}\p{N}])`, "u");

export function asksForWholeDocument(message: string, mode?: AssistantMode) {
  if (mode === "cham_bai") return true;
  // Who types accents means them: "chậm" is not "chấm".
  const spell = /[^\0-\x7f]/.test(message) ? (text: string) => text.normalize("NFC").toLowerCase() : foldAccents;
  const text = spell(message);
  const says = (phrases: string) => anyPhrase(spell(phrases)).test(text);
  return says(WHOLE_TEXTS) || (says(ACTIONS) && says(WORKS));
}

/** What the teacher has done besides keeping passages. `takenOff` has the ids of documents and of chunks. */
export type DocumentChoices = {
  pinned?: boolean;
  added?: readonly string[];
  /** No other document is meant, whichever the words match. */
  onlyAdded?: boolean;
  takenOff?: readonly string[];
};

/**
 * The documents that were just added, then those that most of the kept passages come from; without any, the first
 * readable one, which is the newest. Nothing steps in for a document that was taken off, and nothing joins those of
 * pinned passages.
 */
export function pickWholeDocuments(
  passageDocumentIds: readonly string[],
  readableIds: readonly string[],
  { pinned, added = [], onlyAdded, takenOff = [] }: DocumentChoices = {},
) {
  const found = passageDocumentIds.filter((id) => readableIds.includes(id));
  const byCount = [...Map.groupBy(found, (id) => id)].sort(([, a], [, b]) => b.length - a.length).map(([id]) => id);
  const likeliest = byCount.length > 0 ? byCount : readableIds.slice(0, 1);
  const wanted = pinned ? byCount : [...new Set([...added, ...(onlyAdded ? [] : likeliest)])];
  return wanted.filter((id) => readableIds.includes(id) && !takenOff.includes(id)).slice(0, WHOLE_TEXT_MAX_DOCUMENTS);
}

/** The passages up to the first that does not fit. `alreadyCut`: more would have followed the last one. */
export function passagesWithinBudget<Taken extends Pick<Passage, "documentId" | "text">>(
  candidates: readonly Taken[],
  budgetChars = WHOLE_TEXT_BUDGET_CHARS,
  alreadyCut = false,
) {
  const passages: Taken[] = [];
  const toanVan: WholeTextMarks = new Map();
  let used = 0;
  for (const passage of candidates) {
    used += passage.text.length;
    if (used > budgetChars) {
      if (toanVan.has(passage.documentId)) toanVan.set(passage.documentId, "cat");
      break;
    }
    passages.push(passage);
    toanVan.set(passage.documentId, "du");
  }
  const last = passages.at(-1);
  if (alreadyCut && last) toanVan.set(last.documentId, "cat");
  return { passages, toanVan };
}
