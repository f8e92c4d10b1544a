import { expect, test } from "vitest";
import { fitBlock, PAPER_PAGE } from "./fit.ts";
import { fitFormula } from "./fit-formula.ts";
import { cell, row, table, textToInlines } from "./nodes.ts";

const tex = String.raw;

/** The lines of a displayed formula in 9 ems; one in smaller type stands in ‹›. */
const lines = (formula: string) =>
  fitFormula({ t: "math", tex: formula, display: true }, 9)
    .map((line) => (line.scale ? `‹${line.tex.trim()}›` : line.tex.trim()))
    .join(" | ");

test.each([
  ["a + b = c", "a + b = c"],
  ["a + b + c + d = -e + f", "a + b + c + d | {}= -e + f"],
  ["(a + b)(c + d) - (e + f)", "(a + b)(c + d) | {}- (e + f)"],
  ["1234567,25 + 7654321,75", "1234567,25 | {}+ 7654321,75"],
  [tex`\ce{2H2 + O2 ->[A + B] H2O + H2}`, tex`\ce{2H2} | {}+ \ce{O2 ->[A + B] H2O} | {}+ \ce{H2}`],
  [tex`\left(a + b + c + d + e\right) = 1`, tex`‹\left(a + b + c + d + e\right)› | {}= 1`],
  [tex`a + b + c + d + e + f \over 2`, tex`‹a + b + c + d + e + f \over 2›`],
  [tex`\def\a{1} a + b + c + d + e + \a`, tex`‹\def\a{1} a + b + c + d + e + \a›`],
  [tex`a + b + c + d + e + \frac{`, tex`a + b + c + d + e + \frac{`],
])("%s", (formula, expected) => expect(lines(formula)).toBe(expected));

const long = tex`$\sqrt{${"a + ".repeat(20)} b}$`;
test.each([
  ["words", "x", [71, 29]],
  ["another one", long, [51, 49]],
])("beside %s a long formula is set smaller, and not its table", (_, beside, widths) => {
  const cells = [long, beside].map((text) => cell(textToInlines(text)));
  const given = table(["steps"], [65, 35], 0, [row(cells)]);
  expect(fitBlock(given, PAPER_PAGE)).toEqual({ ...given, widths, rows: expect.anything() });
});
