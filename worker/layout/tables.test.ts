/*
 * Places text runs at chosen coordinates and sends them through the whole page reader, so table
 * detection, row joining and stitching across pages are judged by their joint result. An expected
 * table is a list of row strings, where "|" parts cells, "*" marks a header cell and "+" a cell
 * that spans one more column.
 */
import { expect, test } from "vitest";
import { readRuns, run, shown } from "../testing/pages.ts";

/** Cells of one line, in columns 100 points apart. */
const row = (base: number, texts: string[], bold = false) =>
  texts.map((text, column) => run(text, 50 + 100 * column, base, { bold }));
const HEAD = row(200, ["Tuần", "Bài học", "Ghi chú"], true);

// "Ở nhà" starts with a capital, yet joins the cell above because it stands alone in a later
// column. "Số" at 170 starts between its sub-heads at 150 and 250, so it spans both.
test.each([
  [
    "wrapped cells",
    [
      ...HEAD,
      ...row(215, ["Một", "Hàm số bậc", "Đọc"]),
      ...row(227, ["", "nhất", "trước"]),
      ...row(239, ["", "", "Ở nhà"]),
      ...row(254, ["Hai", "Ôn tập", "Thi"]),
    ],
    [["*Tuần|*Bài học|*Ghi chú", "Một|Hàm số bậc nhất|Đọc trước Ở nhà", "Hai|Ôn tập|Thi"]],
  ],
  [
    "a head over two sub-heads",
    [
      run("Môn", 50, 200, { bold: true }),
      run("Số", 170, 200, { bold: true }),
      ...row(215, ["", "Học", "Thi"], true),
      ...row(230, ["Toán", "3", "1"]),
      ...row(245, ["Văn", "4", "2"]),
    ],
    [["*Môn|*Số+", "*|*Học|*Thi", "Toán|3|1", "Văn|4|2"]],
  ],
  [
    "a cell that reaches into an empty one",
    [...HEAD, ...row(215, ["Một", "Đọc", "Hai"]), ...row(230, ["Tổng số tiết của cả năm học", "", "Ba"])],
    [["*Tuần|*Bài học|*Ghi chú", "Một|Đọc|Hai", "Tổng số tiết của cả năm học+|Ba"]],
  ],
  [
    "lines too far apart",
    [...row(200, ["Tên", "Lớp"]), ...row(250, ["An", "Ba"])],
    ["paragraph: Tên Lớp", "paragraph: An Ba"],
  ],
  [
    "a chapter line below",
    [...row(200, ["Tên", "Lớp"]), ...row(215, ["An", "Ba"]), ...row(230, ["Chương 2", "Hàm số"], true)],
    [["Tên|Lớp", "An|Ba"], "heading: Chương 2 Hàm số"],
  ],
])("%s", (_, runs, blocks) => expect(shown(readRuns(runs))).toEqual(blocks));

test("a table that goes on loses its repeated header, and its split row is mended", () => {
  // Each array is one page. "cuối năm" at 188 is a lead line above the third page's table and ends
  // the row cut on the second.
  const reading = readRuns(
    [...HEAD, ...row(215, ["Một", "Hàm số", "Đọc"])],
    [...HEAD, ...row(215, ["", "bậc nhất", "trước"]), ...row(240, ["Hai", "Ôn tập", "Thi"])],
    [...row(188, ["", "cuối năm"]), ...row(200, ["Ba", "Nghỉ", "Hè"])],
    [...row(200, ["Tên", "Lớp"]), ...row(215, ["An", "Ba"])],
  );
  expect(shown(reading).slice(0, 3)).toEqual([
    ["*Tuần|*Bài học|*Ghi chú", "Một|Hàm số bậc nhất|Đọc trước"],
    ["Hai|Ôn tập cuối năm|Thi"],
    ["Ba|Nghỉ|Hè"],
  ]);
  // The cut drops what precedes the page and block. The last table has two columns instead of
  // three, so it continues nothing.
  expect(reading.blocks.map(({ continuesFrom }) => continuesFrom?.slice(37))).toEqual([
    undefined,
    "p1:b1",
    "p2:b1",
    undefined,
  ]);
  expect(reading.report.stitchPending).toMatchObject([{ reason: "table_columns" }]);
});
