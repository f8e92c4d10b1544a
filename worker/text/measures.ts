/** The numbers by which a text is judged before it is trusted: how Vietnamese it is, and how damaged. */
import { codePointLength } from "#core/base/text.ts";
import { countMatches } from "./strings.ts";
import { hasVietnameseLetter, isVietnameseSyllable } from "./syllables.ts";

/** Fewer words than this say nothing about a page. */
export const MIN_RATIO_WORDS = 10;

/** The replacement character, control codes, and the private use areas into which unmapped glyphs fall. */
const BROKEN_CHAR = /[\ufffd\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f\ue000-\uf8ff\u{f0000}-\u{10ffff}]/gu;

export const shareOf = <T>(items: readonly T[], test: (item: T) => boolean) =>
  items.length === 0 ? 0 : items.filter(test).length / items.length;

const isAbbreviation = (word: string) => word === word.toUpperCase() && !hasVietnameseLetter(word);

/** The words that could be syllables: single letters and abbreviations such as THPT are left out. */
export const vietnameseWords = (text: string): string[] =>
  (text.normalize("NFC").match(/[\p{L}\p{M}]{2,}/gu) ?? []).filter((word) => !isAbbreviation(word));

/** 0 for a text without words. */
export const validSyllableShare = (text: string) => shareOf(vietnameseWords(text), isVietnameseSyllable);

/** As `validSyllableShare`, but 1 for a text too short to be judged. */
export function syllableRatioOf(text: string) {
  const words = vietnameseWords(text);
  return words.length < MIN_RATIO_WORDS ? 1 : shareOf(words, isVietnameseSyllable);
}

/** Two letters that begin with a vowel ("ai", "ên") turn up by chance in any wrong conversion. */
const isStrong = (word: string) => codePointLength(word) >= 3 || !/^[aeiouy]/i.test(word.normalize("NFD"));

export const countStrongSyllables = (text: string) =>
  vietnameseWords(text).filter((word) => isVietnameseSyllable(word) && isStrong(word)).length;

export const countNonSpace = (text: string) => codePointLength(text.replace(/\s+/g, ""));

export function brokenRatioOf(text: string) {
  const chars = countNonSpace(text);
  return chars === 0 ? 0 : countMatches(text, BROKEN_CHAR) / chars;
}
