/** Small print at the foot of a page is a footnote when a rule sets it off, or when the text above has its mark. */
import { SUPERSCRIPT_DIGITS } from "../text/markers.ts";
import { greatest, type PageBlock } from "./fragments.ts";

/** Multiples of the body text's size: notes are smaller than the first, raised marks no larger than the second. */
const FOOTNOTE_SIZE = 0.9;
const DETACHED_MARK_SIZE = 0.8;
const MIN_RULE_CHARS = 5;

const OPENING_MARK = /^(?:[⁰¹²³⁴⁵⁶⁷⁸⁹]{1,3}|\d{1,3}(?!\d|[.,/:-]\d)|[*†‡]{1,3}|\(\d{1,3}\)|\[\d{1,3}\])/;
const REFERENCE = /[⁰¹²³⁴⁵⁶⁷⁸⁹]+|(?<=\p{L})[*†‡]{1,3}/gu;

/** A line typed as a row of dashes or underscores. */
export const isRuleLine = (text: string) =>
  /^[\s_\u2010-\u2015\u2212\u2500\u2501\uff3f-]+$/.test(text) && text.replace(/\s/g, "").length >= MIN_RULE_CHARS;

/** A raised mark that stands too high for its line, and so became a block of its own. */
export const isDetachedMark = (text: string, sizeRatio: number) =>
  sizeRatio <= DETACHED_MARK_SIZE && /^(?:\d{1,3}|[*†‡]{1,3})$/.test(text.trim());

const plainMark = (mark: string) =>
  mark.replace(/[()[\]]/g, "").replace(/[^\d*†‡]/g, (digit) => String(SUPERSCRIPT_DIGITS.indexOf(digit)));

export function footnoteMark(text: string) {
  const mark = OPENING_MARK.exec(text.trim())?.[0];
  return mark ? plainMark(mark) : null;
}

/** The marks by which a block calls notes. `sizeRatio` is its size over that of the body text. */
export function calledMarks(
  { text, cells }: { text: string; cells?: readonly { text: string }[] | null },
  sizeRatio: number,
) {
  if (isDetachedMark(text, sizeRatio)) return [text.trim()];
  return (cells ?? [{ text }]).flatMap((part) => part.text.match(REFERENCE) ?? []).map(plainMark);
}

const footnoteReferences = (blocks: PageBlock[], baseSize: number) =>
  new Set<string | null>(blocks.flatMap((block) => calledMarks(block, block.size / baseSize)));

/** The blocks of a page, with the notes at its end typed as footnotes. */
export function markFootnotes(blocks: PageBlock[], baseSize: number): PageBlock[] {
  const isSmall = ({ size }: PageBlock) => size < FOOTNOTE_SIZE * baseSize;
  const bodyEnd =
    blocks.findLastIndex((block) => block.type === "table" || !(isSmall(block) || isRuleLine(block.text))) + 1;
  const body = blocks.slice(0, bodyEnd);
  const tail = blocks.slice(bodyEnd);
  if (tail.length === 0 || body.every((block) => block.type === "heading" || isSmall(block))) return blocks;
  const bodyBottom = greatest(body, ({ box }) => box.y1);
  if (tail.some(({ box }) => box.y0 < bodyBottom)) return blocks;
  const references = footnoteReferences(body, baseSize);
  const lastNote = tail.findLastIndex(({ text }) => !isRuleLine(text));
  const first = tail.findIndex(({ text }, index) =>
    isRuleLine(text) ? index < lastNote : references.has(footnoteMark(text)),
  );
  if (first < 0) return blocks;
  return blocks.map((block, index) => (index >= bodyEnd + first ? { ...block, type: "footnote" } : block));
}
