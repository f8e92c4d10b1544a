/*
 * Runs chunkDocument over small documents built block by block and compares a short rendering of
 * the chunks with the expected list. Further tests look at the row ranges of a long table and at
 * the position of a slide. Another group takes a sound cut, spoils it in one way, and follows it
 * through coverageViolations, which must name the blocks, and rechunkViolations, whose result must
 * pass the same check. The last test pins the stamp to a fixed value.
 */
import { expect, test } from "vitest";
import { range } from "#core/base/lists.ts";
import { Chunk } from "#core/documents/chunk.ts";
import type { DocumentReading } from "#core/documents/reading.ts";
import type { Genre } from "#core/documents/vocabulary.ts";
import { block, DOCUMENT_ID, readBlocks, readRuns, run, table } from "#worker/testing/pages.ts";
import { filler, heading } from "../../testing/retrieval.ts";
import { chunkDocument } from "./chunk-document.ts";
import { coverageViolations, rechunkViolations } from "./coverage.ts";
import { chunkStamp } from "./records.ts";

type Blocks = Parameters<typeof readBlocks>;

/**
 * Adds what a reading lacks before it can be cut. The kind "pdf" matters twice: it lets the genre
 * "slides" take the path of one chunk a page, and it gives positions a box instead of a docx path.
 */
const toCut = (genre: Genre, reading: DocumentReading) => ({
  ...reading,
  documentId: DOCUMENT_ID,
  kind: "pdf" as const,
  genre,
});
const cut = (genre: Genre, ...blocks: Blocks) => chunkDocument(toCut(genre, readBlocks(...blocks)));
/**
 * Renders a chunk as "question Câu 1 ×3": unit, label and number of blocks. A unit that took one
 * block too many shows up without comparing texts.
 */
const shown = (chunks: Chunk[]) => chunks.map(({ unit, label, blockIds }) => `${unit} ${label} ×${blockIds.length}`);

const caption = (text: string) => block(text, { type: "caption" });
/**
 * Builds a header row and the given number of body rows. The names count from 0, so "hàng 0"
 * stands in table row 1.
 */
const longTable = (rows: number) => table(["Tên", "Mô tả"], ...range(rows).map((row) => [`hàng ${row}`, filler(90)]));

// Columns: name, genre, blocks, expected chunks. In the exam, "CÂU 2" is found despite its
// capitals and labelled "Câu 2"; it takes the block of 2000, and the one of 600 no longer fits and
// becomes a passage. In the textbook, "Câu 9" stays running text because no exercise heading
// stands above it, while "Câu 1" below "Luyện tập" is a question.
test.each<[string, Genre, Blocks, string[]]>([
  ["nothing", "other", [], []],
  [
    "text is packed up to the target, and a long block stands alone",
    "other",
    [heading("Mở đầu"), filler(700), filler(700), filler(900), filler(3000), filler(300)],
    ["passage Mở đầu ×3", "passage Mở đầu ×1", "passage Mở đầu ×1", "passage Mở đầu ×1"],
  ],
  [
    "a short article is whole, a long one parts between clauses, a long clause between points",
    "regulation",
    [
      ...["Điều 1. Phạm vi", "1. Một.", table(["a", "b"], ["c", "d"])],
      ...["Điều 2. Quyền", `1. ${filler(1300)}`, `2. ${filler(500)}`, `3. ${filler(500)}`, "4. Gồm:"],
      ...[`a) ${filler(1300)}`, `b) ${filler(1300)}`],
    ],
    [
      "article Điều 1 ×3",
      "article Điều 2 ×2",
      "article khoản 2-4 Điều 2 ×3",
      "article khoản 4 Điều 2 ×1",
      "article khoản 4 Điều 2 ×1",
    ],
  ],
  [
    "a question takes its options, and what overflows is a passage",
    "exam",
    [heading("Đề"), filler(300), "Câu 1. Hỏi?", "A. Một", "B. Hai", "CÂU 2: Đọc:", filler(2000), filler(600)],
    ["passage Đề ×2", "question Câu 1 ×3", "question Câu 2 ×2", "passage Đề ×1"],
  ],
  [
    "only among exercises is a numbered question one",
    "textbook",
    [
      heading("Bài 3. Tế bào"),
      `Câu 9 ${filler(300)}`,
      block("", { type: "figure" }),
      caption("Hình 3.1. Tế bào"),
      heading("Luyện tập", 2),
      filler(300),
      "Câu 1. Vì sao?",
    ],
    ["passage Bài 3 ×2", "figure Hình 3.1 ×2", "passage Bài 3 › Luyện tập ×2", "question Câu 1 ×1"],
  ],
  [
    "a statement opens a unit, and a lone heading joins it",
    "course_text",
    [heading("Dãy số"), "Định lý 1.2. Mọi dãy hội tụ đều bị chặn.", "Chứng minh.", "Ví dụ: dãy hằng."],
    ["passage Định lý 1.2 ×3", "passage Ví dụ ×1"],
  ],
  [
    "weeks, outcomes and weights name their rows",
    "syllabus",
    [
      table(["Tuần", "Nội dung"], ["1", "Số"], ["2 - 3", "Hàm"]),
      table(["Mã", "Mô tả"], ["CLO 1.2", "Hiểu"], ["MAT 101", "Toán"]),
      table(["TT", "Bài", "Trọng số"], ["1", "Giữa kỳ", "40%"], ["2", "Ghi chú", ""]),
    ],
    ["Tuần 1", "Tuần 2-3", "CLO1.2", "MAT101", "Giữa kỳ", "Phần đầu tài liệu"].map((label) => `table_rows ${label} ×1`),
  ],
  ["a short table is whole, with its caption", "other", [caption("Bảng 2. Điểm"), longTable(5)], ["table Bảng 2 ×2"]],
])("the cut: %s", (_, genre, blocks, expected) => {
  const { chunks, g10 } = cut(genre, ...blocks);
  // Parsing comes first, so a chunk that breaks the schema fails here even if its rendering is
  // right.
  expect(shown(Chunk.array().parse(chunks))).toEqual(expected);
  expect(g10).toEqual({ chunks: expected.length, pass: true, violations: 0, blocks: [] });
});

