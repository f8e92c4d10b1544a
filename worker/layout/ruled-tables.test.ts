/*
 * Draws borders and text into a PDF page, reads it back and compares the assembled blocks. The
 * cases cover borders drawn in several ways, drawings that are no table, and tables without lines
 * between their rows. As usual in PDF, a larger y is higher on the page.
 */
import { expect, test } from "vitest";
import { assembleReading } from "../assembly/assemble-reading.ts";
import { readPdfPages } from "../pdf/read.ts";
import { DOCUMENT_ID, shown } from "../testing/pages.ts";
import { pdfFile } from "../testing/pdf-files.ts";

/**
 * Level or upright, and running from the smaller coordinate to the larger: pieced adds both
 * differences to get the length.
 */
type Line = [x0: number, y0: number, x1: number, y1: number];

const stroked = (lines: Line[]) => lines.map(([x0, y0, x1, y1]) => `${x0} ${y0} m ${x1} ${y1} l S`).join(" ");
const filled = (lines: Line[]) =>
  lines.map(([x0, y0, x1, y1]) => `${x0} ${y0} ${x1 - x0 + 0.5} ${y1 - y0 + 0.5} re f`).join(" ");
/** Each line as a row of pieces, one every `step` points. */
const pieced = (step: number, piece: (x: number, y: number, level: boolean) => string) => (lines: Line[]) =>
  lines
    .flatMap(([x0, y0, x1, y1]) =>
      Array.from({ length: (x1 - x0 + y1 - y0) / step + 1 }, (_, at) =>
        y0 === y1 ? piece(x0 + step * at, y0, true) : piece(x0, y0 + step * at, false),
      ),
    )
    .join(" ");
/**
 * Without q and Q each cm would add to the one before.
 */
const tinyPictures = pieced(2, (x, y) => `q 1 0 0 0.5 ${x} ${y} cm /I Do Q`);
const dots = pieced(2, (x, y) => `${x} ${y} 0.5 0.5 re f`);
const dashes = pieced(5, (x, y, level) => `${x} ${y} m ${level ? x + 1 : x} ${level ? y : y + 1} l S`);
const text = (words: string, x: number, y: number) => `BT /F 10 Tf ${x} ${y} Td «${words}» Tj ET`;
const read = async (...content: string[]) =>
  shown(assembleReading(await readPdfPages(pdfFile([content.join(" ")])), DOCUMENT_ID));

/** A head over two columns, and a first cell over two rows. The top border comes in two pieces. */
const BORDERS: Line[] = [
  [50, 700, 100, 700],
  [100, 700, 260, 700],
  [50, 680, 260, 680],
  [100, 640, 260, 640],
  [50, 620, 260, 620],
  [50, 620, 50, 700],
  [100, 620, 100, 700],
  [180, 620, 180, 680],
  [260, 620, 260, 700],
];
/**
 * "Một" at 632 lies below the border at 640, but that border starts at x 100. With no line over it
 * in the first column, the text belongs to the row above, and the last row begins with an empty
 * cell.
 */
const TEXTS = [
  text("Kế hoạch", 50, 710),
  text("Tuần", 55, 686),
  text("Hoạt động", 155, 686),
  text("Giáo viên giảng", 102, 666),
  text("Học sinh", 185, 660),
  text("Bài mới", 102, 654),
  text("nghe", 185, 648),
  text("Một", 55, 632),
  text("Ra đề", 102, 626),
  text("Hết.", 50, 605),
];

test.each([stroked, filled, tinyPictures, dots, dashes])(
  "the borders say which cell a text belongs to: %#",
  async (drawn) => {
    expect(await read(drawn(BORDERS), ...TEXTS)).toEqual([
      "paragraph: Kế hoạch",
      ["Tuần|Hoạt động+", "Một|Giáo viên giảng Bài mới|Học sinh nghe", "|Ra đề|"],
      "paragraph: Hết.",
    ]);
  },
);

// A frame has two uprights where a grid needs three. The chart has nine cells with text starting
// in two, less than the quarter a table needs.
test.each([
  ["a frame", "40 600 300 120 re S"],
  [
    "the grid of a chart",
    stroked(
      [600, 640, 680, 720].flatMap((at): Line[] => [
        [40, at, 160, at],
        [at - 560, 600, at - 560, 720],
      ]),
    ),
  ],
])("%s is no table", async (_, drawing) => {
  expect(await read(drawing, text("Điểm của lớp qua", 45, 686), text("các năm học gần đây", 45, 674))).toEqual([
    "paragraph: Điểm của lớp qua các năm học gần đây",
  ]);
});

// The borders enclose one row of two cells, three lines in each. Stacked numbers, codes of one
// form, or capitalised entries side by side reveal the untold rows, so the ruled grid is dropped
// and the fragments are lined up instead.
test.each([
  ["numbers", ["Toán|0", "Văn|1", "Sử|2"]],
  ["codes", ["CO1|biết đọc", "CO2|biết viết", "CO3|biết nói"]],
  ["words", ["Toán|Cô Lan", "Văn|Thầy Ba", "Sử|Cô Mai"]],
])("rows without a line between them are found by lining up: %s", async (_, rows) => {
  const cells = rows.flatMap((row, at) => row.split("|").map((cell, col) => text(cell, 55 + 100 * col, 680 - 15 * at)));
  expect(await read("50 640 100 60 re 150 640 50 60 re S", ...cells)).toEqual([rows]);
});
