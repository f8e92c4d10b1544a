/**
 * Finds the TeX formulas in plain text, for everything that shows or prints questions, plans and answers. The scanner
 * is forgiving: a dollar sign that is a price (5$, US$5) stays text, and so does a delimiter that is never closed.
 */
import { isBlank } from "../base/plain-text.ts";

export type MathSpan = {
  /** The position just after the closing delimiter. */
  end: number;
  tex: string;
  display: boolean;
};

export type TextMathRun = { kind: "text"; text: string } | { kind: "math"; tex: string; display?: true };

/** Read as math even without delimiters around them. */
const mathEnvironments = [
  "cases",
  "dcases",
  "aligned",
  "align",
  "align*",
  "gathered",
  "gather",
  "gather*",
  "split",
  "array",
  "matrix",
  "pmatrix",
  "bmatrix",
  "vmatrix",
  "Vmatrix",
] as const;

const ALWAYS_DISPLAYED: readonly string[] = ["align", "align*", "gather", "gather*"];

const ESCAPED_DOLLAR = "\\$";

/** Stands for "|" inside the formulas of a pipe table while the table is cut into cells. */
const PROTECTED_BAR = "\ue002";

/** The runs of a text, in order. An escaped dollar becomes a plain one. */
export function splitTextMath(text: string): TextMathRun[] {
  const runs: TextMathRun[] = [];
  const addText = (plain: string) => {
    if (plain) runs.push({ kind: "text", text: restoreTableMath(plain.replaceAll(ESCAPED_DOLLAR, "$")) });
  };
  let done = 0;
  for (const { start, end, tex, display } of mathSpans(text, 0)) {
    addText(text.slice(done, start));
    runs.push({ kind: "math", tex: restoreTableMath(tex), ...(display && { display }) });
    done = end;
  }
  addText(text.slice(done));
  return runs;
}

/** Where the first formula at or after `from` starts, or -1. */
export const nextMathStart = (text: string, from: number) => mathSpans(text, from).next().value?.start ?? -1;

/** Hides the bars inside the formulas of table rows, so that cutting a row into cells keeps its formulas whole. */
export const protectTableMath = (text: string) => text.split("\n").map(protectRow).join("\n");

export const restoreTableMath = (text: string) => text.replaceAll(PROTECTED_BAR, "|");

function protectRow(line: string) {
  if (!/^[ \t]*\|.*\|[ \t]*$/.test(line)) return line;
  let row = line;
  for (const { start, end } of mathSpans(line, 0))
    row = row.slice(0, start) + line.slice(start, end).replaceAll("|", PROTECTED_BAR) + row.slice(end);
  return row;
}

export function* mathSpans(text: string, from: number): Generator<MathSpan & { start: number }, undefined> {
  for (let at = from; at < text.length; ) {
    const span = mathSpanAt(text, at);
    if (span) yield { ...span, start: at };
    at = span?.end ?? at + (text.startsWith(ESCAPED_DOLLAR, at) ? 2 : 1);
  }
}

