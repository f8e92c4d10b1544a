/**
 * Tables whose borders are drawn. Their cells stand so close, and are centred to such different heights, that lining up
 * fragments would weave the sentences of neighbouring cells together; the borders say exactly where each cell is.
 */
import type { Box, TextRun } from "../read-page.ts";
import { hasLetter } from "../text/strings.ts";
import {
  baseFontSize,
  buildFragments,
  greatest,
  least,
  lineGroups,
  onSameLine,
  type PageBlock,
  type TextFragment,
  textOf,
} from "./fragments.ts";
import { columnAt } from "./table-extent.ts";
import { countHeaderRows } from "./tables.ts";

/** A level line lies `at` a height and runs `from` the left `to` the right; an upright one the other way round. */
interface Border {
  at: number;
  from: number;
  to: number;
}

interface Grid {
  levels: Border[];
  uprights: Border[];
}

/** In points: lines this near touch, or are the two strokes of one border. */
const TOUCH = 3.5;
/** More lines than this are a drawing. */
const MAX_BORDERS = 600;
/** The grid of a chart has text in fewer of its cells, and its labels run over its lines. */
const MIN_FILLED_SHARE = 0.25;
const MAX_CROSSING_SHARE = 0.1;
const MIN_STACK = 3;

/** Programs draw a border in pieces, one for each cell. */
function joinPieces(pieces: Border[]) {
  const lines: Border[][] = [];
  for (const piece of pieces.toSorted((a, b) => a.at - b.at)) {
    if (piece.at - (lines.at(-1)?.[0]?.at ?? Number.NEGATIVE_INFINITY) > TOUCH) lines.push([]);
    lines.at(-1)!.push(piece);
  }
  return lines.flatMap((line) => {
    const borders: Border[] = [];
    for (const { from, to } of line.toSorted((a, b) => a.from - b.from)) {
      const last = borders.at(-1);
      if (last && from <= last.to + TOUCH) last.to = Math.max(last.to, to);
      else borders.push({ at: line[0]!.at, from, to });
    }
    return borders;
  });
}

const reaches = ({ from, to }: Border, place: number, slack = 0) => from - slack <= place && place <= to + slack;
const meet = (a: Border, b: Border) => reaches(a, b.at, TOUCH) && reaches(b, a.at, TOUCH);

/** The sets of borders that hang together. */
function findGrids(rules: readonly Box[]) {
  const isLevel = ({ x0, x1, y0, y1 }: Box) => x1 - x0 > y1 - y0;
  const levels = joinPieces(rules.filter(isLevel).map(({ x0, x1, y0 }) => ({ at: y0, from: x0, to: x1 })));
  const uprights = joinPieces(
    rules.filter((rule) => !isLevel(rule)).map(({ x0, y0, y1 }) => ({ at: x0, from: y0, to: y1 })),
  );
  if (levels.length + uprights.length > MAX_BORDERS) return [];
  let grids: Grid[] = uprights.map((upright) => ({ levels: [], uprights: [upright] }));
  for (const level of levels) {
    const met = grids.filter((grid) => grid.uprights.some((upright) => meet(upright, level)));
    const joined = {
      levels: [level, ...met.flatMap((grid) => grid.levels)],
      uprights: met.flatMap((grid) => grid.uprights),
    };
    if (met.length > 0) grids = [...grids.filter((grid) => !met.includes(grid)), joined];
  }
  return grids.filter((grid) => grid.levels.length >= 2 && grid.uprights.length >= 3);
}

/** Where the borders of one direction lie. The ends of those across them close a table that is open at a side. */
function edgesOf(borders: Border[], across: Border[]) {
  const places = [least(across, ({ from }) => from), ...borders.map(({ at }) => at), greatest(across, ({ to }) => to)];
  return places.sort((a, b) => a - b).filter((place, index) => index === 0 || place - places[index - 1]! > TOUCH);
}

