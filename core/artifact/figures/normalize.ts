/**
 * Turns what the AI wrote as a figure into one that can be stored and drawn. A figure that is only too long is
 * shortened; one that cannot be drawn is refused, and whatever it illustrates goes on without it.
 */
import { range } from "../../base/lists.ts";
import { hasControlChars, normalizeWithin, truncateText } from "../../base/plain-text.ts";
import { type DrawingFigure, FIGURE_LIMITS, Figure, type GraphFigure, type TableFigure } from "../figure.ts";
import { renderFigure } from "./render.ts";
import { sanitizeSvg } from "./sanitize-svg.ts";

export function normalizeFigure(raw: unknown): Figure | null {
  const given = Figure.safeParse(capFigure(raw)).data;
  if (!given) return null;
  const moTa = normalizeWithin(given.moTa, FIGURE_LIMITS.description);
  // Cleaning can lengthen a drawing past its limit, so the schema judges again.
  const figure = Figure.safeParse({ ...cleanContent(given), moTa }).data;
  return figure && !hasControlChars(figure) && (figure.kieu === "bang" || renderFigure(figure)) ? figure : null;
}

function cleanContent(figure: Figure) {
  switch (figure.kieu) {
    case "bang":
      return cleanTable(figure);
    case "do_thi":
      return cleanGraph(figure);
    case "svg":
      return { ...figure, svg: sanitizeSvg(figure.svg) ?? "" } satisfies DrawingFigure;
  }
}

function cleanTable(table: TableFigure): TableFigure {
  const columns = range(Math.max(...table.dong.map((cells) => cells.length)));
  const clean = (cell = "") => normalizeWithin(restoreMathEscapes(cell), FIGURE_LIMITS.cell);
  return { ...table, dong: table.dong.map((cells) => columns.map((column) => clean(cells[column]))) };
}

function cleanGraph({ trucX = "", trucY = "", ...graph }: GraphFigure): GraphFigure {
  const [xName, yName] = [trucX, trucY].map((name) => normalizeWithin(name, FIGURE_LIMITS.axisName));
  return {
    ...graph,
    ham: graph.ham.map((curve) => ({ ...curve, nhan: normalizeWithin(curve.nhan, FIGURE_LIMITS.functionLabel) })),
    diem: graph.diem.map((point) => ({ ...point, nhan: normalizeWithin(point.nhan, FIGURE_LIMITS.pointLabel) })),
    ...(xName && { trucX: xName }),
    ...(yName && { trucY: yName }),
  };
}

/** Shortens a value of the expected shape, and leaves any other for the schema to refuse. */
type Cap = (value: unknown) => unknown;

const textCap =
  (max: number): Cap =>
  (value) =>
    typeof value === "string" ? truncateText(value, max) : value;

const listCap =
  (max: number, itemCap: Cap): Cap =>
  (value) =>
    Array.isArray(value) ? value.slice(0, max).map(itemCap) : value;

const recordCap =
  (caps: Record<string, Cap>): Cap =>
  (value) => {
    if (typeof value !== "object" || value === null || Array.isArray(value)) return value;
    const capped: Record<string, unknown> = { ...value };
    for (const [key, cap] of Object.entries(caps)) if (key in capped) capped[key] = cap(capped[key]);
    return capped;
  };

/** Formulas and drawings are never cut: half of one would show something else. */
const capFigure = recordCap({
  moTa: textCap(FIGURE_LIMITS.description),
  dong: listCap(FIGURE_LIMITS.rows, listCap(FIGURE_LIMITS.columns, textCap(FIGURE_LIMITS.cell))),
  ham: listCap(FIGURE_LIMITS.functions, recordCap({ nhan: textCap(FIGURE_LIMITS.functionLabel) })),
  diem: listCap(FIGURE_LIMITS.points, recordCap({ nhan: textCap(FIGURE_LIMITS.pointLabel) })),
  trucX: textCap(FIGURE_LIMITS.axisName),
  trucY: textCap(FIGURE_LIMITS.axisName),
});

/** A model that forgets to double a backslash in JSON sends "\frac" as a form feed and "rac". This undoes it. */
export const restoreMathEscapes = (text: string) =>
  text.replace(/\$\$[^$]*\$\$|\$[^$]*\$/g, (math) =>
    math.replace(/[\t\n\f\b\r]/g, (char) => JSON.stringify(char).slice(1, -1)),
  );
