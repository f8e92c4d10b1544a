/** The text of blocks as chunks and passages hold it. A table is a line a row, and a run of its rows repeats its header. */
import { range } from "#core/base/lists.ts";
import { collapseSpaces } from "#core/base/plain-text.ts";
import type { RowRange } from "#core/documents/chunk.ts";
import type { BlockTableCell, DocumentBlock } from "#core/documents/reading.ts";
import type { BlocksById } from "./sections.ts";

type Cells = readonly BlockTableCell[];

/** A table with fewer rows is not taken to have a header unless it says so. */
const LEAST_ROWS_FOR_IMPLIED_HEADER = 3;

/** A long table is asked the same for each of its chunks. What is remembered goes when the cells go. */
function perTable<Result>(compute: (cells: Cells) => Result) {
  const known = new WeakMap<Cells, Result>();
  return (cells: Cells) => {
    if (!known.has(cells)) known.set(cells, compute(cells));
    return known.get(cells)!;
  };
}

/** The rows in which a cell begins, from the top. `end` is the first row below all that their cells span. */
export const tableRows = perTable((cells) =>
  [...Map.groupBy(cells, ({ row }) => row)]
    .sort(([a], [b]) => a - b)
    .map(([row, own]) => ({
      row,
      cells: own.sort((a, b) => a.col - b.col),
      end: row + Math.max(1, ...own.map(({ rowSpan }) => rowSpan)),
    })),
);

export const rowTexts = perTable(
  (cells) =>
    new Map(
      tableRows(cells).map((each) => [
        each.row,
        each.cells.map(({ text }) => collapseSpaces(text.normalize("NFC"))).join(" | "),
      ]),
    ),
);

/** How many rows the header has. It never swallows the whole table. */
export const tableHeaderRows = perTable((cells) => {
  const rows = tableRows(cells);
  const withSpans = (count: number) =>
    rows.reduce((all, { row, end }) => (row < all ? Math.max(all, end) : all), count);
  let flagged = 0;
  while (rows[flagged]?.row === flagged && rows[flagged]!.cells.every(({ header }) => header)) flagged++;
  const implied = rows.length >= LEAST_ROWS_FOR_IMPLIED_HEADER || withSpans(1) > 1 ? withSpans(1) : 0;
  const leavesABody = (count: number) => count > 0 && rows.some(({ row }) => row >= count);
  return [withSpans(flagged), implied].find(leavesABody) ?? 0;
});

export const headerLines = (cells: Cells) => range(tableHeaderRows(cells)).map((row) => rowTexts(cells).get(row) ?? "");

/** The first part of a table that runs over several pages. */
export function tableChainHead(blocks: BlocksById, block: DocumentBlock) {
  let head = block;
  while (blocks.get(head.continuesFrom)?.type === "table") head = blocks.get(head.continuesFrom)!;
  return head;
}

export const fullText = ({ text, cells }: DocumentBlock) =>
  cells?.length ? [...rowTexts(cells).values()].join("\n") : text;

/** An excluded block gives no text: not its own, and not its header to the rows that continue it. */
export function blockTexts(
  blocks: BlocksById,
  blockIds: readonly string[],
  rows: readonly RowRange[] | null,
  excluded?: ReadonlySet<string>,
) {
  const headersGiven = new Set<DocumentBlock>();
  function textOf(block: DocumentBlock) {
    const taken = rows?.find((each) => each.block === block.id);
    if (!taken || !block.cells?.length) return fullText(block);
    const head = tableChainHead(blocks, block);
    const header = head.cells && !headersGiven.has(head) && !excluded?.has(head.id) ? headerLines(head.cells) : [];
    headersGiven.add(head);
    const texts = rowTexts(block.cells);
    const lines = range(taken.to - taken.from + 1).flatMap((offset) => texts.get(taken.from + offset) ?? []);
    return [...header, ...lines].join("\n");
  }
  return blockIds.flatMap((blockId) => {
    const block = blocks.get(blockId);
    return block && !excluded?.has(blockId) ? [{ blockId, text: textOf(block) }] : [];
  });
}

export const joinTexts = (texts: readonly { text: string }[]) => texts.map(({ text }) => text).join("\n");
