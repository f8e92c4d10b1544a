/**
 * The small steps from which answers are repaired before their contract, so that a slip does not cost a whole call. A
 * repair never fails: what it does not recognise it returns as it is, for the contract to report.
 */
import { isRecord } from "#core/base/values.ts";

type Repair = (value: unknown) => unknown;

export const ifText =
  (repair: (text: string) => unknown): Repair =>
  (value) =>
    typeof value === "string" ? repair(value) : value;

export const ifList =
  (repair: (list: unknown[]) => unknown): Repair =>
  (value) =>
    Array.isArray(value) ? repair(value) : value;

export const oneOf =
  (words: readonly unknown[], fallback: string): Repair =>
  (value) =>
    words.includes(value) ? value : fallback;

/** Keeps only the named fields of an object, each repaired. An absent field stays so unless its repair supplies it. */
export const onlyFields =
  (repairs: Record<string, Repair>): Repair =>
  (value) => {
    if (!isRecord(value)) return value;
    const fields = Object.entries(repairs).map(([key, repair]) => [key, repair(value[key])]);
    return Object.fromEntries(fields.filter(([, field]) => field !== undefined));
  };

/** Repairs the named fields of an object and keeps the others. */
export const someFields =
  (repairs: Record<string, Repair>): Repair =>
  (value) =>
    isRecord(value) ? Object.assign({ ...value }, onlyFields(repairs)(value)) : value;

/** At most `max` UTF-16 units, and never half a character. */
export const cutUnits = (text: string, max: number) => text.slice(0, max).replace(/[\ud800-\udbff]$/, "");

/** The text before its last word, which a cut may have broken; nothing when that is its only word. */
export function beforeLastWord(text: string) {
  const blank = text.search(/\s\S*$/);
  return blank > 0 ? text.slice(0, blank).trim() : undefined;
}

/** Shortens a text to its last whole sentence, or to its last whole word where that would lose more than half. */
export function cutAtSentence(text: string, max: number) {
  if (text.trim().length <= max) return text;
  const piece = cutUnits(text.trim(), max);
  const fullStop = Math.max(piece.lastIndexOf(". "), piece.lastIndexOf(".\n"));
  return fullStop >= max / 2 ? piece.slice(0, fullStop + 1) : (beforeLastWord(piece) ?? piece.trim());
}

/** For a field whose contract does not trim, so that the blanks around it count. */
export const cutField = (value: unknown, max: number) =>
  typeof value === "string" && value.length > max ? cutAtSentence(value.trim(), max) : value;
