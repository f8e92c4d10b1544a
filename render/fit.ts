/**
 * Fits a block to the page on which it is about to be set, in the preview, the PDF and the Word file alike: no word
 * breaks for want of a wider column, and no formula is wider than its line.
 */
import type { PrintBlock, PrintCell, PrintClass, PrintInline } from "#core/artifact/print-document.ts";
import { sum } from "#core/base/lists.ts";
import { fitFormula, roomFor } from "./fit-formula.ts";
import { type PrintTable, textRun } from "./nodes.ts";
import { type Face, formulaWidth, textWidth } from "./widths.ts";

/** The type of a page, and the width between its margins. Lengths are points. */
export interface PageMeasures {
  face: Face;
  size: number;
  width: number;
}

/** The pages that `document.css` sets. */
export const PAPER_PAGE: PageMeasures = { face: "Noto Serif", size: 12, width: 493 };
export const FILE_PAGE: PageMeasures = { face: "Times New Roman", size: 13, width: 467 };

/** Before the options and between their columns. */
const OPTION_GAP = 12;
/** In ems: "A." and its blank, under which no later line of the option begins. */
export const OPTION_LABEL = 1.3;
/** The padding of both sides of a cell, and a line. */
const CELL_EDGES = 13;
const INDENTS: Partial<Record<PrintClass, number>> = { guide: 12, indent: 29 };
const TITLE_SIZE = 14;

/** In ems, for the text of one option. */
export const optionRoom = (columns: number, { width, size }: PageMeasures) =>
  (width / columns - OPTION_GAP) / size - OPTION_LABEL;

const isDisplayed = (inline: PrintInline | undefined) => inline?.t === "math" && inline.display === true;

/** A displayed formula ends its line: the punctuation after it goes into it, and the blanks and a break are dropped. */
function closedDisplays(content: PrintInline[]) {
  const closed: PrintInline[] = [];
  for (const [at, inline] of content.entries()) {
    const last = closed.at(-1);
    if (inline.t === "br" && isDisplayed(last) && content[at - 1]?.t !== "br") continue;
    if (inline.t !== "text" || last?.t !== "math" || !isDisplayed(last)) {
      closed.push(inline);
      continue;
    }
    const [lead, marks] = /^\s*([.,;:!?]*)\s*/.exec(inline.s)!;
    const tex = `${last.tex} \\text{${marks}}`;
    const isTaken = marks !== "" && formulaWidth(tex, true) !== null;
    if (isTaken) closed[closed.length - 1] = { ...last, tex };
    const rest = isTaken ? inline.s.slice(lead.length) : inline.s.trimStart();
    if (rest) closed.push({ t: "text", s: rest });
  }
  return closed;
}

/** As school books write "1 500 000". */
const GROUPED_NUMBER = /(?<![\d.,]|\d )\d{1,3}(?: \d{3}){1,4}(?! ?\d)/g;

/** A number keeps its groups together. A tab is as wide in every line, whatever the paragraph's own indent. */
const setText = (text: string) =>
  text
    .replace(GROUPED_NUMBER, (number) => number.replaceAll(" ", "\u00a0"))
    .replace(/^\t+/, (tabs) => "    ".repeat(tabs.length));

const fitContent = (content: PrintInline[], room: number): PrintInline[] =>
  closedDisplays(content).flatMap((inline) => {
    if (inline.t === "strong" || inline.t === "em") return { t: inline.t, c: fitContent(inline.c, room) };
    if (inline.t === "text") return { t: "text", s: setText(inline.s) };
    if (inline.t !== "math") return inline;
    return fitFormula(inline, room).flatMap((piece, at) => (at > 0 && !inline.display ? [textRun(" "), piece] : piece));
  });

/** In ems. An address may be longer; it breaks rather than take the room of all other columns. */
const LONGEST_WORD = 14;
/** With more room for a formula, the column beside it would hold a word a line. */
const LONGEST_FORMULA = 28;
/** A machine may take some Vietnamese letters from a wider face, and a table's lines do not shrink with it. */
const WORD_SLACK = { share: 1.05, perAccent: 0.12 };
/** A blank to fill in is as good when it is shorter. */
const FILL_IN = /([._…])\1{3,}/g;

const wordRoom = (word: string, face: Face, bold: boolean) =>
  textWidth(word, face, bold) * WORD_SLACK.share + (word.match(/[À-ỹ]/g)?.length ?? 0) * WORD_SLACK.perAccent;

