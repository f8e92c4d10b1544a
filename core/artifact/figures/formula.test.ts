import { expect, test } from "vitest";
import { sampleCurve } from "./curve.ts";
import { evalFormula, parseFormula } from "./formula.ts";

test.each([
  ["2x^2 - 3x + 1", 3],
  ["-x²", -4],
  ["2^3^2", 512],
  ["2^-x", 0.25],
  ["--x", 2],
  ["8/x/2 - 1 - .5", 0.5],
  ["3|x-5|+||x|-7|", 14],
  ["xe^x", 2 * Math.E ** 2],
  ["sin 2x", Math.sin(4)],
  ["sin x cos x", Math.sin(2) * Math.cos(2)],
  ["sin 2pi x", 0],
  ["LN X + 1", Math.log(2) + 1],
  ["log 100 sqrt(x+7)", 6],
  ["1/(x-2)", Number.NaN],
  ["ln(x-2)", Number.NaN],
])("%s at 2 is %d", (text, value) =>
  expect(evalFormula(parseFormula(text)!, 2).toFixed(9).replace("-0.0", "0.0")).toBe(value.toFixed(9)),
);

test.each(["", " ", "1e3", "x2", "x²3", "2 3", "1,5", "sin^2 x", "sin -x", "sin", "expi", "3×x", "(x+1", "x+1)", "|x"])(
  "%j is no formula",
  (text) => expect(parseFormula(text)).toBeNull(),
);

test("a curve breaks at an asymptote and ends on the window's edge", () => {
  const sample = (text: string, y0: number, y1: number) => sampleCurve(parseFormula(text)!, -3, 3, y0, y1);
  expect(sample("1/x", -5, 5).map((line) => new Set(line.map(({ x }) => Math.sign(x))).size)).toEqual([1, 1]);
  const ends = sample("x^2", -1, 4).flatMap((line) => [line[0]!, line.at(-1)!]);
  expect(ends.map(({ x, y }) => `${x.toFixed(2)} ${y.toFixed(6)}`)).toEqual(["-2.00 4.000000", "2.00 4.000000"]);
  expect([sample("5", 0, 4), sample("4", 0, 4)].map((lines) => lines.flat().length)).toEqual([0, 400]);
});
