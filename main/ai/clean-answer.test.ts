/*
 * Runs cleanAnswer on texts as JSON delivered them, with escapes already turned into control
 * characters, and compares them with the text that should be kept.
 */
import { expect, test } from "vitest";
import { cleanAnswer } from "./clean-answer.ts";

// The clean text goes in beside the damaged one, so a second pass must change nothing.
test.each([
  ["a command in prose, and a page break", "\frac{1}{2}\fChương 2", "\\frac{1}{2}\nChương 2"],
  ["an arrow right after a letter", "A$\to$B\tvà", "A$\\to$B\tvà"],
  ["a list of prices", "Vé A giá $8.\ne) Vé B giá $9.\nu)", "Vé A giá $8.\ne) Vé B giá $9.\nu)"],
  ["a list of cells", "=A2*$B2.\ne) =$A3*$B3", "=A2*$B2.\ne) =$A3*$B3"],
  ["a word that begins like a command", "$x$\nếu $y\nếu z$", "$x$\nếu $y\nếu z$"],
  ["a formula over several lines", "$$\nu_1 \ne 2 \\\\\nu_2$$", "$$\nu_1 \\ne 2 \\\\\nu_2$$"],
  ["a system in one row", "$\begin{cases} x \\ y \\end{cases}$", "$\\begin{cases} x \\\\ y \\end{cases}$"],
  ["tight rows", "$\begin{cases} x\\-y\\z \\end{cases}$", "$\\begin{cases} x\\\\-y\\\\z \\end{cases}$"],
  ["a rare command", "$\bcancel{x}$", "$\\bcancel{x}$"],
  ["a unit in one row", "$\begin{split} 5\\ \\text{m} \\end{split}$", "$\\begin{split} 5\\ \\text{m} \\end{split}$"],
  ["other controls", "a\x01b\r\nc\rd", "a b\nc\nd"],
])("an answer with %s", (_, text, clean) => expect(cleanAnswer([text, clean])).toEqual([clean, clean]));

test("code gets back its word boundaries, and keeps its lines", () => {
  // Under the key "js" a "\b" or "\f" is written out again, while "\n" and "\t" stay, so "\to" is
  // not taken for an arrow.
  expect(cleanAnswer({ js: "/\bnu\b/\n\to" })).toEqual({ js: "/\\bnu\\b/\n\to" });
});
