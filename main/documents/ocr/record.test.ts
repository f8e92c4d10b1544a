/*
 * Builds Tesseract rows by hand and checks the record made of them, first the text, box and
 * confidence of a line, then the bands into which a page is cut.
 */
import { expect, test } from "vitest";
import { PagePrep } from "#core/documents/page-image.ts";
import { pageOcrRecord } from "./record.ts";

const prepared = { image: { width: 2000, height: 3000, data: new Uint8Array() }, transform: { quad: null, skew: 0 } };
const word = (line: number, left: number, height: number, conf: number, text: string) =>
  [5, 1, 1, 1, line, 1, left, 60 * line, 200, height, conf, text].join("\t");
const record = (rows: string[]) => PagePrep.parse(pageOcrRecord(1, prepared, new Uint8Array(), rows.join("\n")));

test("words become lines with their place and confidence", () =>
  expect(record([word(5, 200, 30, 90, "Điều"), word(5, 600, 60, 70, "1")])).toMatchObject({
    lines: [{ text: "Điều 1", box: { x: 0.1, y: 0.1, w: 0.3, h: 0.02 }, conf: 0.8 }],
    chars: 6,
    meanConf: 0.8,
  }));

test.each([
  ["no text", 0, 30, 1, [[0, 1]]],
  ["ordinary print", 40, 30, 25, [[0, 1]]],
  [
    "small print",
    40,
    18,
    25,
    [
      [0, 0.443],
      [0.383, 1],
    ],
  ],
  [
    "much text",
    40,
    30,
    150,
    [
      [0, 0.305],
      [0.245, 0.585],
      [0.525, 1],
    ],
  ],
])("the tiles of a page with %s", (_, lines, height, letters, tiles) => {
  // Lines start 60 pixels apart, so only their height and length vary between the cases.
  const rows = Array.from({ length: lines }, (_, at) => word(at + 1, 0, height, 90, "a".repeat(letters)));
  expect(record(rows).tiles).toEqual(tiles.map(([y0, y1]) => ({ y0, y1 })));
});
