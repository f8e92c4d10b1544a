/** Reads one line of a file that the assistant wrote: bold, italics, code, links and formulas. */
import { splitTextMath } from "#core/artifact/math-spans.ts";
import type { PrintInline } from "#core/artifact/print-document.ts";
import { dashToComma, truncateText } from "#core/base/plain-text.ts";
import { joinLines, textRun } from "../nodes.ts";

export const MAX_INLINES = 2000;
/** A longer text is cut into several nodes. Half of what a node holds, as a sign may count as two. */
const TEXT_PIECES = /.{1,5000}/gsu;
const MAX_TEX = 4000;

/** A formula waits as its number between two private characters, so that its "*" and "_" are not read as marks. */
const placeholder = (index: number) => `\ue000${index}\ue001`;
const PLACEHOLDER = /\ue000(\d+)\ue001/;
const PLACEHOLDER_SIGNS = /[\ue000\ue001]/g;

/** The only way to break a line inside a cell of a Markdown table; models write it elsewhere too. */
const BREAK_TAG = /<br\s*\/?>/gi;

const without = (sign: string) => String.raw`[^\s${sign}](?:[^${sign}]*[^\s${sign}])?`;

const MARK = new RegExp(
  [
    String.raw`\*\*(?<starredStrong>${without("*")})\*\*`,
    `__(?<underlinedStrong>${without("_")})__`,
    String.raw`\*(?<starredEm>${without("*")})\*`,
    String.raw`(?<![\p{L}\p{N}])_(?<underlinedEm>${without("_")})_(?![\p{L}\p{N}])`,
    "`(?<code>[^`]+)`",
    String.raw`\[(?<label>[^\[\]]+)\]\((?<target>[^\s)]+)\)`,
  ].join("|"),
  "gu",
);

/** Split at the placeholders, a text has their numbers at its odd places. */
const plainNodes = (text: string, maths: PrintInline[]) =>
  text.split(PLACEHOLDER).flatMap((piece, at) => {
    if (at % 2 === 1) return maths[Number(piece)] ?? [];
    return (piece.match(TEXT_PIECES) ?? []).map(textRun);
  });

const proseNodes = (text: string, maths: PrintInline[]) =>
  joinLines(text.split(BREAK_TAG).map((line) => plainNodes(line, maths)));

function markedNodes(mark: Partial<Record<string, string>>, maths: PrintInline[]): PrintInline[] {
  const { code, label, target } = mark;
  const bold = mark.starredStrong ?? mark.underlinedStrong;
  const italic = mark.starredEm ?? mark.underlinedEm;
  if (bold) return [{ t: "strong", c: readInlineMarkdown(bold, maths) }];
  if (italic) return [{ t: "em", c: readInlineMarkdown(italic, maths) }];
  // Paper cannot be clicked: a link shows where it leads.
  return plainNodes(code ?? (label === target ? label! : `${label} (${target})`), maths);
}

function readInlineMarkdown(text: string, maths: PrintInline[]) {
  const nodes: PrintInline[] = [];
  let read = 0;
  for (const { 0: whole, groups, index } of text.matchAll(MARK)) {
    nodes.push(...proseNodes(text.slice(read, index), maths), ...markedNodes(groups!, maths));
    read = index + whole.length;
  }
  return [...nodes, ...proseNodes(text.slice(read), maths)];
}

export function inlineWithMath(text: string) {
  const maths: PrintInline[] = [];
  const pieces = splitTextMath(dashToComma(text)).map((run) => {
    if (run.kind === "text") return run.text.replace(PLACEHOLDER_SIGNS, "");
    maths.push({ t: "math", tex: truncateText(run.tex, MAX_TEX), ...(run.display && { display: true }) });
    return placeholder(maths.length - 1);
  });
  return readInlineMarkdown(pieces.join(""), maths).slice(0, MAX_INLINES);
}
