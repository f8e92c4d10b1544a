/** The numberings with which Vietnamese documents open their parts: "Chương II", "Điều 5", "2.1.3", "a)". */
import { parseRoman } from "#core/base/roman.ts";

export type MarkerKind =
  | (typeof MARKER_WORDS)[number]["kind"]
  | "alpha"
  | "roman"
  | "decimal"
  /** A clause of an article ("1."), and a point of a clause ("a)"). */
  | "khoan"
  | "diem";

export interface NumberingMarker {
  kind: MarkerKind;
  /** The number as written: "II", "3-4", "thứ hai". */
  value: string;
  number: number | null;
  /** The count of numbers in a decimal outline, else 1. */
  depth: number;
  /** As it is shown: "Chương II", "Khoản 3". */
  label: string;
  /** The text after the marker. */
  rest: string;
}

/** The end of a word or a number, in the source of a pattern with the `u` flag. */
export const WORD_END = String.raw`(?![\p{L}\p{N}])`;

export const SUPERSCRIPT_DIGITS = "⁰¹²³⁴⁵⁶⁷⁸⁹";

const ROMAN = "[IVXLC]{1,6}";
const ORDINAL = String.raw`[tT][hH][ứỨ]\s+\p{L}+`;

const markerWord = <Kind extends string>(kind: Kind, label: string, number: string) => ({
  kind,
  label,
  word: new RegExp(`^${label.replace(" ", "\\s+")}${WORD_END}`, "iu"),
  number: new RegExp(`^\\s+(${number})${WORD_END}`, "u"),
});

const MARKER_WORDS = [
  markerWord("tieu_muc", "Tiểu mục", "\\d{1,3}"),
  markerWord("phan", "Phần", `${ORDINAL}|${ROMAN}|\\d{1,2}`),
  markerWord("chuong", "Chương", `${ROMAN}|\\d{1,3}`),
  markerWord("muc", "Mục", "\\d{1,3}"),
  markerWord("dieu", "Điều", "\\d{1,3}"),
  markerWord("bai", "Bài", "\\d{1,3}"),
  markerWord("tuan", "Tuần", "\\d{1,2}(?:\\s*[-–]\\s*\\d{1,2})?"),
  markerWord("phu_luc", "Phụ lục", `${ROMAN}|\\d{1,2}|[A-Z]`),
];

/** These make a short text a heading, however it is set. */
export const HEADING_MARKER_KINDS: readonly MarkerKind[] = [
  "phan",
  "chuong",
  "muc",
  "tieu_muc",
  "dieu",
  "bai",
  "phu_luc",
];

const VIETNAMESE_NUMBER_WORDS = new Map(
  Object.entries({ nhất: 1, một: 1, hai: 2, ba: 3, tư: 4, bốn: 4, năm: 5, sáu: 6, bảy: 7, tám: 8, chín: 9, mười: 10 }),
);
export const VIETNAMESE_LETTER_ORDER = "abcdđeghiklmnopqrstuvxy";
const LATIN_LETTER_ORDER = "abcdefghijklmnopqrstuvwxyz";
const latinPlace = (letter: string) => LATIN_LETTER_ORDER.indexOf(letter.toLowerCase()) + 1;

function markerNumber(value: string): number | null {
  if (/^\d+(?:-\d+)?$/.test(value)) return Number.parseInt(value, 10);
  const ordinal = /^thứ\s+(.+)$/.exec(value.toLowerCase());
  if (ordinal) return VIETNAMESE_NUMBER_WORDS.get(ordinal[1]!) ?? null;
  return parseRoman(value) ?? (/^[a-z]$/i.test(value) ? latinPlace(value) : null);
}

/** "Chương 1 giới thiệu…" and "Bảng 2 cho thấy…" are sentences that name a thing. */
export const goesOnAsSentence = (after: string) => /^\s+\p{Ll}/u.test(after);

