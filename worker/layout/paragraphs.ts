/** Turns the lines of one page into its blocks: tables where fragments line up, paragraphs of the rest. */
import { codePointLength } from "#core/base/text.ts";
import { classifyBlock, classifyPlain, MAX_HEADING_LINES } from "../text/block-type.ts";
import { parseClauseMarker, parseNumberingMarker, VIETNAMESE_LETTER_ORDER } from "../text/markers.ts";
import { endsSentence, isAllCaps, startsLowercase } from "../text/strings.ts";
import { isVietnameseSyllable } from "../text/syllables.ts";
import { isRuleLine, markFootnotes } from "./footnotes.ts";
import {
  allBold,
  boxOf,
  type FragmentLine,
  groupIntoLines,
  overlaps,
  type PageBlock,
  type TextFragment,
  textOf,
  usual,
} from "./fragments.ts";
import { isMarkerHeadingLine, MAX_CELL_LINE_GAP } from "./table-extent.ts";
import { detectTable } from "./tables.ts";

const MAX_LINE_GAP = 1.7;
const MAX_SIZE_CHANGE = 0.15;
/** Most lines of a column end at its margin; this passes over the short last lines and the odd long one. */
const RIGHT_EDGE_PERCENTILE = 0.8;

interface Page {
  lines: FragmentLine[];
  baseSize: number;
}

const lineText = ({ frags }: FragmentLine) => textOf(frags);

/** A hyphen at the end of a line goes when it splits one syllable, and stays when it joins two words. */
function joinLineTexts(text: string, next: string) {
  const head = text.endsWith("-") ? /\p{L}{1,12}(?=-$)/u.exec(text.slice(-13))?.[0] : undefined;
  if (!head) return `${text} ${next}`;
  const tail = /^\p{L}+/u.exec(next)?.[0];
  return (tail && isVietnameseSyllable(head + tail) ? text.slice(0, -1) : text) + next;
}

const paragraphText = (lines: FragmentLine[]) => lines.map(lineText).reduce(joinLineTexts);

function paragraphOf(lines: FragmentLine[], baseSize: number): PageBlock {
  const fragments = lines.flatMap(({ frags }) => frags);
  const text = paragraphText(lines);
  const size = usual(fragments, ({ typeSize }) => typeSize);
  const bold = allBold(fragments);
  const type = classifyBlock({ text, bold, sizeRatio: size / baseSize, lines: lines.length });
  return { type, text, cells: null, box: boxOf(fragments), size, bold };
}

function typicalRightEdge(line: FragmentLine, page: Page) {
  const edges = page.lines.filter((other) => other.frags.length === 1 && overlaps(other, line)).map(({ x1 }) => x1);
  return edges.sort((a, b) => a - b)[Math.ceil(RIGHT_EDGE_PERCENTILE * (edges.length - 1))] ?? line.x1;
}

/** Whether a line broke only because the first word of the next would not have fitted. */
function isFullLine(line: FragmentLine, next: FragmentLine, page: Page) {
  if (endsSentence(lineText(line))) return false;
  const text = lineText(next);
  const charWidth = (next.x1 - next.x0) / codePointLength(text);
  const firstWord = text.split(/\s/, 1)[0]!;
  return line.x1 + (codePointLength(firstWord) + 1) * charWidth > typicalRightEdge(line, page) - line.size;
}

function looksApart(previous: FragmentLine, line: FragmentLine) {
  const gap = line.base - previous.base;
  return (
    gap < 0 ||
    gap > MAX_LINE_GAP * Math.max(previous.size, line.size) ||
    Math.abs(line.size - previous.size) > MAX_SIZE_CHANGE * previous.size ||
    allBold(previous.frags) !== allBold(line.frags) ||
    isRuleLine(lineText(previous)) ||
    isRuleLine(lineText(line))
  );
}

