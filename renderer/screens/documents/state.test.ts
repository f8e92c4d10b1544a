/*
 * The wording, tone and page counts derived from a document row are checked against two base rows,
 * one PDF and one Word file. Each case overrides just the fields that steer the branch it is
 * after.
 */
import { expect, test } from "vitest";
import type { DocumentRow } from "#core/documents/view.ts";
import { documentReadSummary, documentStatusLabel, documentStatusTone, unreadScanPages } from "./state.ts";

/**
 * Both pages of needs_ocr are also in pagesUnread, so both count as waiting and none as doubtful
 * or without text.
 */
const pdf = {
  kind: "pdf",
  status: "partial",
  pagesRead: 12,
  pageCount: 12,
  pagesUnread: 2,
  pagesWithoutText: 0,
  objectsUnread: 0,
  routes: { text_ok: 10, converted: 0, mixed: 0, needs_ocr: 2 },
  readError: null,
} as DocumentRow;
const docx: DocumentRow = {
  ...pdf,
  kind: "docx",
  status: "ok",
  pagesUnread: 0,
  routes: { ...pdf.routes, needs_ocr: 0 },
};
const objects = "có công thức, biểu đồ, ảnh có chữ hay đối tượng nhúng app chưa đọc được";

// With pagesUnread 0 and one page without text, the 2 needs_ocr pages split into 2 − 0 − 1 = 1
// doubtful and 1 without text. The locked file shows that readError wins over the status
// “reading”.
test.each<[string, DocumentRow, string]>([
  ["a PDF", pdf, "10 trang đủ chữ, 2 trang cần OCR"],
  [
    "a scan that waits no longer",
    { ...pdf, pagesUnread: 0, pagesWithoutText: 1 },
    "10 trang đủ chữ, 1 trang đọc chưa chắc, 1 trang không đọc được chữ",
  ],
  ["a PDF being read", { ...pdf, status: "reading", pagesRead: 3 }, "Đang đọc 3/12 trang"],
  ["no page", { ...pdf, routes: { text_ok: 0, converted: 0, mixed: 0, needs_ocr: 0 } }, "Chưa có trang nào được đọc"],
  ["a Word file", docx, "Tệp Word đọc trực tiếp, không cần OCR"],
  ["objects", { ...docx, objectsUnread: 3 }, `Chữ trong tệp Word đã đọc trực tiếp; 3 chỗ ${objects}`],
  [
    "uncounted objects",
    { ...docx, routes: { ...docx.routes, mixed: 1 } },
    `Chữ trong tệp Word đã đọc trực tiếp; còn chỗ ${objects}`,
  ],
  ["a locked file", { ...pdf, status: "reading", readError: "DOCUMENT_ENCRYPTED" }, "Tệp có mật khẩu."],
])("how a document was read: %s", (_, document, summary) => expect(documentReadSummary(document)).toBe(summary));

test("a document that could not be read says so, whatever its status", () => {
  const broken: DocumentRow = { ...pdf, status: "ok", readError: "DOCUMENT_UNREADABLE" };
  expect([documentStatusLabel(broken), documentStatusTone(broken)]).toEqual(["Không đọc được tệp", "crit"]);
  // The broken row still carries pagesUnread 2, yet its readError brings the count to 0.
  expect([pdf, docx, broken].map(unreadScanPages)).toEqual([2, 0, 0]);
});
