import { expect, test } from "vitest";
import { fitFormula } from "./fit-formula.ts";

const tex = String.raw;

/** The lines of a displayed formula in 9 ems; one in smaller type stands in ‹›. */
const lines = (formula: string) =>
  fitFormula({ t: "math", tex: formula, display: true }, 9)
    .map((line) => (line.scale ? `‹${line.tex.trim()}›` : line.tex.trim()))
    .join(" | ");

test.each([
  ["a + b = c", "a + b = c"],
  ["a + b + c = d + e + f", "a + b + c | = d + e + f"],
  ["(a + b)(c + d) - (e + f)", "(a + b)(c + d) | {}- (e + f)"],
  ["1234567,25 + 7654321,75", "1234567,25 | {}+ 7654321,75"],
  [tex`\rm a + b + c \not= x^+ + y + z`, tex`\rm a + b + c | \rm \not= x^+ + y + z`],
  [tex`\ce{Zn + H2SO4 -> ZnSO4 + H2}`, tex`\ce{Zn }\ce{+ H2SO4 } | \ce{-> ZnSO4 }\ce{+ H2}`],
  [tex`\ce{N2 + 3H2 ->[xt, p] 2NH3 + H2O}`, tex`\ce{N2 }\ce{+ 3H2 } | \ce{->[xt, p] 2NH3 } | {}\ce{+ H2O}`],
  [
    tex`\text{Số tiền cần là 1 000 000 đồng}`,
    tex`\text{Số }\text{tiền }\text{cần }\text{là } | {}\text{1 000 000 }\text{đồng}`,
  ],
  [tex`\left(a + b + c + d + e\right) = 1`, tex`‹\left(a + b + c + d + e\right)› | = 1`],
  ["(a + b)(c + d)(e + f)(g + h)", "(a + b)(c + d) | {}(e + f)(g + h)"],
  [
    tex`x = \frac{a + b + c + d + e + f}{2}`,
    tex`x = \frac{ \begin{gathered}a + b + c + d  \\ {}+ e + f\end{gathered}}{ 2}`,
  ],
  [tex`\begin{aligned} x &= a + b + c + d + e + f \\[2pt] &= 1 \end{aligned}`, "x  = a + b + c + d | {}+ e + f | = 1"],
  [tex`\ce{H2N-CH(CH2-CH3)-CO-NH2}`, tex`\ce{H2N} | \ce{-CH(CH2-CH3)} | \ce{-CO}\ce{-NH2}`],
  [tex`\mathrm{Zn + H_2SO_4 \to ZnSO_4 + H_2}`, tex`\rm Zn + H_2SO_4 | \rm \to ZnSO_4 + H_2`],
  [tex`a + b + c + d + e + f \over 2`, tex`‹a + b + c + d + e + f \over 2›`],
  [tex`\def\a{1} a + b + c + d + e + \a`, tex`‹\def\a{1} a + b + c + d + e + \a›`],
  [tex`a + b + c + d + e + \frac{`, tex`a + b + c + d + e + \frac{`],
])("%s", (formula, expected) => expect(lines(formula)).toBe(expected));