function continuesHeading(heading: FragmentLine[], line: FragmentLine, page: Page) {
  const text = lineText(line);
  const isPlain = !parseNumberingMarker(text) && !parseClauseMarker(text) && classifyPlain(text) === "paragraph";
  if (heading.length >= MAX_HEADING_LINES || !isPlain) return false;
  const title = parseNumberingMarker(paragraphText(heading))?.rest;
  // Titles in capitals are centred, and broken where the typist pleased.
  const awaitsTitle = title !== undefined && (title === "" || (isAllCaps(title) && isAllCaps(text)));
  return awaitsTitle || startsLowercase(text) || isFullLine(heading.at(-1)!, line, page);
}

const typeOf = (lines: FragmentLine[], baseSize: number) => paragraphOf(lines, baseSize).type;

const NUMBERED_QUESTION = /^(?:Câu\s+\d+\s*[.:]|\d{1,2}(?:\.\d{1,2})+\.?\s+\p{Lu})/u;
const NUMBERED = /^(?:\p{L}+\s+)?\d/u;
const FIRST_ANSWER = /^[Aa][.)]\s/;
const ANSWER_LABEL = /^[A-H][.)]\s/;
const ITEM_LABEL = /^(?:(\d{1,2}|\p{L})[.)]|[•▪●○■□◦+])(?=\s|$)/u;

/** In a list of short items the longest looks like a full line, and would swallow the item after it. */
function opensNextItem(item: string, text: string) {
  if (NUMBERED_QUESTION.test(text) || (NUMBERED.test(item) && FIRST_ANSWER.test(text))) return true;
  const [label, next] = [ITEM_LABEL.exec(item), ITEM_LABEL.exec(text)];
  if (!label || !next) return false;
  const [a, b] = [label[1]?.toLowerCase(), next[1]?.toLowerCase()];
  if (!a || !b) return label[0] === next[0];
  return (
    Number(b) === Number(a) + 1 || b.charCodeAt(0) === a.charCodeAt(0) + 1 || VIETNAMESE_LETTER_ORDER.includes(a + b)
  );
}

function continuesParagraph(pending: FragmentLine[], line: FragmentLine, page: Page) {
  const previous = pending.at(-1)!;
  if (looksApart(previous, line) || opensNextItem(lineText(pending[0]!), lineText(line))) return false;
  if (pending.length <= MAX_HEADING_LINES && typeOf(pending, page.baseSize) === "heading") {
    return continuesHeading(pending, line, page);
  }
  const isPlain = typeOf([line], page.baseSize) === "paragraph" && !ANSWER_LABEL.test(lineText(line));
  return isPlain || isFullLine(previous, line, page);
}

/** Whether all lines above this one could be the rest of a cell from the page before. */
function couldLeadTable(start: number, { lines, baseSize }: Page) {
  return lines.slice(0, start).every((line, index) => {
    const gap = lines[index + 1]!.base - line.base;
    const isClose = gap >= 0 && gap <= MAX_CELL_LINE_GAP * lines[start]!.size;
    return line.frags.length === 1 && isClose && !["heading", "caption"].includes(typeOf([line], baseSize));
  });
}

/** @param fragments Of one page, in reading order, without its furniture. */
export function buildBlocks(fragments: readonly TextFragment[], baseSize: number): PageBlock[] {
  const lines = groupIntoLines(fragments);
  const page = { lines, baseSize };
  const blocks: PageBlock[] = [];
  let pending: FragmentLine[] = [];

  function closeParagraph() {
    if (pending.length > 0) blocks.push(paragraphOf(pending, baseSize));
    pending = [];
  }

  function tableAt(index: number) {
    const ruled = lines[index]!.frags[0]!.table;
    if (ruled) return { lead: 0, end: index + 1, block: ruled };
    if (lines[index]!.frags.length < 2 || isMarkerHeadingLine(lines[index]!, baseSize)) return null;
    return detectTable(lines, index, blocks.length === 0 && couldLeadTable(index, page) ? index : 0, baseSize);
  }

  for (let index = 0; index < lines.length; ) {
    const table = tableAt(index);
    if (table) {
      pending.length -= table.lead;
      closeParagraph();
      blocks.push(table.block);
      index = table.end;
      continue;
    }
    if (pending.length > 0 && !continuesParagraph(pending, lines[index]!, page)) closeParagraph();
    pending.push(lines[index]!);
    index += 1;
  }
  closeParagraph();
  return markFootnotes(blocks, baseSize);
}
