/** A small problem with its solution: the stuff of made-up tests, lesson plans and slides. */
import type { Figure } from "#core/artifact/figure.ts";

export interface Problem {
  /** Reads well with options and without. */
  question: string;
  right: string;
  wrong: [string, string, string];
  /** The solution, a step a line. */
  steps: string[];
  figure?: Figure;
}

/** Writes the `k`-th problem of its kind, counted from 1; each has figures of its own, and a solution that is right. */
export type ProblemKind = (k: number) => Problem;

/** A number as Vietnamese formulas write it. */
export const decimal = (value: number) => String(Number(value.toFixed(3))).replace(".", "{,}");

/** The options of a problem whose answer is a number; the wrong ones are the usual slips, as far as they differ. */
export function numeric(right: number, slips: number[], unit = ""): Pick<Problem, "right" | "wrong"> {
  const show = (value: number) => `$${decimal(value)}$${unit && ` ${unit}`}`;
  const [, a, b, c] = new Set([right, ...slips, right + 1, right + 2, right + 3].map(show));
  return { right: show(right), wrong: [a!, b!, c!] };
}

export const table = (moTa: string, ...dong: (string | number)[][]): Figure => ({
  kieu: "bang",
  dong: dong.map((row) => row.map(String)),
  moTa,
});

/** A drawing in black lines, with its labels at their places. */
export function drawing(moTa: string, path: string, labels: [text: string, x: number, y: number][]): Figure {
  const texts = labels.map(
    ([text, x, y]) =>
      `<text x="${x}" y="${y}" font-family="Times New Roman, serif" font-size="15" text-anchor="middle">${text}</text>`,
  );
  const lines = `<path d="${path}" fill="none" stroke="#000000" stroke-width="1.6" stroke-linejoin="round"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 170" width="300" height="170">${lines}${texts.join("")}</svg>`;
  return { kieu: "svg", svg, moTa };
}