/** A citation that a line or page break left at the start of a block: "Điều 4, Điều 5…", "Điều 9 Nghị định số…". */
const goesOnAsCitation = (kind: MarkerKind, after: string) =>
  /^[,;]/.test(after) || (kind === "dieu" && /^\s+(?:Nghị định|Nghị quyết|Thông tư|Luật|Bộ luật)\s/.test(after));

const NOT_A_MARKER = Symbol("a sentence that begins like a marker");

function parseMarkerWord(text: string): NumberingMarker | typeof NOT_A_MARKER | null {
  for (const { kind, label, word, number } of MARKER_WORDS) {
    const wordEnd = word.exec(text)?.[0].length;
    if (wordEnd === undefined) continue;
    const written = number.exec(text.slice(wordEnd));
    const value = (written?.[1] ?? "").replace(/\s*[-–]\s*/, "-").replace(/\s+/g, " ");
    const isOrdinal = value.includes(" ");
    if (isOrdinal ? markerNumber(value) === null : value === "" && kind !== "phu_luc") continue;
    const after = text.slice(wordEnd + (written?.[0].length ?? 0));
    if (goesOnAsSentence(after) || goesOnAsCitation(kind, after)) return NOT_A_MARKER;
    return {
      kind,
      value,
      // Appendix C is the third, not the hundredth.
      number: value === "" ? 1 : kind === "phu_luc" && /^[A-H]$/.test(value) ? latinPlace(value) : markerNumber(value),
      depth: 1,
      label: `${label} ${isOrdinal ? value.toLowerCase() : value}`.trim(),
      rest: after.replace(/^[\s.:)–-]+/, ""),
    };
  }
  return null;
}

function parseBareMarker(text: string): NumberingMarker | null {
  const lettered = /^([A-H]|[IVXLC]{1,6})[.)]\s+/.exec(text);
  if (lettered) {
    const value = lettered[1]!;
    const kind = /^[A-H]$/.test(value) ? "alpha" : "roman";
    const number = kind === "alpha" ? latinPlace(value) : parseRoman(value);
    return number === null
      ? null
      : { kind, value, number, depth: 1, label: value, rest: text.slice(lettered[0].length) };
  }
  const outline = /^(\d{1,2}(?:\.\d{1,2}){0,4})(\.?)(?=\s+\S)/.exec(text);
  if (!outline) return null;
  const after = text.slice(outline[0].length);
  if (outline[2] === "" && goesOnAsSentence(after)) return null;
  const value = outline[1]!;
  const numbers = value.split(".").map(Number);
  return { kind: "decimal", value, number: numbers.at(-1)!, depth: numbers.length, label: value, rest: after.trim() };
}

export function parseNumberingMarker(text: string): NumberingMarker | null {
  const tidy = text.normalize("NFC").trim();
  const marker = parseMarkerWord(tidy);
  return marker === NOT_A_MARKER ? null : (marker ?? parseBareMarker(tidy));
}

/** In a consolidated law, the mark of a note may follow the number. */
const CLAUSE_MARKER = new RegExp(String.raw`^(?:(\d{1,2})\.|([a-zđ])\))[${SUPERSCRIPT_DIGITS}]*\s+(?=\S)`);

/** "1." and "a)" as they are read inside an article. Points follow the Vietnamese alphabet: d, đ, e, g. */
export function parseClauseMarker(text: string): NumberingMarker | null {
  const tidy = text.normalize("NFC").trim();
  const match = CLAUSE_MARKER.exec(tidy);
  if (!match) return null;
  const [marker, digits, letter = ""] = match;
  const rest = tidy.slice(marker.length);
  if (digits) return { kind: "khoan", value: digits, number: Number(digits), depth: 1, label: `Khoản ${digits}`, rest };
  const number = VIETNAMESE_LETTER_ORDER.indexOf(letter) + 1;
  return { kind: "diem", value: letter, number, depth: 1, label: `Điểm ${letter}`, rest };
}
