/**
 * The pieces that a page is laid out from. Runs that share a baseline make a line, and neighbouring runs of a line make
 * a fragment: a phrase set in one piece, such as a line of a paragraph or of a table's cell. All lengths are points
 * from the top left of the page; all tolerances are multiples of the font size in question.
 */
import type { BlockTableCell } from "#core/documents/reading.ts";
import type { BlockType } from "#core/documents/vocabulary.ts";
import type { Box, TextRun } from "../read-page.ts";
import { isListLabel } from "../text/block-type.ts";
import { hasLetter, normalizeSpaces } from "../text/strings.ts";
import { attachScripts } from "./scripts.ts";

export type Extent = Pick<Box, "x0" | "x1">;

interface Placed {
  base: number;
  size: number;
}

export interface TextFragment extends Extent, Placed {
  text: string;
  bold: boolean;
  /** The size of most of its text. `size` is that of its largest sign, by which it stands off from others. */
  typeSize: number;
  /** The ruled table for which this fragment stands. It shares its line with no other. */
  table?: PageBlock;
}

export interface FragmentLine extends Extent, Placed {
  frags: TextFragment[];
}

export interface PageBlock {
  type: BlockType;
  text: string;
  cells: BlockTableCell[] | null;
  box: Box;
  size: number;
  bold: boolean;
}

const SAME_LINE = 0.4;
/** A wider gap between two runs is a space… */
const WORD_GAP = 0.15;
/** …and one wider than this parts two fragments. */
const MERGE_GAP = 1;
/** A tab may set a bullet so far from its text; left apart, a list would be a table of two columns. */
const LIST_LABEL_GAP = 3;
const OVERLAP_ALLOWANCE = 0.5;
const SIZE_CHANGE = 0.1;
const DESCENT = 0.25;
const DEFAULT_BASE_SIZE = 10;

export const least = <T>(items: readonly T[], measure: (item: T) => number) =>
  items.reduce((found, item) => Math.min(found, measure(item)), Number.POSITIVE_INFINITY);

export const greatest = <T>(items: readonly T[], measure: (item: T) => number) =>
  items.reduce((found, item) => Math.max(found, measure(item)), Number.NEGATIVE_INFINITY);

/** The value that half of the text stays below: one larger sign makes no line large. */
export function usual<Piece extends { text: string }>(pieces: readonly Piece[], measure: (piece: Piece) => number) {
  let left = pieces.reduce((sum, { text }) => sum + text.length, 0) / 2;
  const middle = pieces
    .toSorted((a, b) => measure(a) - measure(b))
    .find(({ text }) => {
      left -= text.length;
      return left <= 0;
    });
  return middle ? measure(middle) : 0;
}

export const onSameLine = (a: Placed, b: Placed) => Math.abs(a.base - b.base) <= SAME_LINE * Math.min(a.size, b.size);

export const overlaps = (a: Extent, b: Extent) => a.x0 < b.x1 && b.x0 < a.x1;

export const topOf = ({ base, size }: Placed) => base - size;

/** From the top of the page down, each line from left to right. A line's baseline is that of its highest item. */
function groupByBaseline<T extends Placed>(items: readonly T[], leftOf: (item: T) => number) {
  const lines: { base: number; items: T[] }[] = [];
  for (const item of items.toSorted((a, b) => a.base - b.base || leftOf(a) - leftOf(b))) {
    const line = lines.at(-1);
    if (line && onSameLine(line.items[0]!, item)) line.items.push(item);
    else lines.push({ base: item.base, items: [item] });
  }
  for (const line of lines) line.items.sort((a, b) => leftOf(a) - leftOf(b));
  return lines;
}

const groupRunsIntoLines = (runs: readonly TextRun[]) =>
  groupByBaseline(
    runs.filter(({ text }) => text.trim() !== ""),
    (run) => run.x,
  );

export const lineGroups = (fragments: readonly TextFragment[]) =>
  groupByBaseline(fragments, (fragment) => fragment.x0).map(({ items }) => items);

function extendsFragment(fragment: TextFragment, run: TextRun) {
  const gap = (run.x - fragment.x1) / Math.max(fragment.size, run.size);
  return gap <= MERGE_GAP || (gap <= LIST_LABEL_GAP && isListLabel(fragment.text) && hasLetter(run.text));
}

