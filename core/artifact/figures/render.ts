/** A figure as a picture, for screens and documents, and as a line of words, for the AI. */
import { clamp } from "../../base/numbers.ts";
import type { AxisRange, DrawingFigure, Figure, GraphFigure } from "../figure.ts";
import { type PlotOptions, plotToSvg, type RenderedFigure, withDecimalComma } from "./plot.ts";
import { sanitizeSvg } from "./sanitize-svg.ts";

/** In pixels. */
const DRAWING_WIDTHS = [40, 480] as const;
const DRAWING_HEIGHTS = [20, 900] as const;

/** A stored drawing is cleaned again, since nobody knows who wrote the store. Tables are for each view to lay out. */
export function renderFigure(figure: GraphFigure | DrawingFigure, options?: PlotOptions): RenderedFigure | null {
  if (figure.kieu === "do_thi") return plotToSvg(figure, options);
  const svg = sanitizeSvg(figure.svg);
  const viewBox = svg?.match(/ viewBox="([-\d.][-\d.,\s]*)"/)?.[1];
  const [, , width = 0, height = 0] = viewBox?.split(/[\s,]+/).map(Number) ?? [];
  if (!svg || ![width, height].every((length) => length > 0 && Number.isFinite(length))) return null;
  const w = clamp(Math.round(width), ...DRAWING_WIDTHS);
  return { svg, w, h: clamp(Math.round((w * height) / width), ...DRAWING_HEIGHTS) };
}

export function describeFigure(figure: Figure) {
  switch (figure.kieu) {
    case "bang":
      return `bảng ${figure.dong.map((cells) => cells.join(" | ")).join("; ")}`;
    case "do_thi":
      return describeGraph(figure);
    case "svg":
      return figure.moTa || "hình vẽ";
  }
}

function describeGraph({ ham, x, y, diem }: GraphFigure) {
  const pair = (numbers: AxisRange) => numbers.map(withDecimalComma).join("; ");
  const graph = `đồ thị ${ham.map(({ f }) => `y = ${f}`).join("; ")} trên [${pair(x)}] × [${pair(y)}]`;
  const points = diem.map((point) => `${point.nhan}(${pair([point.x, point.y])})`);
  return points.length > 0 ? `${graph}, điểm ${points.join(", ")}` : graph;
}
