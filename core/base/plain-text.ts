/** Cleaning, comparing and cutting the plain texts that teachers and the AI write. */

export const isBlank = (text: string) => text.trim() === "";

/** On one line, with single blanks. U+0085 ends a line too, although the language does not count it as white space. */
export const collapseSpaces = (text: string) => text.replace(/[\s\u0085]+/g, " ").trim();

/** No comma can stand at the start of a line, of a quotation or of a bracket, nor after another mark. */
const OPENING_DASH = /(?=—)(?<=(?:^|[([{“‘«/]|[,;:.!?…][*_]*|(?:^|[\s(])["'*_]+)[ \t]*)—+/gm;
/** "1930—1945" is a span of years, not two of them. */
const RANGE_DASH = /(?<=\d)—(?=\d)/g;

/**
 * Vietnamese school texts do not use the em dash, which models are fond of. Between words it becomes a comma; where it
 * opens a speaker's words or stands alone, the shorter dash. Line breaks around it stay.
 */
export const dashToComma = (text: string) =>
  text.includes("—")
    ? text
        .replace(OPENING_DASH, "–")
        .replace(RANGE_DASH, "–")
        .replace(/[ \t]*—[ \t]*/g, ", ")
    : text;

/** One blank before a text is a slip, and so are the blanks before its only line. */
const FIRST_INDENT = /^\n*([ \t]{2,}|\t)(?=\S.*\n\s*\S)/;

/** Trimmed, but the first line of a program, or of what it prints, keeps its indentation, as blanks. */
export const trimLines = (text: string) => (FIRST_INDENT.exec(text)?.[1] ?? "").replaceAll("\t", "    ") + text.trim();

/** The form in which a text is stored: LF line ends, no blanks at their ends, at most one empty line in a row. */
export const normalizeText = (text: string) =>
  trimLines(
    dashToComma(text)
      .replace(/\r\n?/g, "\n")
      .replace(/[ \t]+\n/g, "\n")
      .replace(/\n{3,}/g, "\n\n"),
  );

/** Unicode has no decomposition for the stroke of đ. */
const withoutMarks = (text: string, marks: RegExp) =>
  text.normalize("NFD").replace(marks, "").replace(/[đĐ]/g, "d").toLowerCase();

/** For comparisons that are blind to accents and letter case: "Đồ thị" becomes "do thi". */
export const foldAccents = (text: string) => withoutMarks(text, /\p{M}/gu);

/** For file names: "Lịch sử và Địa lí" becomes "lich-su-va-dia-li". */
export const slugify = (text: string) =>
  withoutMarks(text, /\p{Mn}/gu)
    .replace(/[^\p{L}\p{Nd}]/gu, "-")
    .replace(/^-+|-+$/g, "");

/** At most `max` UTF-16 units, never half a surrogate pair; a text that had to be cut ends in `suffix`. */
export function truncateText(text: string, max: number, suffix = "") {
  if (text.length <= max) return text;
  return text.slice(0, Math.max(0, max - suffix.length)).replace(/[\ud800-\udbff]$/, "") + suffix;
}

/** Ends before the first kind of `breaks` that leaves at least `least` units; without one, anywhere. */
export function truncateAtBreak(text: string, max: number, breaks: readonly string[], least = max / 2) {
  if (text.length <= max) return text;
  return truncateText(text, breaks.map((each) => text.lastIndexOf(each, max)).find((at) => at >= least) ?? max);
}

/** In pieces that are as long as `truncateText` lets them be. */
export function splitText(text: string, max: number) {
  const pieces: string[] = [];
  for (let rest = text; rest !== ""; rest = rest.slice(pieces.at(-1)!.length)) pieces.push(truncateText(rest, max));
  return pieces;
}

/** Cleaning can lengthen a text (a dash becomes a comma and a blank), so the cut to a field's limit comes after it. */
export const normalizeWithin = (text: string, max: number) => truncateText(normalizeText(text), max).trimEnd();

export const firstCodePoints = (text: string, count: number) => [...text].slice(0, count).join("");

/**
 * What comes with text from other programs, and no store takes: a manual line or page break becomes a line break, any
 * other control character a blank. Carriage returns are left to the field or the reader of lines. The length stays.
 */
export const withoutControlChars = (text: string, lineBreak = "\n") =>
  text.replace(/[\v\f\u0085\u2028\u2029]/g, lineBreak).replace(/[\x00-\x08\x0e-\x1f\x7f]/g, " ");

/** Looks into every text of a value. Tabs and line feeds are allowed. */
export function hasControlChars(value: unknown): boolean {
  if (typeof value === "string") return /[\x00-\x08\x0b-\x1f]/.test(value);
  return typeof value === "object" && value !== null && Object.values(value).some(hasControlChars);
}
