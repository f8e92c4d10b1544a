/** The small constructors of which every printable document is built, and the way from a model's text to its nodes. */
import { splitTextMath } from "#core/artifact/math-spans.ts";
import type { PrintBlock, PrintCell, PrintClass, PrintInline, PrintRow } from "#core/artifact/print-document.ts";
import { dashToComma } from "#core/base/plain-text.ts";

export type PrintTable = Extract<PrintBlock, { t: "table" }>;
export type PrintFigure = Extract<PrintBlock, { t: "figure" }>;

/** What the constructors take as content: a node, or a plain text that becomes one. */
type Content = PrintInline | string;

/** No printed text holds an em dash. */
export const textRun = (s: string): PrintInline => ({ t: "text", s: dashToComma(s) });

const inlines = (content: Content[]) => content.map((item) => (typeof item === "string" ? textRun(item) : item));

export const strong = (...content: Content[]): PrintInline => ({ t: "strong", c: inlines(content) });
export const em = (...content: Content[]): PrintInline => ({ t: "em", c: inlines(content) });
export const br: PrintInline = { t: "br" };
export const dots = (n: number): PrintInline => ({ t: "dots", n });

/** Room for a signature between a title and a name. */
export const SIGNATURE_SPACE = [br, br, br, br];

export const joinLines = (lines: PrintInline[][]) => lines.flatMap((line, at) => (at > 0 ? [br, ...line] : line));

/** "pH" and "HCl" would mean something else in capitals. */
const upperWord = (word: string) => (/[a-z]\d*[A-Z]|[A-Z]{2}[a-z]/.test(word) ? word : word.toLocaleUpperCase("vi"));
export const inCapitals = (text: string) => text.replace(/[\p{L}\p{M}\d]+/gu, upperWord);

/** The text in capitals; formulas stay as they are. */
export const upperCased = (content: PrintInline[]): PrintInline[] =>
  content.map((node) => {
    if (node.t === "text") return textRun(inCapitals(node.s));
    return node.t === "strong" || node.t === "em" ? { t: node.t, c: upperCased(node.c) } : node;
  });

export const paragraph = (cls: PrintClass[], ...content: Content[]): PrintBlock => ({
  t: "p",
  cls,
  c: inlines(content),
});

export const cell = (content: Content[], cls: PrintClass[] = [], span = 1): PrintCell => ({
  cls,
  span,
  c: inlines(content),
});
export const numberCell = (n: number) => cell([String(n)], ["center"]);
export const row = (cells: PrintCell[], cls: PrintClass[] = []): PrintRow => ({ cls, cells });

/** `widths` sum to 100, the spans of each row to their count, and the first `head` rows are the header rows. */
export const table = (cls: PrintClass[], widths: number[], head: number, rows: PrintRow[]): PrintTable => ({
  t: "table",
  cls,
  widths,
  head,
  rows,
});

/** `n` widths that sum to `whole`; the last takes what the division leaves. */
export function splitPercent(n: number, whole = 100) {
  const each = Math.floor(whole / n);
  return Array.from({ length: n }, (_, column) => (column < n - 1 ? each : whole - each * (n - 1)));
}

/** The nodes of a text that may hold TeX and line feeds. */
export const textToInlines = (text: string): PrintInline[] =>
  splitTextMath(dashToComma(text)).flatMap((run): PrintInline[] => {
    if (run.kind === "math") return [{ t: "math", tex: run.tex, ...(run.display && { display: true }) }];
    return joinLines(run.text.split("\n").map((line) => (line ? [textRun(line)] : [])));
  });

/** The plain text of nodes: a formula gives its TeX, and what has no text one blank. */
export const inlineText = (content: PrintInline[]): string =>
  content
    .map((node) => {
      if (node.t === "text") return node.s;
      if (node.t === "math") return node.tex;
      return node.t === "strong" || node.t === "em" ? inlineText(node.c) : " ";
    })
    .join("");