/** Null for a grid that is no table. A merged cell has its text in its first row. */
function readGrid({ levels, uprights }: Grid, runs: readonly TextRun[]) {
  const [xs, ys] = [edgesOf(uprights, levels), edgesOf(levels, uprights)];
  const isDrawn = (borders: Border[], at: number, edges: number[], index: number) =>
    borders.some((each) => Math.abs(each.at - at) <= TOUCH && reaches(each, (edges[index]! + edges[index + 1]!) / 2));
  const columnsOf = (row: number) =>
    [...xs.keys()].filter((col) => col === 0 || col === xs.length - 1 || isDrawn(uprights, xs[col]!, ys, row));
  const rows = ys.slice(1).map((_, row) => {
    const columns = columnsOf(row);
    return columns.slice(1).map((end, index) => ({ col: columns[index]!, end, runs: [] as TextRun[] }));
  });

  function cellAt(row: number, column: number): (typeof rows)[number][number] | undefined {
    const cell = rows[row]?.find(({ col, end }) => col <= column && column < end);
    return cell && row > 0 && !isDrawn(levels, ys[row]!, xs, column) ? cellAt(row - 1, column) : cell;
  }
  for (const run of runs) cellAt(columnAt(ys, run.base - 1) - 1, columnAt(xs, run.x + 1) - 1)?.runs.push(run);

  const cells = rows.flat();
  const filled = cells.filter((cell) => cell.runs.length > 0);
  const taken = filled.flatMap((cell) => cell.runs);
  const crossing = filled.flatMap((cell) => cell.runs.filter(({ x, w, size }) => x + w > xs[cell.end]! + size));
  if (filled.length < Math.max(2, MIN_FILLED_SHARE * cells.length)) return null;
  if (crossing.length > MAX_CROSSING_SHARE * taken.length) return null;
  return {
    taken,
    box: { x0: xs[0]!, x1: xs.at(-1)!, y0: ys[0]!, y1: ys.at(-1)! },
    rows: rows
      .filter((row) => row.some((cell) => cell.runs.length > 0))
      .map((row) => row.map(({ col, end, runs }) => ({ col, colSpan: end - col, frags: buildFragments(runs) }))),
  };
}

/** Some tables draw no line between their rows, or one after every fifth: a cell then holds a stack of numbers. */
function holdsSeveralRows(row: { frags: TextFragment[] }[]) {
  const lineCounts = row.map(({ frags }) => lineGroups(frags).length);
  return row.some(({ frags }, index) => {
    const count = lineCounts[index]!;
    return count >= MIN_STACK && !hasLetter(textOf(frags)) && lineCounts.filter((each) => each === count).length >= 2;
  });
}

const opensEntry = (line: TextFragment[]) => /^[\p{Lu}\d]/u.test(textOf(line));

/**
 * Whether the borders leave the rows untold: most of the table stands in one row, whose first cell is a list of codes
 * such as "CO1", "CO2", or of entries that each have one of another cell beside them.
 */
function hasUnruledBody(rows: { frags: TextFragment[] }[][]) {
  const linesOfRows = rows.map((row) => row.map(({ frags }) => lineGroups(frags)).filter((lines) => lines.length > 0));
  const total = linesOfRows.flat(2).length;
  const [first = [], ...others] = linesOfRows.find((row) => row.flat().length > total / 2) ?? [];
  const entries = first.filter(opensEntry);
  if (entries.length < MIN_STACK || !others.some((lines) => lines.length >= entries.length)) return false;
  const forms = new Set(first.map((line) => textOf(line).replace(/\d+/g, "#")));
  const beside = others.flat().filter(opensEntry);
  return forms.size === 1 || entries.every(([entry]) => beside.some(([other]) => onSameLine(entry!, other!)));
}

/** The table as one fragment, which keeps its place in the page's reading order. */
function tableFragment({ box, rows }: NonNullable<ReturnType<typeof readGrid>>): TextFragment {
  const fragments = rows.map((row) => row.flatMap(({ frags }) => frags));
  const headerRows = countHeaderRows(fragments);
  const cells = rows.flatMap((each, row) =>
    each.map(({ col, colSpan, frags }) => ({
      row,
      col,
      rowSpan: 1,
      colSpan,
      text: textOf(frags),
      header: row < headerRows,
    })),
  );
  const [size, bold] = [baseFontSize(fragments.flat()), headerRows > 0];
  const table: PageBlock = { type: "table", text: "", cells, box, size, bold };
  return {
    text: textOf(fragments.flat()),
    x0: box.x0,
    x1: box.x1,
    base: box.y0 + size,
    size,
    typeSize: size,
    bold,
    table,
  };
}

/** Parts a page into its ruled tables and the runs around them. */
export function takeRuledTables(pageRuns: readonly TextRun[], rules: readonly Box[]) {
  const tables: TextFragment[] = [];
  const runs = new Set(pageRuns.filter(({ text }) => text.trim() !== ""));
  for (const grid of findGrids(rules)) {
    const read = readGrid(grid, [...runs]);
    if (!read || read.rows.some(holdsSeveralRows) || hasUnruledBody(read.rows)) continue;
    tables.push(tableFragment(read));
    for (const run of read.taken) runs.delete(run);
  }
  return { tables, runs: [...runs] };
}
