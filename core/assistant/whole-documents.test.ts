/*
 * Pins down the decisions about sending whole documents: whether a message asks for one, whether
 * it names a file, which documents are picked, and how far their passages fit a budget.
 */
import { expect, test } from "vitest";
import { asksForWholeDocument, namesFile, passagesWithinBudget, pickWholeDocuments } from "./whole-documents.ts";

// "chậm" has accents, so it must not pass for "chấm"; "chamber" fails because a phrase must end
// where the word does.
test.each([
  ["tom tat ca bai", true],
  ["Góp ý\ncho LUẬN VĂN này".normalize("NFD"), true],
  ["đọc hết giúp tôi", true],
  ["bài này nói gì?", false],
  ["em nộp bài chậm", false],
  ["chamber file", false],
  ["Tóm tắt 20-PhuongphapThamlam.docx", true],
])("%j asks for a whole document: %s", (message, whole) => expect(asksForWholeDocument(message)).toBe(whole));

// Short or numeric names such as "đề" and "1" count only with their ending or after an introducing
// word.
test.each([
  ["Tóm tắt file 20-PhuongphapThamlam.docx", "20-PhuongphapThamlam.docx", true],
  ["tóm tắt tài liệu 20 phương pháp tham lam nhé", "20-PhuongphapThamlam.docx", true],
  ["Soạn theo toàn văn curriculum-table.", "Curriculum table.pdf", true],
  ["Tóm tắt chương 12", "chuong-1.pdf", false],
  ["Tóm tắt tài liệu", "….pdf", false],
  ["Soạn đề cương để ôn tập chương 1", "đề.pdf", false],
  ["Soạn đề cương để ôn tập chương 1", "1.pdf", false],
  ["Nhận xét đề.pdf", "đề.pdf", true],
  ["Chấm bài của An", "An.docx", true],
  ["Chấm bài của em Lan và em An", "An.docx", true],
  ["Tóm tắt file “Đề A”", "Đề A.docx", true],
])("%j names %j: %s", (text, file, named) => expect(namesFile(text, file)).toBe(named));

// "x" leads by count but is not readable; the ties keep their first order, and "d" falls to the
// limit. With nothing meant, the first readable one steps in.
test.each([
  [["b", "x", "x", "x", "c", "a", "a", "d"], "abcd", ["a", "b", "c"]],
  [["x"], "ab", ["a"]],
  [[], "", []],
])("passages of %j choose among %j", (named, readable, picked) => {
  expect(pickWholeDocuments(named, [...readable])).toEqual(picked);
});

// Three texts of 3 characters: with 8, the third would reach 9, so "b" is cut; with 5, "b" never
// starts and gets no mark.
test.each([
  [9, false, 3, { a: "du", b: "du" }],
  [9, true, 3, { a: "du", b: "cat" }],
  [8, false, 2, { a: "du", b: "cat" }],
  [5, false, 1, { a: "du" }],
])("a budget of %i characters (cut before: %s) takes %i passages", (budget, alreadyCut, count, marks) => {
  const candidates = ["a", "b", "b"].map((documentId) => ({ documentId, text: "abc" }));
  const { passages, toanVan } = passagesWithinBudget(candidates, budget, alreadyCut);
  expect([passages.length, Object.fromEntries(toanVan)]).toEqual([count, marks]);
});
