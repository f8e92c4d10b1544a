/** Makes a table of the lines that `findTableExtent` gathered: its columns, its rows of wrapped cells, its spans. */
import type { BlockTableCell } from "#core/documents/reading.ts";
import { countWords, endsSentence, startsLowercase } from "../text/strings.ts";
import {
  allBold,
  boxOf,
  type Extent,
  type FragmentLine,
  greatest,
  least,
  overlaps,
  type PageBlock,
  type TextFragment,
  textOf,
} from "./fragments.ts";
import {
  COLUMN_TOLERANCE,
  columnAt,
  columnsUnder,
  findTableExtent,
  MAX_CELL_LINE_GAP,
  type TableExtent,
} from "./table-extent.ts";

/** Lines nearer than one font size are cells of one row that are centred to different heights. */
const CLOSE_LINE_GAP = 1;

interface Columns {
  extents: Extent[];
  of: (fragment: TextFragment) => number;
}

interface Row {
  /** The fragments of each column's cell. */
  cells: TextFragment[][];
  lowestBase: number;
}

/** The lines with the most common count of fragments show where the columns are. */
function findColumns(tableLines: FragmentLine[]): Columns {
  const [count, fullLines] = [...Map.groupBy(tableLines, ({ frags }) => frags.length)].sort(
    ([countA, a], [countB, b]) => b.length - a.length || countB - countA,
  )[0]!;
  const extents = Array.from({ length: count }, (_, column) => ({
    x0: least(fullLines, ({ frags }) => frags[column]!.x0),
    x1: greatest(fullLines, ({ frags }) => frags[column]!.x1),
  }));
  const boundaries = extents.slice(1).map(({ x0 }, index) => Math.min(x0, (extents[index]!.x1 + x0) / 2));
  return { extents, of: ({ x0 }) => columnAt(boundaries, x0) };
}

/** At the top of a page, the rest of a cell that the page break cut. */
function liesInLaterColumn({ frags: [fragment] }: FragmentLine, columns: Columns) {
  const column = columns.of(fragment!);
  const extent = columns.extents[column]!;
  const startsWithIt = Math.abs(fragment!.x0 - extent.x0) <= COLUMN_TOLERANCE * fragment!.size;
  return column > 0 && (startsWithIt || overlaps(fragment!, extent));
}

/** For each head that is divided into sub-heads, the last column under it. */
function findHeaderSpans(subHeaders: TableExtent["subHeaders"], columns: Columns) {
  const lastColumns = new Map<TextFragment, number>();
  for (const [header, subHeader] of subHeaders) {
    const heads = columnsUnder(header, subHeader);
    for (const [head, subHeads] of Map.groupBy(subHeader.frags, (_, index) => header.frags[heads[index]!]!)) {
      if (subHeads.length >= 2) lastColumns.set(head, greatest(subHeads, columns.of));
    }
  }
  return lastColumns;
}

function continuesRow(row: Row, line: FragmentLine, columns: Columns) {
  const gap = line.base - row.lowestBase;
  if (gap > MAX_CELL_LINE_GAP * line.size) return false;
  let wrapsCell = false;
  for (const fragment of line.frags) {
    const column = columns.of(fragment);
    const cell = row.cells[column]!;
    if (fragment.bold !== allBold(cell.length > 0 ? cell : row.cells.flat())) return false;
    if (cell.length === 0) continue;
    const { text } = cell.at(-1)!;
    // A single word in the first column is a row's number or name, which does not wrap.
    const mayWrap = column > 0 || cell.length > 1 || countWords(text) > 1;
    const readsOn = mayWrap && startsLowercase(fragment.text) && !endsSentence(text);
    if (!readsOn && !(line.frags.length === 1 && column > 0)) return false;
    wrapsCell = true;
  }
  return wrapsCell || gap < CLOSE_LINE_GAP * line.size;
}

/** The lead lines make the first row together. */
function joinWrappedCells(lines: FragmentLine[], lead: number, columns: Columns) {
  const rows: Row[] = [];
  for (const [index, line] of lines.entries()) {
    let row = rows.at(-1);
    if (!row || (index >= lead && !continuesRow(row, line, columns))) {
      row = { cells: columns.extents.map(() => []), lowestBase: line.base };
      rows.push(row);
    }
    for (const fragment of line.frags) row.cells[columns.of(fragment)]!.push(fragment);
    row.lowestBase = Math.max(row.lowestBase, line.base);
  }
  return rows;
}

/** The bold rows at the top; only the first, when all are bold. */
export function countHeaderRows(rows: TextFragment[][]) {
  const firstRegular = rows.findIndex((fragments) => !allBold(fragments));
  return firstRegular < 0 ? 1 : firstRegular;
}

/** A cell spans the empty cells that its text reaches into, and those over its sub-heads. */
function spanCells({ cells }: Row, columns: Columns, headerSpans: Map<TextFragment, number>) {
  const lastColumnOf = (fragment: TextFragment) =>
    Math.max(
      columns.extents.findLastIndex(({ x0 }) => fragment.x1 > x0),
      headerSpans.get(fragment) ?? 0,
    );
  const spanned: Pick<BlockTableCell, "col" | "colSpan" | "text">[] = [];
  for (let col = 0; col < cells.length; ) {
    const lastColumn = greatest(cells[col]!, lastColumnOf);
    let colSpan = 1;
    while (col + colSpan <= lastColumn && cells[col + colSpan]!.length === 0) colSpan += 1;
    spanned.push({ col, colSpan, text: textOf(cells[col]!) });
    col += colSpan;
  }
  return spanned;
}

/**
 * The table that starts at a line, if one does: with the count of lines before it that it took, and the index of the
 * first line after it.
 *
 * @param offeredLead How many lines just above may belong to it. They are taken all or none.
 */
export function detectTable(lines: readonly FragmentLine[], start: number, offeredLead: number, baseSize: number) {
  if (lines[start]!.frags.length < 2) return null;
  const { end, tableLines, subHeaders } = findTableExtent(lines, start, baseSize);
  const columns = findColumns(tableLines);
  const takesLead = lines.slice(start - offeredLead, start).every((line) => liesInLaterColumn(line, columns));
  const lead = takesLead ? offeredLead : 0;
  const ownLines = lines.slice(start - lead, end);
  const rows = joinWrappedCells(ownLines, lead, columns);
  if (rows.length < 2) return null;
  const headerRows = lead > 0 ? 0 : countHeaderRows(rows.map(({ cells }) => cells.flat()));
  const headerSpans = findHeaderSpans(subHeaders, columns);
  const cells = rows.flatMap((each, row) =>
    spanCells(each, columns, headerSpans).map((cell) => ({ row, rowSpan: 1, ...cell, header: row < headerRows })),
  );
  const box = boxOf(ownLines.flatMap(({ frags }) => frags));
  const block: PageBlock = { type: "table", text: "", cells, box, size: lines[start]!.size, bold: headerRows > 0 };
  return { lead, end, block };
}
