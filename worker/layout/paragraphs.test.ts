/*
 * Checks how the lines of one page become blocks: what joins into a paragraph or heading, what
 * opens a new item, and what becomes a footnote. Each case places runs by position and size and
 * compares the blocks in reading order.
 */
import { expect, test } from "vitest";
import { lines, readRuns, run, shown } from "../testing/pages.ts";

/**
 * Reaches the right edge of its column and ends no sentence; isFullLine needs both to let a line
 * that looks like an item join the text above.
 */
const FULL = "Học sinh đọc kỹ đề bài rồi trả lời các câu hỏi trong";
const bold = { bold: true };
const small = { size: 7 };

// After FULL, "1. Hết." joins as text, but its full stop ends the sentence, so "2. Mục tiêu" opens
// an item. "trư" and "ờng" make one syllable and lose the hyphen; "Mác" and "Lê" do not and keep
// it. The last three cases vary one thing: a raised mark or a rule makes small print a note, and
// without either it stays a paragraph.
test.each([
  [
    "near lines join, far ones do not",
    [...lines(["một", "hai"], 50, 200), run("ba", 50, 232)],
    ["paragraph: một hai", "paragraph: ba"],
  ],
  ["a hyphen inside a syllable goes", lines(["nhà trư-", "ờng Mác-", "Lê"], 50, 200), ["paragraph: nhà trường Mác-Lê"]],
  [
    "a bare marker takes its title",
    [...lines(["Chương I", "QUY ĐỊNH", "CHUNG"], 50, 200, bold), run("Nội dung", 50, 236)],
    ["heading: Chương I QUY ĐỊNH CHUNG", "paragraph: Nội dung"],
  ],
  [
    "a number after a full line is its text",
    lines([FULL, "1. Hết.", "2. Mục tiêu"], 50, 200),
    [`paragraph: ${FULL} 1. Hết.`, "list_item: 2. Mục tiêu"],
  ],
  [
    "the longest answer does not swallow the next",
    lines(["Câu 1: Chọn:", `A. ${FULL}`, `B. ${FULL}`, "Câu 2: Tính"], 50, 200),
    ["paragraph: Câu 1: Chọn:", `paragraph: A. ${FULL}`, `paragraph: B. ${FULL}`, "paragraph: Câu 2: Tính"],
  ],
  [
    "the longest question does not swallow its answers",
    lines(["Câu 1: Kết quả là", "a) 12", "b) 15"], 50, 200),
    ["paragraph: Câu 1: Kết quả là", "list_item: a) 12", "list_item: b) 15"],
  ],
  [
    "bullets set apart by a tab are no table",
    [...lines(["•", "•"], 50, 200), ...lines(["Đọc.", "Viết."], 75, 200)],
    ["list_item: • Đọc.", "list_item: • Viết."],
  ],
  [
    "powers and fractions stay in their line",
    [
      run("n ≤ 10", 50, 200),
      run("6", 80, 195.5, small),
      run("và x =", 87, 200),
      run("1", 120, 195, small),
      run("2", 120, 204, small),
    ],
    ["paragraph: n ≤ 10⁶ và x = 1/2"],
  ],
  [
    "one large sign makes no line large",
    [run("Nếu x", 50, 200), run("≤", 80, 200, { size: 16 }), run("9 thì hàm số đồng biến", 90, 200)],
    ["paragraph: Nếu x ≤ 9 thì hàm số đồng biến"],
  ],
  [
    "small print is a note when the text has its mark",
    [
      run(FULL, 50, 200),
      run("1", 310, 196, small),
      run("1", 50, 697, { size: 5 }),
      run("Xem sách.", 55, 700, { size: 8 }),
    ],
    [`paragraph: ${FULL}¹`, "footnote: ¹ Xem sách."],
  ],
  [
    "or a rule above it",
    [run(FULL, 50, 200), ...lines(["______", "Xem sách."], 50, 700, small)],
    [`paragraph: ${FULL}`, "footnote: ______", "footnote: Xem sách."],
  ],
  [
    "and else is not",
    [run(FULL, 50, 200), run("1 Xem sách.", 50, 700, small)],
    [`paragraph: ${FULL}`, "paragraph: 1 Xem sách."],
  ],
])("%s", (_, runs, blocks) => expect(shown(readRuns(runs))).toEqual(blocks));
