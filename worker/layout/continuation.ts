/**
 * Joins what a page break cut. A sure case becomes a link, and a continued table loses its repeated header and its
 * split row; a doubtful one is left apart and reported.
 */
import type { BlockTableCell } from "#core/documents/reading.ts";
import type { StitchReason } from "#core/documents/vocabulary.ts";
import { type BlockDraft, isFurniture } from "../block-draft.ts";
import { classifyPlain } from "../text/block-type.ts";
import { parseClauseMarker } from "../text/markers.ts";
import { endsSentence, hasLetter, singleLine, startsLowercase } from "../text/strings.ts";
import { isDetachedMark } from "./footnotes.ts";
import { greatest } from "./fragments.ts";

export interface CrossPageLink {
  from: number;
  to: number;
}

interface PendingStitch extends CrossPageLink {
  reason: StitchReason;
}

interface ColumnMismatch {
  /** The place of the table among the blocks. */
  index: number;
  expected: number;
  found: number;
}

type Cells = BlockTableCell[];
type Verdict = "joined" | "apart" | StitchReason;

const SIMILAR_SIZE = 0.15;
const ROUNDING = 1e-9;

const columnCount = (cells: Cells) =>
  Math.max(
    0,
    greatest(cells, ({ col, colSpan }) => col + colSpan),
  );
const rowCells = (cells: Cells, row: number) => cells.filter((cell) => cell.row === row).sort((a, b) => a.col - b.col);
const rowTexts = (cells: Cells, row: number) =>
  JSON.stringify(rowCells(cells, row).map(({ text }) => singleLine(text).toLowerCase()));
const filled = (cells: Cells) => cells.filter(({ text }) => text.trim() !== "");
const filledWidth = (cells: Cells) => filled(cells).reduce((width, { colSpan }) => width + colSpan, 0);
const hasHeader = (cells: Cells) => cells.some(({ header }) => header);

/** Whether a row holds only the ends of cells that began on the page before. */
function isContinuationRow(row: Cells, columns: number) {
  const texts = filled(row);
  const worded = texts.filter(({ text }) => hasLetter(text));
  if (worded.length === 0 || hasHeader(row)) return false;
  if (filledWidth(row) < columns && worded.every(({ text }) => startsLowercase(text))) return true;
  return worded.length === texts.length && texts.every(({ col }) => col > 0) && filledWidth(row) < columns / 2;
}

function bottomCellAt(cells: Cells, column: number) {
  const bottom = greatest(cells, ({ row, rowSpan }) => row + rowSpan);
  return cells.find(
    (cell) => cell.row + cell.rowSpan === bottom && cell.col <= column && column < cell.col + cell.colSpan,
  );
}

/** Appends the texts of a split row to the cells that they continue; false when one of those is missing. */
function mendSplitRow(previous: Cells, row: Cells) {
  const ends = filled(row).map(({ col, text }) => ({ text, cell: bottomCellAt(previous, col) }));
  if (ends.some(({ cell }) => !cell)) return false;
  for (const { cell, text } of ends) cell!.text = cell!.text.trim() === "" ? text : `${cell!.text} ${text}`;
  return true;
}

/** What remains of the next table as a continuation; null when it has a header of its own. */
function continueTable(first: Cells, previous: Cells, next: Cells): Cells | null {
  const headerRows = Math.max(1, new Set(first.filter(({ header }) => header).map(({ row }) => row)).size);
  const repeatsHeader = (row: number) => rowCells(next, row).length > 0 && rowTexts(next, row) === rowTexts(first, row);
  let skipped = 0;
  while (skipped < headerRows && repeatsHeader(skipped)) skipped += 1;
  const top = rowCells(next, skipped);
  if (skipped === 0 && hasHeader(top)) return null;
  if (isContinuationRow(top, columnCount(next)) && mendSplitRow(previous, top)) skipped += 1;
  return next.filter(({ row }) => row >= skipped).map((cell) => ({ ...cell, row: cell.row - skipped }));
}

/** @param first The cells of the table's first part, which may lie pages back. */
function joinTables(first: Cells, previous: Cells, next: BlockDraft): Verdict {
  const cells = next.cells!;
  if (columnCount(first) !== columnCount(cells)) return "table_columns";
  const remaining = continueTable(first, previous, cells);
  if (!remaining) return filledWidth(rowCells(cells, 0)) >= columnCount(cells) ? "table_columns" : "apart";
  next.cells = remaining;
  return "joined";
}

const isText = ({ type }: BlockDraft) => type === "paragraph" || type === "list_item";

const isPlainParagraph = ({ type, text }: BlockDraft) =>
  type === "paragraph" && !parseClauseMarker(text) && classifyPlain(text) !== "list_item";

const haveSimilarSize = ({ sizeRatio: a }: BlockDraft, { sizeRatio: b }: BlockDraft) =>
  a === null || b === null || Math.abs(a - b) <= SIMILAR_SIZE * Math.max(a, b) + ROUNDING;

function judgeTexts(previous: BlockDraft, next: BlockDraft): Verdict {
  const breaksOff = isText(previous) && !endsSentence(previous.text);
  const readsOn = isPlainParagraph(next) && startsLowercase(next.text);
  if (previous.type === "table") return readsOn ? "table_or_paragraph" : "apart";
  if (next.type === "table") return breaksOff ? "table_or_paragraph" : "apart";
  if (!isText(previous) || !isPlainParagraph(next)) return "apart";
  if (!haveSimilarSize(previous, next)) return breaksOff || readsOn ? "sentence_or_heading" : "apart";
  if (!breaksOff) return "apart";
  return readsOn ? "joined" : "sentence_or_heading";
}

const isBody = (block: BlockDraft) =>
  !isFurniture(block) &&
  !block.slanted &&
  block.type !== "footnote" &&
  !(block.type === "paragraph" && isDetachedMark(block.text, block.sizeRatio ?? 1));

/** Marks the blocks that go on from the page before, and mends the cells of continued tables in place. */
export function linkAcrossPages(blocks: readonly BlockDraft[]) {
  const links: CrossPageLink[] = [];
  const pending: PendingStitch[] = [];
  const firstParts = new Map<BlockDraft, Cells>();
  const body = [...blocks.keys()].filter((index) => isBody(blocks[index]!));
  for (const [place, to] of body.slice(1).entries()) {
    const from = body[place]!;
    const [previous, next] = [blocks[from]!, blocks[to]!];
    if (next.pageNo !== previous.pageNo + 1) continue;
    const firstPart = firstParts.get(previous) ?? previous.cells;
    const verdict = firstPart && next.cells ? joinTables(firstPart, previous.cells!, next) : judgeTexts(previous, next);
    if (verdict === "joined") {
      next.joinedToPrevious = true;
      links.push({ from, to });
      if (firstPart) firstParts.set(next, firstPart);
    } else if (verdict !== "apart") {
      pending.push({ from, to, reason: verdict });
    }
  }
  return { links, pending };
}

/** For each table, the first row whose cells do not add up to the table's width. */
export function findTableColumnMismatches(blocks: readonly BlockDraft[]): ColumnMismatch[] {
  return blocks.flatMap(({ cells }, index) => {
    if (!cells) return [];
    const widths = new Map<number, number>();
    for (const { row, rowSpan, colSpan } of cells) {
      for (let covered = row; covered < row + rowSpan; covered += 1)
        widths.set(covered, (widths.get(covered) ?? 0) + colSpan);
    }
    const expected = columnCount(cells);
    const found = [...widths.values()].find((width) => width !== expected);
    return found === undefined ? [] : [{ index, expected, found }];
  });
}