const longestWord = (content: PrintInline[], face: Face, bold: boolean): number =>
  Math.max(
    0,
    ...content.map((inline) => {
      if (inline.t === "strong" || inline.t === "em") return longestWord(inline.c, face, bold || inline.t === "strong");
      if (inline.t === "math")
        return Math.max(
          ...fitFormula(inline, LONGEST_WORD).map(({ tex, display }) => roomFor(formulaWidth(tex, display) ?? 0)),
        );
      const words =
        inline.t === "text"
          ? setText(inline.s)
              .replace(FILL_IN, " ")
              .split(/[ \t\n]/)
          : [];
      return Math.min(LONGEST_WORD, Math.max(0, ...words.map((word) => wordRoom(word, face, bold))));
    }),
  );

/** Each cell of a row with the columns that it covers. */
function withColumns(cells: PrintCell[]) {
  let end = 0;
  return cells.map((cell) => {
    end += cell.span;
    return { cell, start: end - cell.span, end };
  });
}

/** The longest word or formula of each column, in ems. */
function longestWords({ widths, rows }: PrintTable, face: Face) {
  const words = widths.map(() => 0);
  for (const { cls, cells } of rows) {
    const bold = cls.includes("head") || cls.includes("total");
    for (const { cell, start } of withColumns(cells)) {
      if (cell.span === 1) words[start] = Math.max(words[start] ?? 0, longestWord(cell.c, face, bold));
    }
  }
  return words;
}

/** Below this a table could not be read at all. */
const SMALLEST_TABLE = 0.36;

/**
 * Columns with room to spare give it to those that are too narrow. When that is not enough, long formulas are set
 * smaller, and then the table.
 */
function fitColumns(table: PrintTable, { face, size, width }: PageMeasures): PrintTable {
  const words = longestWords(table, face);
  const neededFor = (longest: number) =>
    words.map((word) => (100 * (Math.min(word, longest) * size + CELL_EDGES)) / width);
  let longest = LONGEST_FORMULA;
  while (longest > LONGEST_WORD && sum(neededFor(longest)) > 100) longest -= 1;
  const needed = neededFor(longest);
  const leastAt = (percent: number) => needed.map((width) => Math.ceil((width * percent) / 100));
  let percent = 100;
  while (sum(leastAt(percent)) > 100 && percent > 100 * SMALLEST_TABLE) percent -= 2;
  const least = leastAt(percent);
  const widths = table.widths.map((width, column) => Math.max(width, least[column]!));
  while (sum(widths) > 100) {
    const spare = widths.map((width, column) => width / least[column]!);
    const givers = Math.max(...spare) > 1 ? spare.map((share, column) => (share - 1) * widths[column]!) : widths;
    widths[givers.indexOf(Math.max(...givers))]! -= 1;
  }
  return { ...table, widths, ...(percent < 100 && { scale: percent / 100 }) };
}

function fitTable(given: PrintTable, page: PageMeasures): PrintTable {
  const table = fitColumns(given, page);
  const { widths, rows, scale = 1 } = table;
  const fitCells = (cells: PrintCell[]) =>
    withColumns(cells).map(({ cell, start, end }) => {
      const width = (page.width * sum(widths.slice(start, end))) / 100;
      return { ...cell, c: fitContent(cell.c, (width / scale - CELL_EDGES) / page.size) };
    });
  return { ...table, rows: rows.map((row) => ({ ...row, cells: fitCells(row.cells) })) };
}

export function fitBlock(block: PrintBlock, page: PageMeasures): PrintBlock {
  switch (block.t) {
    case "p": {
      const width = page.width - sum(block.cls.map((word) => INDENTS[word] ?? 0));
      return { ...block, c: fitContent(block.c, width / (block.cls.includes("title") ? TITLE_SIZE : page.size)) };
    }
    case "options": {
      const items = block.items.map((item) => fitContent(item, optionRoom(block.cols ?? 2, page)));
      return { ...block, items: items as typeof block.items };
    }
    case "table":
      return fitTable(block, page);
    default:
      return block;
  }
}

/** In points: the usual size of a school's name across the page, and the diagonal that it may fill. */
const MARK_SIZE = 40;
const MARK_LENGTH = 600;

export const schoolMarkSize = (school: string) =>
  Math.min(MARK_SIZE, Math.floor((10 * MARK_LENGTH) / textWidth(school, PAPER_PAGE.face)) / 10);
