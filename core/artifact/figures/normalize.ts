/**
 * Turns what the AI wrote as a figure into one that can be stored and drawn. A figure that is only too long is
 * shortened, and what it leaves out because it would be empty is filled in; one that cannot be drawn is refused, and
 * whatever it illustrates goes on without it.
 */
import { range } from "../../base/lists.ts";
import { hasControlChars, normalizeWithin, truncateText } from "../../base/plain-text.ts";
import { isRecord } from "../../base/values.ts";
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
  const clean = (cell = "") => normalizeWithin(cell, FIGURE_LIMITS.cell);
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

/** Shortens a value of the expected shape, gives an absent one its empty form, and leaves any other to the schema. */
type Cap = (value: unknown) => unknown;

const textCap =
  (max: number): Cap =>
  (value) => {
    const text = typeof value === "number" ? String(value) : (value ?? "");
    return typeof text === "string" ? truncateText(text, max) : text;
  };

const listCap =
  (max: number, itemCap: Cap): Cap =>
  (value) =>
    Array.isArray(value) ? value.slice(0, max).map(itemCap) : (value ?? []);

const recordCap =
  (caps: Record<string, Cap>): Cap =>
  (value) =>
    isRecord(value)
      ? { ...value, ...Object.fromEntries(Object.entries(caps).map(([key, cap]) => [key, cap(value[key])])) }
      : value;

const descriptionCap = textCap(FIGURE_LIMITS.description);

/** Formulas and drawings are never cut: half of one would show something else. */
const CAPS = new Map<unknown, Record<string, Cap>>([
  [
    "bang",
    {
      moTa: descriptionCap,
      dong: listCap(FIGURE_LIMITS.rows, listCap(FIGURE_LIMITS.columns, textCap(FIGURE_LIMITS.cell))),
    },
  ],
  [
    "do_thi",
    {
      moTa: descriptionCap,
      ham: listCap(FIGURE_LIMITS.functions, recordCap({ nhan: textCap(FIGURE_LIMITS.functionLabel) })),
      diem: listCap(FIGURE_LIMITS.points, recordCap({ nhan: textCap(FIGURE_LIMITS.pointLabel) })),
      trucX: textCap(FIGURE_LIMITS.axisName),
      trucY: textCap(FIGURE_LIMITS.axisName),
    },
  ],
  ["svg", { moTa: descriptionCap }],
]);

const capFigure: Cap = (raw) => (isRecord(raw) ? recordCap(CAPS.get(raw.kieu) ?? {})(raw) : raw);