/** The formula that starts exactly at `at`. */
export function mathSpanAt(text: string, at: number): MathSpan | null {
  const first = text[at];
  const opens = first === "$" || (first === "\\" && /[[(b]/.test(text[at + 1] ?? ""));
  if (!opens || isEscapedAt(text, at)) return null;
  switch (text.slice(at, at + 2)) {
    case "$$":
      return pairedMath(text, at, findDoubleDollar(text, at + 2), true);
    case "\\[":
      return pairedMath(text, at, findEscapedChar(text, at + 2, "]"), true);
    case "\\(":
      return pairedMath(text, at, findEscapedChar(text, at + 2, ")"), false);
    default:
      return first === "$" ? singleDollarMath(text, at) : environmentMath(text, at);
  }
}

/** Between two delimiters of two characters each. */
function pairedMath(text: string, open: number, close: number, display: boolean): MathSpan | null {
  if (close < 0) return null;
  const inside = text.slice(open + 2, close);
  return canBeFormula(inside) ? { end: close + 2, tex: inside.trim(), display } : null;
}

/** A command, an index or an exponent, as in "cm$^2$": no price goes on like this. */
const TEX_START = /^(?:\\[A-Za-z]|[_^][\dA-Za-z{\\+-])/;

/** A dollar right after a word or a number opens only what is plainly TeX, and one right before a digit closes nothing. */
function singleDollarMath(text: string, open: number): MathSpan | null {
  if (/[A-Za-z0-9]/.test(text[open - 1] ?? "") && !TEX_START.test(text.slice(open + 1, open + 3))) return null;
  const close = findDollar(text, open + 1);
  if (close < 0 || /\d/.test(text[close + 1] ?? "")) return null;
  const inside = text.slice(open + 1, close);
  if (!canBeFormula(inside) || readsAsPrice(inside) || readsAsCode(inside, text[close + 1] ?? "")) return null;
  return { end: close + 1, tex: inside.trim(), display: false };
}

/** Environments do not nest here: the first closing of the same name ends one. */
function environmentMath(text: string, open: number): MathSpan | null {
  if (!text.startsWith("\\begin{", open)) return null;
  const name = mathEnvironments.find((candidate) => text.startsWith(`\\begin{${candidate}}`, open));
  if (!name) return null;
  const closing = `\\end{${name}}`;
  const close = text.indexOf(closing, open);
  if (close < 0) return null;
  const end = close + closing.length;
  return { end, tex: text.slice(open, end), display: ALWAYS_DISPLAYED.includes(name) || standsAlone(text, open, end) };
}

function standsAlone(text: string, start: number, end: number) {
  const lineEnd = text.indexOf("\n", end);
  const before = text.slice(text.lastIndexOf("\n", start) + 1, start);
  return isBlank(before) && isBlank(text.slice(end, lineEnd < 0 ? undefined : lineEnd));
}

const canBeFormula = (inside: string) => !isBlank(inside) && !hasBlankLine(inside);

/** What stands between the dollars of "$5 một cái, $ 7 hai cái": a number, words or "b)", and no sign of TeX. */
const readsAsPrice = (inside: string) =>
  /\s$/.test(inside) && /^\d[\d.,]*\s+\p{L}[\p{L})]/u.test(inside) && !/[\\^_{}=]/.test(inside);

/** In "=$A1+$B1" and "$x = $y" each dollar begins a name: a formula would not break off after an operator or a blank. */
const readsAsCode = (inside: string, next: string) =>
  /[A-Za-z\\]/.test(next) && /^[A-Za-z][^\\^{}]*[\s+*/:;,(&<>=-]$/.test(inside);

const hasBlankLine = (text: string) => text.includes("\n\n");

function isEscapedAt(text: string, at: number) {
  let backslashes = 0;
  while (text[at - 1 - backslashes] === "\\") backslashes += 1;
  return backslashes % 2 === 1;
}

/** The first place of `mark`, or -1; any other backslash hides the character after it. */
function findUnescaped(text: string, from: number, mark: string) {
  // By its last character, which is rare: a text may hold thousands of delimiters that are never closed.
  const [last, lead] = [mark.at(-1)!, mark.length - 1];
  for (let end = text.indexOf(last, from + lead); end >= 0; end = text.indexOf(last, end + 1))
    if (text.startsWith(mark, end - lead) && !isEscapedAt(text, end - lead)) return end - lead;
  return -1;
}

const findDollar = (text: string, from: number) => findUnescaped(text, from, "$");
const findDoubleDollar = (text: string, from: number) => findUnescaped(text, from, "$$");
const findEscapedChar = (text: string, from: number, char: string) => findUnescaped(text, from, `\\${char}`);

/** How the prompts have a word or some of its letters underlined: by a formula that holds nothing else. */
export const UNDERLINED_TEX = /\\underline\{\\text\{([^{}\\$]+)\}\}/;