export function buildFragments(runs: readonly TextRun[]): TextFragment[] {
  const fragments: (TextFragment & { runs: TextRun[] })[] = [];
  for (const { base, items } of groupRunsIntoLines(attachScripts(runs))) {
    let open: (typeof fragments)[number] | undefined;
    for (const run of items) {
      const { text, x, w, size, bold } = run;
      if (open && extendsFragment(open, run)) {
        open.text += x - open.x1 > WORD_GAP * size ? ` ${text}` : text;
        open.x1 = Math.max(open.x1, x + w);
        open.size = Math.max(open.size, size);
        open.bold &&= bold;
        open.runs.push(run);
      } else {
        open = { text, x0: x, x1: x + w, base, size, bold, typeSize: size, runs: [run] };
        fragments.push(open);
      }
    }
  }
  return fragments.map(({ runs, text, ...fragment }) => ({
    ...fragment,
    text: normalizeSpaces(text),
    typeSize: usual(runs, ({ size }) => size),
  }));
}

/** Lines of fragments that stand in reading order: one that goes back to the left begins a new line. */
export function groupIntoLines(fragments: readonly TextFragment[]): FragmentLine[] {
  const lines: FragmentLine[] = [];
  for (const fragment of fragments) {
    const { x0, x1, base, size } = fragment;
    const line = lines.at(-1);
    const besideTable = fragment.table ?? line?.frags[0]?.table;
    if (line && !besideTable && onSameLine(line, fragment) && x0 >= line.x1 - OVERLAP_ALLOWANCE * size) {
      line.frags.push(fragment);
      line.x1 = Math.max(line.x1, x1);
      line.size = Math.max(line.size, size);
    } else {
      lines.push({ frags: [fragment], x0, x1, base, size });
    }
  }
  return lines;
}

export const boxOf = (fragments: readonly TextFragment[]): Box => ({
  x0: least(fragments, ({ x0 }) => x0),
  x1: greatest(fragments, ({ x1 }) => x1),
  y0: least(fragments, topOf),
  y1: greatest(fragments, ({ base, size }) => base + DESCENT * size),
});

export const textOf = (fragments: readonly TextFragment[]) => fragments.map(({ text }) => text).join(" ");

export const allBold = (fragments: readonly TextFragment[]) =>
  fragments.length > 0 && fragments.every(({ bold }) => bold);

/** The size, to half a point, in which most of the text is set. */
export function baseFontSize(fragments: readonly TextFragment[]) {
  const weights = new Map<number, number>();
  for (const { typeSize, text } of fragments) {
    const rounded = Math.round(typeSize * 2) / 2;
    weights.set(rounded, (weights.get(rounded) ?? 0) + text.length);
  }
  // A size that rounds to nothing could be the base of no ratio.
  return [...weights].sort(([sizeA, a], [sizeB, b]) => b - a || sizeA - sizeB)[0]?.[0] || DEFAULT_BASE_SIZE;
}

function measuredLineText(runs: readonly TextRun[]) {
  let text = "";
  let reach = Number.NEGATIVE_INFINITY;
  let previous: TextRun | undefined;
  for (const run of runs) {
    if (!/^\p{M}/u.test(run.text)) {
      const isApart =
        previous &&
        (Math.abs(run.x - reach) > WORD_GAP * run.size ||
          run.font !== previous.font ||
          Math.abs(run.size - previous.size) > SIZE_CHANGE * Math.max(run.size, previous.size));
      if (isApart) text += " ";
      previous = run;
    }
    text += run.text;
    reach = Math.max(reach, run.x + run.w);
  }
  return normalizeSpaces(text);
}

/**
 * The text by which a page is measured, from one text for each run. A change of font or size parts words here, so that
 * the letters of a formula do not spoil the words beside them.
 */
export const layoutPageText = (runs: readonly TextRun[], texts: readonly string[]) =>
  groupRunsIntoLines(runs.map((run, index) => ({ ...run, text: texts[index]! })))
    .map(({ items }) => measuredLineText(items))
    .join("\n");
