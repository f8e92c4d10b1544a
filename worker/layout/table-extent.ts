/** A PDF knows no tables, only fragments that line up. This finds how far down the page they keep doing so. */
import { BIG_SIZE_RATIO, classifyBlock } from "../text/block-type.ts";
import { parseNumberingMarker } from "../text/markers.ts";
import { startsLowercase } from "../text/strings.ts";
import { allBold, type FragmentLine, least, overlaps, type TextFragment, textOf } from "./fragments.ts";

/** Fragments of one column begin within so many font sizes of each other. */
export const COLUMN_TOLERANCE = 1.5;
const MAX_ROW_GAP = 3;
/** Between two lines of one cell. */
export const MAX_CELL_LINE_GAP = 1.8;
const HEADING_INDENT = 0.5;

export interface TableExtent {
  /** The index of the first line after the table. */
  end: number;
  /** Its lines of two or more fragments, which tell where the columns are. */
  tableLines: FragmentLine[];
  /** Header lines, each with the line that divides its heads. */
  subHeaders: [header: FragmentLine, subHeader: FragmentLine][];
}

/** "Chương 2", a tab, and its title: two fragments that are no row. */
export function isMarkerHeadingLine({ frags, size }: FragmentLine, baseSize: number) {
  const bold = allBold(frags);
  if (frags.length !== 2 || !(bold || size >= BIG_SIZE_RATIO * baseSize)) return false;
  const text = textOf(frags);
  return (
    parseNumberingMarker(text)?.rest === frags[1]!.text &&
    classifyBlock({ text, bold, sizeRatio: size / baseSize, lines: 1 }) === "heading"
  );
}

export const columnAt = (boundaries: readonly number[], x: number) => boundaries.filter((each) => each <= x).length;

/** For each fragment of a line, the index of the fragment of the reference line under which it stands. */
export function columnsUnder({ frags: heads }: FragmentLine, { frags }: FragmentLine) {
  const boundaries = heads.slice(1).map((head, index) => (heads[index]!.x1 + head.x0) / 2);
  return frags.map(({ x0 }) => columnAt(boundaries, x0));
}

const followsWithin = (previous: FragmentLine, line: FragmentLine, sizes: number) =>
  line.base >= previous.base && line.base - previous.base <= sizes * line.size;

export function findTableExtent(lines: readonly FragmentLine[], start: number, baseSize: number): TableExtent {
  const first = lines[start]!;
  const tableLines = [first];
  const subHeaders: TableExtent["subHeaders"] = [];
  let rightEdge = first.x1;

  function isAligned(fragment: TextFragment) {
    const staysInside = fragment.x1 <= rightEdge + COLUMN_TOLERANCE * fragment.size;
    const linesUpWith = (other: TextFragment) =>
      Math.abs(other.x0 - fragment.x0) <= COLUMN_TOLERANCE * Math.max(other.size, fragment.size) ||
      (staysInside && overlaps(other, fragment));
    return tableLines.some(({ frags }) => frags.some(linesUpWith));
  }

  function isRowLine(index: number) {
    const line = lines[index];
    return !!line && followsWithin(lines[index - 1]!, line, MAX_ROW_GAP) && line.frags.filter(isAligned).length >= 2;
  }

  function isSubHeaderLine(index: number) {
    const line = lines[index]!;
    const header = tableLines.at(-1)!;
    return (
      followsWithin(lines[index - 1]!, line, MAX_ROW_GAP) &&
      lines.slice(start, index + 1).every(({ frags }) => allBold(frags)) &&
      line.x0 >= header.x0 - COLUMN_TOLERANCE * line.size &&
      new Set(columnsUnder(header, line)).size < line.frags.length
    );
  }

  /** A line of one fragment: the rest of a wrapped cell, or a line between two rows. */
  function isCellLine(index: number) {
    const line = lines[index]!;
    const fragment = line.frags[0]!;
    if (!followsWithin(lines[index - 1]!, line, MAX_CELL_LINE_GAP) || !isAligned(fragment)) return false;
    const secondColumn = least(tableLines, ({ frags }) => frags[1]!.x0);
    return (
      fragment.x0 >= secondColumn - COLUMN_TOLERANCE * fragment.size ||
      (startsLowercase(fragment.text) && fragment.x1 <= secondColumn) ||
      isRowLine(index + 1)
    );
  }

  let end = start + 1;
  for (; end < lines.length; end += 1) {
    const line = lines[end]!;
    if (line.frags[0]!.table) break;
    if (line.x0 <= first.x0 + HEADING_INDENT * line.size && isMarkerHeadingLine(line, baseSize)) break;
    if (line.frags.length === 1) {
      if (isCellLine(end)) continue;
      break;
    }
    if (!isRowLine(end)) {
      if (!isSubHeaderLine(end)) break;
      subHeaders.push([tableLines.at(-1)!, line]);
    }
    tableLines.push(line);
    rightEdge = Math.max(rightEdge, line.x1);
  }
  return { end, tableLines, subHeaders };
}
