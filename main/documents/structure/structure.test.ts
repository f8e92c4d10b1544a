/*
 * Checks the structure rules on small made-up documents: the genre, a table's header rows, the
 * roles in an exam paper and how far a mark locks. The genre and header cases build their own
 * input, while the last two tests share one nine-line paper in which each line is both a block and
 * a section. As those sections are siblings, roles and locks there follow from wording and order,
 * not from nesting.
 */
import { expect, test } from "vitest";
import type { Genre } from "#core/documents/vocabulary.ts";
import { testBlock, testSection } from "#data/testing/documents.ts";
import { DOCUMENT_ID, readBlocks, table } from "#worker/testing/pages.ts";
import { heading } from "../../testing/retrieval.ts";
import { tableHeaderRows } from "./block-texts.ts";
import { examSectionRoles } from "./exam-roles.ts";
import { exclusionClosure } from "./exclusion-closure.ts";
import { detectGenre } from "./genre.ts";

const MOTTO = "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM";
const ARTICLES = ["Điều 1. Phạm vi", "Điều 2. Đối tượng", "Điều 3. Hiệu lực"];
/**
 * Four rows with the header, the least that passes for a credit table; one row fewer would turn
 * the "program" case into a syllabus.
 */
const CREDITS = table(["Học phần", "Số TC"], ["a", "2"], ["b", "3"], ["c", "4"]);

test.each<[Genre, Parameters<typeof readBlocks>]>([
  ["regulation", [MOTTO, "Căn cứ Luật Giáo dục;", ...ARTICLES]],
  ["other", [MOTTO, ...ARTICLES]],
  ["program", ["Mã học phần, CLO1 và PLO 2", CREDITS]],
  ["syllabus", ["Chuẩn ðầu ra của học phần", table(["Tuần", "Bài"], ["1", "Số"])]],
  ["exam", ["Câu 1. Chọn:", "A. 1 B. 2 C. 3 D. 4"]],
  ["other", ["Câu 12. Chọn:", "A. 1 B. 2 C. 3 D. 4"]],
  ["textbook", [heading("Bài 1. Tập hợp"), heading("LUYỆN TẬP", 2)]],
  ["course_text", [heading("Chương 1. Số"), heading("1.1. Số thực", 2)]],
])("genre: %s", (genre, blocks) => {
  expect(detectGenre("docx", readBlocks(...blocks))).toBe(genre);
});

/** A row is a word of cells: "H" is a header cell, "d" a plain one, "2" a plain one that spans two rows. */
test.each([
  ["HH Hd dd", 1],
  ["HH HH dd", 2],
  ["dd dd dd", 1],
  ["dd dd", 0],
  ["2d d dd", 2],
  ["HH HH HH", 1],
  ["HH HH", 0],
])("the table %s has %i header rows", (rows, count) => {
  const cells = rows.split(" ").flatMap((word, row) =>
    [...word].map((sign, col) => ({
      row,
      col,
      rowSpan: sign === "2" ? 2 : 1,
      colSpan: 1,
      text: "",
      header: sign === "H",
    })),
  );
  expect(tableHeaderRows(cells)).toBe(count);
});

/** Every line is a section of one block, and all are siblings. */
const LINES = [
  "A. Trắc nghiệm",
  "Câu 1",
  "A. một",
  "B. hai",
  "Câu 2",
  "A. ba",
  "B. Bài làm (3,5 điểm)",
  "Câu 3",
  "Hết",
];
const blocks = LINES.map((text, index) =>
  testBlock(DOCUMENT_ID, 1, index + 1, { text, sectionId: `${DOCUMENT_ID}:s${index + 1}` }),
);
const sections = blocks.map(({ id, text }, index) => {
  // "A. một" gives the numbering "A" and the title "một"; "Câu 1" has no letter, so its numbering
  // falls back to null and its whole text is the title.
  const [, numbering = null, title] = /^(?:([A-H])\. )?(.*)/.exec(text)!;
  return testSection(DOCUMENT_ID, index + 1, id, { numbering, title });
});

// The last "B." follows an "A." and would be an option, but the points in its title make it a
// part.
test("the letters of parts are told from those of options", () => {
  expect([...examSectionRoles({ sections, blocks, genre: "exam" }).values()].join(" ")).toBe(
    "part question option option question option part question other",
  );
});

// The count includes the marked line: "Câu 1" takes its two options and stops at "Câu 2", and the
// first part runs on through six lines to the next part.
test.each([
  ["Câu 1", 3],
  ["A. một", 1],
  ["A. Trắc nghiệm", 6],
  ["B. Bài làm (3,5 điểm)", 2],
])("a mark on “%s” locks %i lines", (line, count) => {
  const at = LINES.indexOf(line);
  const locked = exclusionClosure([sections[at]!.id], { sections, blocks });
  expect([...locked.blocks]).toEqual(blocks.slice(at, at + count).map(({ id }) => id));
  expect(locked.sections.size).toBe(count);
});
