/** Tells headings, captions, list items and the lines of a table of contents from running text. */
import { goesOnAsSentence, HEADING_MARKER_KINDS, parseNumberingMarker, SUPERSCRIPT_DIGITS } from "./markers.ts";
import { countMatches, hasLetter, isAllCaps, singleLine } from "./strings.ts";
import { hasVietnameseLetter } from "./syllables.ts";

export const MAX_HEADING_CHARS = 200;
export const MAX_HEADING_LINES = 3;
const MAX_CAPTION_CHARS = 300;
const MAX_CONTENTS_LINE_CHARS = 300;
/** Type of this multiple of the body text's size stands out. */
export const BIG_SIZE_RATIO = 1.15;

interface CaptionMarker {
  /** As written: "Bảng", "SƠ ĐỒ". */
  word: string;
  number: string;
  title: string;
  /** The caption only says that a table goes on: "Bảng 2 (tiếp theo)". */
  continued: boolean;
}

const CAPTION = /^(bảng|hình|sơ đồ|biểu đồ)\s+(\d{1,3}(?:\.\d{1,3}){0,2})(?![\p{L}\p{N}]|\.\d)/iu;
const CONTINUATION_NOTE = /^\(?(?:tiếp|tiếp theo|tt)\)?\.?$/iu;

export function parseCaption(text: string): CaptionMarker | null {
  const tidy = text.normalize("NFC").trim();
  const match = CAPTION.exec(tidy);
  if (!match) return null;
  const after = tidy.slice(match[0].length);
  if (goesOnAsSentence(after)) return null;
  const title = after.replace(/^[\s.:–-]+/, "");
  const continued = CONTINUATION_NOTE.test(title);
  return { word: match[1]!, number: match[2]!, title: continued ? "" : title, continued };
}

const LEADER_PAGE_NUMBER = /(?:(?:\.\s?){4}|…{2}|_{4})\s*(?:\d{1,4}|[ivxlc]{1,7})$/i;
export const TAB_PAGE_NUMBER = /(?<!\s)[^\S\t]*\t\s*(?:\d{1,4}|[ivxl]{1,7})\s*$/;

/** A title, a leader and a page number. A tab counts as a leader only where a table of contents is known to stand. */
export function isContentsLine(text: string, tabsAllowed = false) {
  const tidy = text.normalize("NFC").trim();
  if (tidy.length > MAX_CONTENTS_LINE_CHARS || !hasLetter(tidy)) return false;
  return LEADER_PAGE_NUMBER.test(tidy) || (tabsAllowed && TAB_PAGE_NUMBER.test(tidy));
}

const CONTENTS_TITLE =
  /^(?:mục lục|danh mục (?:các )?(?:bảng|hình|sơ đồ|biểu đồ|đồ thị|minh họa|minh hoạ)[\p{L} ,]*)[ :.]*$/iu;

export const isContentsTitle = (text: string) => CONTENTS_TITLE.test(singleLine(text));

const LIST_BULLET = new RegExp(
  String.raw`^(?:[•▪●○■□◦–+*-]|(?:\d{1,2}|[a-zđ]|[ivx]{1,4})[.)][${SUPERSCRIPT_DIGITS}]*)\s`,
);

/** A bullet, or the number or letter of an item, and nothing else. */
export const isListLabel = (text: string) =>
  LIST_BULLET.exec(`${text.trim().toLowerCase()} `)?.[0].length === text.trim().length + 1;

/** "Điều 5. …" opens an article however long it goes on: titles run to five lines, and in a decision there are none. */
export const opensArticle = (text: string) => /^(?:Điều|ĐIỀU)\s+\d{1,3}[.:]\s/.test(text);

/** "∑ n", "MAE = n", "n": signs between letters, and hardly a word. */
const isFormula = (text: string) =>
  /=| [<>] |^\p{Ll}$|(?![\0-\x7f])\p{Sm}/u.test(text) &&
  countMatches(text, /\p{L}{2,}/gu) <= 1 &&
  !hasVietnameseLetter(text);

interface BlockLook {
  text: string;
  bold: boolean;
  sizeRatio: number | null;
  lines: number;
}

function isHeading({ text, bold, sizeRatio, lines }: BlockLook) {
  if (text.length > MAX_HEADING_CHARS || lines > MAX_HEADING_LINES || /^[•\p{So}]/u.test(text)) return false;
  const big = sizeRatio !== null && sizeRatio >= BIG_SIZE_RATIO;
  // The letter of the answer "A. 12" is not enough.
  const caps = isAllCaps(text) && /\p{Lu}{2}/u.test(text);
  const marker = parseNumberingMarker(text);
  if (marker && HEADING_MARKER_KINDS.includes(marker.kind)) return true;
  if (isFormula(text)) return false;
  if (marker && marker.rest !== "" && (bold || big || caps)) return true;
  return lines <= 2 && (big || (bold && caps));
}

export function classifyBlock(look: BlockLook): "heading" | "caption" | "list_item" | "paragraph" {
  const text = look.text.normalize("NFC").trim();
  if (text === "") return "paragraph";
  if (isContentsLine(text)) return "list_item";
  if (text.length <= MAX_CAPTION_CHARS && parseCaption(text)) return "caption";
  if (isHeading({ ...look, text })) return "heading";
  return LIST_BULLET.test(text) ? "list_item" : "paragraph";
}

/** What a text would be as one line of ordinary body type. */
export const classifyPlain = (text: string) => classifyBlock({ text, bold: false, sizeRatio: 1, lines: 1 });
