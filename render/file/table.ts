/** A table of a file that the assistant wrote, set for paper, and the rules of its look that a worksheet shares. */
import { range, sum } from "#core/base/lists.ts";
import { codePointLength } from "#core/base/text.ts";
import { cell, row, table } from "../nodes.ts";
import { isFormula } from "./formula.ts";
import { inlineWithMath } from "./inline.ts";

/** A number, a date or a word: a column of them is centred. */
export const isShortValue = (text: string) => /^[\p{L}\p{N} .,%/+:-]{0,8}$/u.test(text);

/** A column of names that are still to be filled in, or to be fetched by formulas. Its header is much shorter than a name. */
export const awaitsNames = (header: string, body: string[]) =>
  /^[*_]*họ,? (và )?tên/i.test(header) && body.some((text) => text === "" || isFormula(text));

export const isTotalRow = (cells: string[]) =>
  /^(?:tổng|cộng|trung bình|bình quân)(?:[\s:]|$)/i.test(cells.find(Boolean)?.replace(/[*_]/g, "") ?? "");

/** At most so many rows and columns, every row as long as the longest. */
export function rectangular(rows: string[][], maxRows: number, maxColumns: number) {
  const kept = rows.slice(0, maxRows);
  const columns = range(Math.min(maxColumns, Math.max(1, ...kept.map((cells) => cells.length))));
  return { columns, grid: kept.map((cells) => columns.map((column) => cells[column] ?? "")) };
}

const MAX_ROWS = 500;
const MAX_COLUMNS = 20;
/** A longer text wraps, and asks for no more width than one of this length. */
const MAX_MEASURED = 40;
/** A column of longer texts can wrap, and shares what the others leave. */
const NARROW_LENGTH = 14;
/** The least percentage of such a column. */
const WIDE_MINIMUM = 18;
/** Room for a full name written by hand. */
const NAME_LENGTH = 24;

const textLength = (text: string) => Math.min(MAX_MEASURED, codePointLength(text.replace(/[*_`$]/g, "")));

/** In percent of a line of 165 mm, at 2.3 mm a character and 8 mm of padding. */
const naturalWidth = (length: number) => (2.3 * length + 8) / 1.65;

function columnLength([header = "", ...body]: string[]) {
  return Math.max(awaitsNames(header, body) ? NAME_LENGTH : 2, textLength(header), ...body.map(textLength));
}

function exactWidths(lengths: number[]) {
  const wide = lengths.filter((length) => length > NARROW_LENGTH);
  const narrowWidth = sum(lengths.filter((length) => length <= NARROW_LENGTH).map(naturalWidth));
  if (wide.length > 0 && narrowWidth <= 100 - WIDE_MINIMUM * wide.length) {
    const share = (length: number) => ((100 - narrowWidth) * length) / sum(wide);
    return lengths.map((length) => (length > NARROW_LENGTH ? share(length) : naturalWidth(length)));
  }
  const whole = sum(lengths.map(naturalWidth));
  return lengths.map((length) => (naturalWidth(length) * 100) / whole);
}

/** Whole percentages that sum to 100; the widest column takes the difference. */
function wholeWidths(exact: number[]) {
  const widths = exact.map((width) => Math.max(1, Math.floor(width)));
  while (sum(widths) !== 100) widths[widths.indexOf(Math.max(...widths))]! += Math.sign(100 - sum(widths));
  return widths;
}

export function fileTableLayout(rows: string[][]) {
  const { columns, grid } = rectangular(rows, MAX_ROWS, MAX_COLUMNS);
  // Paper cannot compute: a formula's cell is left to be filled in by hand.
  const texts = grid.map((cells) => cells.map((text) => (isFormula(text) ? "" : text)));
  const lengths = columns.map((column) => columnLength(texts.map((cells) => cells[column]!)));
  const centred = columns.map((column) => texts.slice(1).every((cells) => isShortValue(cells[column]!)));
  const printedRow = (cells: string[], at: number) =>
    row(
      cells.map((text, column) => cell(inlineWithMath(text), at === 0 || centred[column] ? ["center"] : [])),
      at === 0 ? ["head"] : isTotalRow(cells) ? ["total"] : [],
    );
  return table(["steps"], wholeWidths(exactWidths(lengths)), 1, texts.map(printedRow));
}

/** Beside more days than these, a name would stand one word to a line. */
const PART_COLUMNS = 11;
const MAX_LEADING_COLUMNS = 4;

/** How many columns say whose a row is: all up to the pupil's name, else the first that is no mere numbering. */
function leadingColumns(head: string[]) {
  const name = head.slice(0, MAX_LEADING_COLUMNS).findLastIndex((header) => /họ |tên/i.test(header));
  return name >= 0 ? name + 1 : /\bS?TT\b/i.test(head[0]!) ? 2 : 1;
}

/** In as few pieces as `most` allows, of about one length. */
function inPieces<Item>(items: Item[], most: number) {
  const count = Math.max(1, Math.ceil(items.length / most));
  const length = Math.ceil(items.length / count);
  return range(count).map((at) => items.slice(at * length, (at + 1) * length));
}

/** A table that one printed table cannot hold, such as a month's attendance, goes on in further ones. */
export function fileTables(rows: string[][]) {
  const { columns, grid } = rectangular(rows, rows.length, Number.POSITIVE_INFINITY);
  const [head = [], ...body] = grid;
  const leading = columns.length > MAX_COLUMNS ? leadingColumns(head) : columns.length;
  return inPieces(columns.slice(leading), PART_COLUMNS).flatMap((own) => {
    const shown = [...columns.slice(0, leading), ...own];
    return inPieces(body, MAX_ROWS - 1).map((part) =>
      fileTableLayout([head, ...part].map((cells) => shown.map((column) => cells[column]!))),
    );
  });
}
