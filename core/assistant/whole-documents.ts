/** Some requests cannot be met from passages: grading an essay takes all of it. These rules tell when, and how much is sent. */
import { foldAccents } from "../base/plain-text.ts";
import { documentIdOf } from "../documents/reading.ts";
import { type Passage, WHOLE_TEXT_BUDGET_CHARS, WHOLE_TEXT_MAX_DOCUMENTS } from "../documents/retrieval.ts";
import type { ChatDocument } from "./context.ts";
import type { AssistantMode } from "./mode.ts";

/** By document id: whether all of its text is sent, or only its beginning. */
export type WholeTextMarks = Map<string, NonNullable<ChatDocument["toanVan"]>>;

const ACTIONS = "chấm|nhận xét|đánh giá|góp ý|tóm tắt|tổng hợp|rà soát|soát lỗi|kiểm tra lỗi|sửa lỗi|phân tích";
const WORKS =
  "bài|báo cáo|tài liệu|tệp|file|luận văn|luận án|tiểu luận|khoá luận|khóa luận|đồ án|văn bản|giáo trình|chương|" +
  "đề cương|bản thảo|cái này|docx|pdf|pptx";
const WHOLE_TEXTS =
  "toàn văn|đọc hết|đọc toàn bộ|cả bài|cả báo cáo|cả tài liệu|cả file|cả tệp|toàn bộ bài|toàn bộ báo cáo|" +
  "toàn bộ tài liệu|toàn bộ file|toàn bộ tệp|tất cả các chương|từ tài liệu của dự án";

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

/** Whether a text calls a file by its name, with or without its ending, accents and separators. */
export function namesFile(text: string, fileName: string) {
  const letters = (name: string) => foldAccents(name).match(/[\p{L}\p{N}]/gu) ?? [];
  const spaced = (name: string) => letters(name).join(String.raw`[^\p{L}\p{N}]*`);
  const name = fileName.replace(/\.\w+$/, "");
  // A question says "toán", "đề cương" or "1" of much else than a file.
  const isCommon = /^(?:\p{L}{0,7}|\p{N}+)$/u.test(letters(name).join(""));
  const introduced = String.raw`(?:file|tep|cua|em)[\s:"'“‘]+${spaced(name)}`;
  return anyPhrase(isCommon ? `${introduced}|${spaced(fileName)}` : spaced(name)).test(foldAccents(text));
}

export type DocumentChoices = {
  /** Those that the question names, then those that were added with it. */
  first?: readonly string[];
  /** Whether the newest may step in where no other is meant. */
  orNewest?: boolean;
  /** The documents and the chunks that the teacher took off. What lacks a part does not go as a whole. */
  takenOff?: readonly string[];
  max?: number;
};

/** After the `first`, the documents that most of the kept passages come from. */
export function pickWholeDocuments(
  passageDocumentIds: readonly string[],
  readableIds: readonly string[],
  { first = [], orNewest = true, takenOff = [], max = WHOLE_TEXT_MAX_DOCUMENTS }: DocumentChoices = {},
) {
  const byCount = [...Map.groupBy(passageDocumentIds, (id) => id)].sort(([, a], [, b]) => b.length - a.length);
  const meant = [...new Set([...first, ...byCount.map(([id]) => id)])].filter((id) => readableIds.includes(id));
  const incomplete = takenOff.map(documentIdOf);
  return (meant.length > 0 || !orNewest ? meant : readableIds.slice(0, 1))
    .filter((id) => !incomplete.includes(id))
    .slice(0, max);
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
