/*
 * Runs the scanner over short texts, mostly through one helper that flattens the runs into a
 * marked string, so a single comparison checks where each formula starts and ends, its trimmed TeX
 * and its display flag.
 */
import { expect, test } from "vitest";
import { nextMathStart, protectTableMath, splitTextMath } from "./math-spans.ts";

/** Inline math in ‹›, display math in «». */
const marked = (text: string) =>
  splitTextMath(text)
    .map((run) => (run.kind === "text" ? run.text : run.display ? `«${run.tex}»` : `‹${run.tex}›`))
    .join("");

// A refused opening must leave the text in one run: in "$x$2" the digit after the second dollar
// stops it from closing.
test.each([
  "Giá 5$ và 7$",
  "US$5 hay US$6",
  "_5$_ và _7$_",
  "$5 cái $",
  "$x$2",
  "=$A1+$B1",
  "=SUM($A1:$A5)*$C$2",
  "$tong = $a + $b;",
  "$$  $$",
  "$$a+b",
  "\\(a\n\nb\\)",
  "\\begin{tabular}a\\end{tabular}",
  "\\begin{cases}a",
])("%j is plain text", (text) => expect(splitTextMath(text)).toEqual([{ kind: "text", text }]));

test.each([
  ["Cho $ x^2 $ và \\(y\\).", "Cho ‹x^2› và ‹y›."],
  ["clean$\\underline{\\text{ed}}$, 5 cm$^2$, CO$_2$", "clean‹\\underline{\\text{ed}}›, 5 cm‹^2›, CO‹_2›"],
  ["$AB = $ 5, $x$cm, $\\angle $ABC", "‹AB =› 5, ‹x›cm, ‹\\angle›ABC"],
  ["Ô $B1 chứa $\\pi$ và $C1 chứa $x$", "Ô $B1 chứa ‹\\pi› và $C1 chứa ‹x›"],
  ["$5 cái x^2 $", "‹5 cái x^2›"],
  ["a) Vé giá $8.\nb) Tìm $x$.", "a) Vé giá $8.\nb) Tìm ‹x›."],
  ["$$a+b$$ \\[a\\\\]b\\]", "«a+b» «a\\\\]b»"],
  ["giá \\$3 và $a\\$b$", "giá $3 và ‹a\\$b›"],
  ["Hệ\n \\begin{cases}a\\end{cases} \nnày", "Hệ\n «\\begin{cases}a\\end{cases}» \nnày"],
  ["Hệ \\begin{cases}a\\end{cases}", "Hệ ‹\\begin{cases}a\\end{cases}›"],
  ["Hệ \\begin{align*}a\\end{align*}", "Hệ «\\begin{align*}a\\end{align*}»"],
])("%j holds math", (text, expected) => expect(marked(text)).toBe(expected));

// Only the first line has outer bars, so only its formula is protected; splitting then yields four
// cells, and the helper brings the hidden bars back.
test("a formula keeps its bars when a table row is cut into cells", () => {
  const [row, prose] = protectTableMath("| $|x|$ | \\$ |\n$|y|$").split("\n");
  expect(row!.split("|").map(marked)).toEqual(["", " ‹|x|› ", " $ ", ""]);
  expect(prose).toBe("$|y|$");
});

test("the next formula is found past escaped dollars", () => {
  // From 9 the scan meets the closing dollar, which follows a letter and has no TeX after it, so
  // nothing opens.
  expect([0, 9].map((from) => nextMathStart("\\$1 và $x$", from))).toEqual([7, -1]);
});
