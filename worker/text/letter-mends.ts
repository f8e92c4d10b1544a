/** Characters that look right on the page and are wrong in the file, where no search would find their words. */
import { hasUnicodeVietnamese } from "./legacy-conversion.ts";
import { isVietnameseSyllable } from "./syllables.ts";

const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

const LETTERS_MEANT: Record<string, string> = { ƣ: "ư", Ƣ: "Ư", Ð: "Đ" };
const LOOK_ALIKE = /[ƣƢÐ]/g;

export const dropDirectionMarks = (text: string) => text.replace(DIRECTION_MARKS, "");

const asMeant = (text: string) => text.replace(LOOK_ALIKE, (letter) => LETTERS_MEANT[letter]!);

/**
 * Drops direction marks, and in Vietnamese text reads "ƣ", "Ƣ" and the Icelandic "Ð" as "ư", "Ư" and "Đ". Give it no
 * text that still waits for its conversion: "Ð" is a letter of the legacy encodings too. The page route mends the text
 * of every kind of file, after converting it.
 *
 * @param inVietnamese Whether the text around this one is known to be Vietnamese.
 */
export function mendLetters(text: string, inVietnamese = false) {
  const visible = dropDirectionMarks(text);
  if (visible.search(LOOK_ALIKE) < 0) return visible;
  if (inVietnamese || hasUnicodeVietnamese(visible)) return asMeant(visible);
  return visible.replace(/[\p{L}\p{M}]+/gu, (word) => (isVietnameseSyllable(asMeant(word)) ? asMeant(word) : word));
}
