/*
 * Checks the section tree and the numbering gaps that readBlocks finds in short documents. Results
 * are flattened to strings, so an expected tree reads as an outline. The order of blocks matters,
 * since one is placed by the sections still open before it.
 */
import { expect, test } from "vitest";
import type { ReadBlock } from "../read-page.ts";
import { block, readBlocks } from "../testing/pages.ts";

const bold = (text: string, sizeRatio = 1) => block(text, { bold: true, sizeRatio });
/**
 * A level outranks the numbering: level 1 gives "Bài 1" rank 10, so "Chương 3", rank 20, nests
 * inside it instead of closing it.
 */
const styled = (text: string, headingLevel: number) => block(text, { type: "heading", headingLevel });

// By look alone, "Sách" takes rank 15, "Đại số" 16 and "Hàm" 17; "Hình học" closes "Hàm", ties
// with "Đại số" and takes over its 16.
test.each<[string, (string | ReadBlock)[], string[]]>([
  ["text before the first heading", ["Lời mở.", "Bài 1. Số"], ["Phần đầu tài liệu", "Bài 1"]],
  [
    "a law",
    [
      "Chương I",
      bold("QUY ĐỊNH CHUNG", 1.3),
      "Điều 1. Phạm vi",
      "a) Lạc.",
      "1. Khoản.",
      "a) Điểm.",
      "2. Khoản.",
      "Chương II",
      "1. Ngoài điều.",
    ],
    ["Chương I", "-QUY ĐỊNH CHUNG", "--Điều 1", "---Khoản 1", "----Điểm a", "---Khoản 2", "Chương II"],
  ],
  ["an outline", ["1. Một", "1.1 Con", "1.2 Con", "2. Hai"].map((text) => bold(text)), ["1", "-1.1", "-1.2", "2"]],
  [
    "headings by their look",
    [bold("Sách", 2), bold("Đại số", 1.5), bold("Hàm", 1.2), bold("Hình học", 1.5)],
    ["Sách", "-Đại số", "--Hàm", "-Hình học"],
  ],
  [
    "a chapter under a larger title, and one larger still",
    [bold("Sách", 1.5), "Chương 1", bold("Chương 2", 2)],
    ["Sách", "-Chương 1", "Chương 2"],
  ],
  [
    "a table of contents",
    [bold("MỤC LỤC"), "Chương 1. Số\t3", "Chương 2. Hình ...... 9", "Lời mở.", "Chương 1. Số"],
    ["MỤC LỤC", "Phần đầu tài liệu", "Chương 1"],
  ],
  ["levels of the file", [styled("Bài 1", 1), styled("Mục tiêu", 2), "Chương 3"], ["Bài 1", "-Mục tiêu", "-Chương 3"]],
  [
    "a law with careless styles",
    [
      styled("Phần 1", 1),
      styled("Chương I", 1),
      styled("Điều 1. Một", 3),
      styled("1. Khoản.", 3),
      "Điều 2. Hai",
      styled("Điều 3. Ba", 2),
      styled("Nơi nhận", 1),
      "Điều 4. Bốn",
      "Điều 5. Năm",
      styled("Các trường thi hành luật này.", 3),
    ],
    ["Phần 1", "-Chương I", "--Điều 1", "---Khoản 1", "--Điều 2", "--Điều 3", "---Nơi nhận", "--Điều 4", "--Điều 5"],
  ],
  [
    "a long article, and citations",
    [`Điều 1. ${"Sửa đổi ".repeat(40)}`, "Điều 4, Điều 5 của luật.", "Điều 9 Nghị định số 1."],
    ["Điều 1"],
  ],
])("%s", (_, blocks, outline) => {
  const { sections } = readBlocks(...blocks);
  // One dash for each level below the first. The title shows only where numbering is null, so
  // titles of numbered sections go unchecked.
  expect(sections.map(({ level, numbering, title }) => "-".repeat(level - 1) + (numbering ?? title))).toEqual(outline);
});

// Articles count on across chapters, while clauses start afresh in each article, so "2." may open
// Điều 2. A range counts by its end: week 3 follows 1-2. Going back to Điều 1 is no gap.
test.each([
  [["Chương I", "Điều 1. A", "Điều 2. B", "Chương II", "Điều 4. C", "Điều 1. D"], ["dieu: Điều 2, Điều 4"]],
  [["Điều 1. A", "1. Một.", "3. Ba.", "Điều 2. B", "2. Hai."], ["khoan: Khoản 1, Khoản 3"]],
  [["TUẦN 1-2: SỐ", "TUẦN 3: SỐ", "TUẦN 5: SỐ"], ["tuan: Tuần 3, Tuần 5"]],
  [["Hình 1.1", "Hình 1.3", "Hình 2.4"], ["figure: Hình 1.1, Hình 1.3"]],
])("gaps in %j", (blocks, gaps) => {
  expect(
    readBlocks(...blocks).report.numberingGaps.map(({ kind, after, next }) => `${kind}: ${after}, ${next}`),
  ).toEqual(gaps);
});
