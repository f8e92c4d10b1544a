/**
 * Puts a page that is set in two columns into reading order. A page has at most one gutter; lines that cross it stay
 * where they are and cut the page into stretches, each of which is read left column first if it looks like columns.
 */
import { parseNumberingMarker } from "../text/markers.ts";
import { allBold, greatest, least, lineGroups, onSameLine, type TextFragment, textOf, topOf } from "./fragments.ts";

type Line = TextFragment[];

/** The gutter is sought between these shares of the page's width. */
const GUTTER_FROM = 0.35;
const GUTTER_TO = 0.65;
const GUTTER_STEPS = 60;
/** Running text has fragments of this share of the page's width; the cells of a table seldom have. */
const WIDE_FRAGMENT = 0.25;
const MIN_WIDE_ON_A_SIDE = 2;
const MIN_WIDE_IN_ALL = 5;
/** A line begins a paragraph when it stands by this multiple of the usual gap below the last. */
const PARAGRAPH_GAP = 1.2;
const START_TOLERANCE = 0.4;
/** When this share of the paragraphs begin level with one across the gutter, they are a table's rows. */
const ALIGNED_SHARE = 0.8;

/** Two sides with so many full lines, and about as many each, are running text even if their paragraphs are level. */
const RUNNING_TEXT = { lines: 20, share: 0.85 };
/** So many rows on end, with cells on both sides of the gutter, are a table as wide as the page. */
const MIN_WIDE_TABLE_ROWS = 3;

const isWide = ({ x0, x1 }: TextFragment, pageWidth: number) => x1 - x0 >= WIDE_FRAGMENT * pageWidth;
const isLeftOf = (x: number, { x0, x1 }: TextFragment) => (x0 + x1) / 2 < x;
const spans = (line: Line, x: number) => line.some(({ x0, x1 }) => x0 < x && x < x1);

function splitAtGutter(lines: Line[], x: number): [left: Line[], right: Line[]] {
  const side = (left: boolean) =>
    lines.map((line) => line.filter((fragment) => isLeftOf(x, fragment) === left)).filter((line) => line.length > 0);
  return [side(true), side(false)];
}

function rowsOfWideTables(lines: Line[], x: number, pageWidth: number) {
  const isRow = (line: Line) =>
    line.length >= 4 &&
    isLeftOf(x, line[1]!) &&
    !isLeftOf(x, line.at(-2)!) &&
    !line.some((cell) => isWide(cell, pageWidth));
  const tables: Line[][] = [[]];
  for (const line of lines) {
    if (isRow(line)) tables.at(-1)!.push(line);
    else if (tables.at(-1)!.length > 0) tables.push([]);
  }
  return new Set(tables.filter((rows) => rows.length >= MIN_WIDE_TABLE_ROWS).flat());
}

/** Stretches of lines that leave the gutter free; each line that spans it is a stretch of its own. */
function splitAtSpanningLines(lines: Line[], x: number, pageWidth: number) {
  const tableRows = rowsOfWideTables(lines, x, pageWidth);
  const stretches: Line[][] = [[]];
  for (const line of lines) {
    if (spans(line, x) || tableRows.has(line)) stretches.push([line], []);
    else stretches.at(-1)!.push(line);
  }
  return stretches;
}

function paragraphStarts(lines: Line[]) {
  const bases = lines.map((line) => line[0]!.base);
  const gaps = bases.slice(1).map((base, index) => base - bases[index]!);
  const typicalGap = gaps.toSorted((a, b) => a - b)[(gaps.length - 1) >> 1] ?? 0;
  return bases.filter((_, index) => index === 0 || gaps[index - 1]! > PARAGRAPH_GAP * typicalGap);
}

const hasBoldHead = ([head, ...body]: Line[]) =>
  allBold(head!) && !parseNumberingMarker(textOf(head!)) && !body.every(allBold);

function sidesAlignLikeTable(lines: Line[], x: number) {
  const first = lines.findIndex((line) => isLeftOf(x, line[0]!) && !isLeftOf(x, line.at(-1)!));
  if (first < 0) return false;
  const [left, right] = splitAtGutter(lines.slice(first), x);
  const corner = left[0]![0]!;
  if (onSameLine(corner, right[0]![0]!) && hasBoldHead(left) && hasBoldHead(right)) return true;
  const leftStarts = paragraphStarts(left);
  const rightStarts = paragraphStarts(right);
  const matches = leftStarts.filter((start) =>
    rightStarts.some((other) => Math.abs(start - other) <= START_TOLERANCE * corner.size),
  ).length;
  return (
    Math.min(matches, rightStarts.length) >= 2 &&
    matches >= ALIGNED_SHARE * Math.max(leftStarts.length, rightStarts.length)
  );
}

/** The two columns of a stretch; null when it has none. */
function columnsOf(lines: Line[], x: number, pageWidth: number) {
  if (lines.length < MIN_WIDE_ON_A_SIDE) return null;
  const sides = splitAtGutter(lines, x);
  const [left, right] = [sides[0].flat(), sides[1].flat()];
  const countWide = (side: Line) => side.filter((fragment) => isWide(fragment, pageWidth)).length;
  const isBelow = (a: Line, b: Line) => least(a, topOf) > greatest(b, ({ base }) => base);
  const fewestWide = Math.min(countWide(left), countWide(right));
  if (fewestWide < MIN_WIDE_ON_A_SIDE || countWide(left) + countWide(right) < MIN_WIDE_IN_ALL) return null;
  if (isBelow(left, right) || isBelow(right, left)) return null;
  const isRunningText =
    fewestWide >= Math.max(RUNNING_TEXT.lines, RUNNING_TEXT.share * greatest(sides, (side) => side.length));
  return isRunningText || !sidesAlignLikeTable(lines, x) ? sides : null;
}

/** The middle of the first run of positions that part the most lines into columns. */
function findGutter(lines: Line[], pageWidth: number) {
  const positionAt = (step: number) => (GUTTER_FROM + ((GUTTER_TO - GUTTER_FROM) * step) / GUTTER_STEPS) * pageWidth;
  const scoreAt = (x: number) =>
    splitAtSpanningLines(lines, x, pageWidth).reduce((score, stretch) => {
      const columns = columnsOf(stretch, x, pageWidth);
      return score + (columns ? least(columns, (column) => column.length) : 0);
    }, 0);
  const scores = Array.from({ length: GUTTER_STEPS + 1 }, (_, step) => scoreAt(positionAt(step)));
  const best = Math.max(...scores);
  if (best === 0) return null;
  const first = scores.indexOf(best);
  let last = first;
  while (scores[last + 1] === best) last += 1;
  return positionAt(Math.round((first + last) / 2));
}

export function orderColumns(fragments: readonly TextFragment[], pageWidth: number): TextFragment[] {
  const lines = lineGroups(fragments);
  const gutter = findGutter(lines, pageWidth);
  if (gutter === null) return lines.flat();
  return splitAtSpanningLines(lines, gutter, pageWidth).flatMap(
    (stretch) => columnsOf(stretch, gutter, pageWidth)?.flat(2) ?? stretch.flat(),
  );
}
