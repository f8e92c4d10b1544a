/** Pages of text runs and lists of blocks, written the way a test thinks of them, and read as the worker reads them. */
import { DocumentReading } from "#core/documents/reading.ts";
import { assembleReading } from "../assembly/assemble-reading.ts";
import { A4, type ReadBlock, type ReadPage, type TextRun } from "../read-page.ts";

export const DOCUMENT_ID = "0a1b2c3d-0000-4000-8000-00000000000f";

/** Every character is half as wide as the type is large. */
export const run = (text: string, x: number, base: number, fields: Partial<TextRun> = {}): TextRun => {
  const size = fields.size ?? 10;
  return { text, x, base, w: (text.length * size) / 2, size, font: "Times", bold: false, ...fields };
};

/** Lines at the usual spacing. */
export const lines = (texts: string[], x: number, base: number, fields: Partial<TextRun> = {}) =>
  texts.map((text, index) => run(text, x, base + 12 * index, fields));

export const page = (fields: Partial<ReadPage> = {}): ReadPage => ({
  pageNo: 1,
  ...A4,
  slide: false,
  runs: [],
  blocks: [],
  imageRatio: 0,
  label: null,
  ...fields,
});

export const block = (text: string, fields: Partial<ReadBlock> = {}): ReadBlock => ({
  type: "paragraph",
  text,
  font: "Times",
  cells: null,
  bbox: null,
  docxPath: "p",
  sizeRatio: 1,
  bold: false,
  headingLevel: null,
  ...fields,
});

export const table = (...rows: string[][]) =>
  block("", {
    type: "table",
    cells: rows.flatMap((texts, row) =>
      texts.map((text, col) => ({ row, col, rowSpan: 1, colSpan: 1, text, header: false, font: "" })),
    ),
  });

export const readRuns = (...pages: TextRun[][]) =>
  DocumentReading.parse(
    assembleReading({ kind: "pdf", pages: pages.map((runs, index) => page({ pageNo: index + 1, runs })) }, DOCUMENT_ID),
  );

export const readBlocks = (...blocks: (string | ReadBlock)[]) =>
  DocumentReading.parse(
    assembleReading(
      {
        kind: "docx",
        pages: [page({ blocks: blocks.map((each) => (typeof each === "string" ? block(each) : each)) })],
      },
      DOCUMENT_ID,
    ),
  );

/** A block as "type: text"; a table as its rows, with a star for a header cell and a "+" for each further column. */
export const shown = ({ blocks }: DocumentReading) =>
  blocks.map(({ type, text, cells }) =>
    cells
      ? [...Map.groupBy(cells, ({ row }) => row).values()].map((row) =>
          row.map((cell) => `${cell.header ? "*" : ""}${cell.text}${"+".repeat(cell.colSpan - 1)}`).join("|"),
        )
      : `${type}: ${text}`,
  );
