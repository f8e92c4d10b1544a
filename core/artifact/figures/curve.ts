/** Turns a function into the lines that show it inside a window, in the figure's own units. */
import { range } from "../../base/lists.ts";
import { evalFormula, type Formula } from "./formula.ts";

export type Point = { x: number; y: number };

/** About one for each pixel of a plot's width. */
const SAMPLES = 400;

/** The curve breaks where it has no value, where it leaves the window, and at asymptotes and jumps. */
export function sampleCurve(formula: Formula, x0: number, x1: number, y0: number, y1: number): Point[][] {
  const height = y1 - y0;
  // Samples a little outside the window still carry the curve to its edge.
  const samples = range(SAMPLES).map((index) => {
    const x = x0 + ((x1 - x0) * index) / (SAMPLES - 1);
    const y = evalFormula(formula, x);
    return y >= y0 - height / 2 && y <= y1 + height / 2 ? { x, y } : null;
  });

  const polylines: Point[][] = [];
  let open: Point[] | null = null;
  for (const [index, to] of samples.entries()) {
    const from = samples[index - 1];
    const visible = from && to && Math.abs(to.y - from.y) <= height && visiblePart(from, to, y0, y1);
    if (!visible) {
      open = null;
      continue;
    }
    if (!open || visible.start > 0) {
      open = [pointBetween(from, to, visible.start)];
      polylines.push(open);
    }
    open.push(pointBetween(from, to, visible.end));
    if (visible.end < 1) open = null;
  }
  return polylines;
}

/** The stretch of a segment, from 0 to 1, that lies between the two heights. */
function visiblePart(from: Point, to: Point, y0: number, y1: number) {
  if (from.y === to.y) return from.y >= y0 && from.y <= y1 ? { start: 0, end: 1 } : null;
  const crossings = [y0, y1].map((edge) => (edge - from.y) / (to.y - from.y));
  const start = Math.max(0, Math.min(...crossings));
  const end = Math.min(1, Math.max(...crossings));
  return start <= end ? { start, end } : null;
}

const pointBetween = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
});