test("every run of a long table repeats the header, and a last scrap joins the run before", () => {
  // The heading adds no third entry to the rows below: as a scrap it joins the first run of the
  // table.
  const { chunks, g10 } = cut("other", heading("1. Số liệu"), caption("Bảng 1. Mô tả"), longTable(29));
  expect([g10.pass, chunks.map(({ rows }) => rows?.map(({ from, to }) => [from, to]))]).toEqual([
    true,
    [[[1, 14]], [[15, 29]]],
  ]);
  // Row 15 holds "hàng 14", since row 0 is the header and the names start at 0.
  expect(chunks[1]!.text).toMatch(/^Tên \| Mô tả\nhàng 14 \| /);
  expect(chunks[1]!.path).toMatch(/ › Bảng 1$/);
});

test("a slide is one chunk, with the box around its blocks", () => {
  const slide = (word: string) => [run(filler(40, word), 100, 300), run(filler(40, word), 100, 500)];
  const { chunks } = chunkDocument(toCut("slides", readRuns(slide("một"), slide("hai"))));
  expect(shown(chunks)).toEqual(["slide Slide 1 ×2", "slide Slide 2 ×2"]);
  // Both blocks of the slide lie on page 2, so they share one position. With one digit of
  // precision the height may differ from 0.25 by less than 0.05.
  expect(chunks[1]!.positions).toMatchObject([{ page: 2, quality: "exact", bbox: { h: expect.closeTo(0.25, 1) } }]);
});

// Each case names the blocks that must be reported. The first chunk holds b1 and b2, so spoiling
// it reports both; the table b4 is spread over several chunks, so losing the last one reports the
// table alone.
test.each<[string, (chunks: Chunk[]) => Chunk[], string[]]>([
  ["a lost chunk", (chunks) => chunks.slice(1), ["b1", "b2"]],
  ["a doubled chunk", (chunks) => [chunks[0]!, ...chunks], ["b1", "b2"]],
  ["a chunk of another section", (chunks) => chunks.with(0, { ...chunks[0]!, sectionId: null }), ["b1", "b2"]],
  ["lost rows", (chunks) => chunks.slice(0, -1), ["b4"]],
  [
    "a header among the rows",
    (chunks) => chunks.with(1, { ...chunks[1]!, rows: [{ ...chunks[1]!.rows![0]!, from: 0 }] }),
    ["b4"],
  ],
])("the check finds %s, and its section comes back a block a chunk", (_, spoil, expected) => {
  const document = toCut("other", readBlocks(heading("Một"), filler(300), heading("Hai"), longTable(40)));
  const spoilt = spoil(chunkDocument(document).chunks);
  const violations = coverageViolations(document, spoilt);
  expect(violations.map((id) => id.split(":")[2])).toEqual(expected);
  const mended = rechunkViolations(document, spoilt, violations);
  expect(coverageViolations(document, Chunk.array().parse(mended))).toEqual([]);
  // Sections without a fault keep their chunks. If b1 is at fault, the table's section keeps its
  // row ranges; if b4 is, the table comes back whole and no chunk has rows.
  expect(mended.some(({ rows }) => rows)).toBe(expected[0] === "b1");
});

test("a stamp is the same in every version, since the window hands it back", () => {
  // The stamped content is "a,b|b:1-2|Điểm". Any change to its separators, its order or the hash
  // changes this value.
  expect(chunkStamp({ blockIds: ["a", "b"], rows: [{ block: "b", from: 1, to: 2 }], text: "Điểm" })).toBe("cc542f2d");
});
