/**
 * Reads the text of a file that the assistant wrote: a little Markdown, and lines such as "@Nơi nhận: …" that name the
 * parts of an administrative document. Nothing is refused; what matches no rule is a paragraph.
 */
import { mathSpans, protectTableMath, restoreTableMath } from "#core/artifact/math-spans.ts";
import { range } from "#core/base/lists.ts";
import { foldAccents, isBlank } from "#core/base/plain-text.ts";
import { copyDown, isFormula } from "./formula.ts";

/** Each directive with its names, without accents and blanks. */
const fileDirectives = {
  org: ["coquan", "donvi", "truong", "tencoquan"],
  number: ["so", "sokyhieu"],
  date: ["ngay", "diadanh", "ngaythang", "diadanhngaythang"],
  nation: ["quochieu", "tieungu"],
  subject: ["trichyeu", "veviec", "vv"],
  sign: ["ky", "kyten", "chuky", "nguoiky"],
  recipients: ["noinhan"],
  cut: ["cat", "catphieu", "duongcat"],
  break: ["trangmoi", "sangtrang", "ngattrang"],
};
export type DirectiveName = keyof typeof fileDirectives;

export type FileBlock =
  | { kind: "heading"; level: number; text: string }
  | { kind: "para" | "quote" | "code"; lines: string[] }
  | { kind: "table"; rows: string[][] }
  | { kind: "item"; depth: number; mark: string; text: string }
  | { kind: "directive"; name: DirectiveName; text: string }
  | { kind: "rule" };

const FENCE = /^\s*(?:```|~~~)/;
const MATH_FENCE = /^\s*(?:```|~~~)\s*(?:math|latex|tex|katex)\s*$/i;
const FORMULA_OPENING = /\$\$|\\\[|\\begin\{/;
const FORMULA_MAX_LINES = 40;
const HEADING = /^(#{1,6})[ \t]+(.*)$/;
const DIRECTIVE = /^\s*@(\p{L}[\p{L}\p{M} _/.-]{0,30}?)\s*(?::(.*))?$/u;
const TABLE_ROW = /^\s*\|.*\|\s*$/;
const DELIMITER_ROW = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/;
const RULE = /^\s*[-*_]{3,}\s*$/;
const ITEM = /^([ \t]*)(?:[-*+]|(\d{1,3})[.)])[ \t]+(.*)$/;
const QUOTE = /^\s*> ?(.*)$/;

function readHeading(line: string): FileBlock | undefined {
  const [, marks, text = ""] = HEADING.exec(line) ?? [];
  return marks ? { kind: "heading", level: marks.length, text: text.trim().replace(/(?<!\s)\s+#+$/, "") } : undefined;
}

function readDirective(line: string): FileBlock | undefined {
  const [, written = "", text = ""] = DIRECTIVE.exec(line) ?? [];
  const folded = foldAccents(written).replace(/[^a-z]/g, "");
  const name = (Object.keys(fileDirectives) as DirectiveName[]).find((key) => fileDirectives[key].includes(folded));
  return name && { kind: "directive", name, text: text.trim() };
}

function readItem(line: string): FileBlock | undefined {
  const [whole, indent = "", number, text = ""] = ITEM.exec(line) ?? [];
  const depth = Math.floor(indent.replaceAll("\t", "  ").length / 2);
  return whole ? { kind: "item", depth, mark: number ? `${number}.` : "-", text } : undefined;
}

const readLineBlock = (line: string): FileBlock | undefined =>
  readHeading(line) ?? readDirective(line) ?? (RULE.test(line) ? { kind: "rule" } : readItem(line));

/** Stands for the "$" of a pinned reference while a row is cut, or two such cells would read as one span of TeX. */
const HIDDEN_DOLLAR = "\ue003";

const hideReferences = (line: string) =>
  line.replace(/[^|]+/g, (piece) => (isFormula(piece) ? piece.replaceAll("$", HIDDEN_DOLLAR) : piece));

const tableCells = (line: string) =>
  protectTableMath(hideReferences(line))
    .replaceAll(HIDDEN_DOLLAR, "$")
    .trim()
    .slice(1, -1)
    .split(/(?<!\\)\|/)
    .map((text) => restoreTableMath(text.replaceAll("\\|", "|").trim()));

const ROW_RANGE = /^(\d{1,4})\s*(?:\.{2,}|…)\s*(\d{1,4})$/;
const MAX_RANGE_ROWS = 500;

/** A row that starts with "1..40" stands for forty numbered rows, so that a class list need not be written out. */
const expandRangeRows = (rows: string[][]) =>
  rows.flatMap((cells, at) => {
    const [first = "", ...others] = cells;
    const [, from = Number.NaN, to = Number.NaN] = ROW_RANGE.exec(first.trim())?.map(Number) ?? [];
    const count = to - from + 1;
    if (at === 0 || !(count >= 1 && count <= MAX_RANGE_ROWS)) return [cells];
    return range(count).map((offset) => [String(from + offset), ...others.map((text) => copyDown(text, offset))]);
  });

export function readFileBlocks(text: string) {
  const lines = text.split(/\r\n?|\n/);
  const blocks: FileBlock[] = [];
  let next = 0;
  let paragraphIsOpen = false;

  function takeWhile(belongs: (line: string) => boolean) {
    const start = next;
    while (next < lines.length && belongs(lines[next]!)) next += 1;
    return lines.slice(start, next);
  }

  /** With the lines that its formulas run over. */
  function takeLine() {
    const line = lines[next++]!;
    if (!FORMULA_OPENING.test(line) || TABLE_ROW.test(line)) return line;
    const ahead = lines.slice(next - 1, next + FORMULA_MAX_LINES);
    let [count, lineEnd] = [1, line.length];
    for (const { start, end } of mathSpans(ahead.join("\n"), 0)) {
      if (start > lineEnd) break;
      while (lineEnd < end) lineEnd += 1 + ahead[count++]!.length;
    }
    next += count - 1;
    return ahead.slice(0, count).join(" ");
  }

  function addLine(kind: "para" | "quote", line: string, continues: boolean) {
    const last = blocks.at(-1);
    if (continues && last?.kind === kind) last.lines.push(line);
    else blocks.push({ kind, lines: [line] });
  }

  /** Reads the block that the line starts, with the lines that belong to it. False for a line of a paragraph. */
  function readStructure(line: string) {
    const quoted = QUOTE.exec(line)?.[1];
    const block = readLineBlock(line);
    if (FENCE.test(line)) {
      const fenced = takeWhile((inside) => !FENCE.test(inside));
      next += 1;
      const formula: FileBlock = { kind: "para", lines: [`$$${fenced.join(" ")}$$`] };
      if (fenced.length > 0) blocks.push(MATH_FENCE.test(line) ? formula : { kind: "code", lines: fenced });
    } else if (TABLE_ROW.test(line) && DELIMITER_ROW.test(lines[next]?.trim() ?? "")) {
      next += 1;
      const rows = [line, ...takeWhile((row) => TABLE_ROW.test(row))];
      blocks.push({ kind: "table", rows: expandRangeRows(rows.map(tableCells)) });
    } else if (block) blocks.push(block);
    else if (quoted !== undefined) addLine("quote", quoted, true);
    else return isBlank(line);
    return true;
  }

  while (next < lines.length) {
    const line = takeLine();
    const isParagraphLine = !readStructure(line);
    if (isParagraphLine) addLine("para", line.trim(), paragraphIsOpen);
    paragraphIsOpen = isParagraphLine;
  }
  return blocks;
}
