/** Whether the text of a PDF page is what the page shows, judged by its characters and words. */
import type { DocumentPage } from "#core/documents/reading.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { brokenRatioOf, shareOf, vietnameseWords } from "./measures.ts";
import { hasVietnameseLetter, isVietnameseSyllable } from "./syllables.ts";

/** "doubtful" text is still worth laying out while its page waits for recognition. */
export type TextQuality = "clean" | "doubtful" | "unusable";

const { maxBrokenRatio, maxLegacyRatio, minSyllableRatio, minUsableSyllableRatio } = readingThresholds;

/** Another language has few Vietnamese syllables, hardly any Vietnamese letters, and words that can be spoken. */
const FOREIGN = { syllablesBelow: 0.6, maxVietnamese: 0.05, minLatin: 0.9 };
/** Among code, formulas and titles of persons, more words lack a vowel. Unmapped glyphs give far fewer with one. */
const MIN_SPEAKABLE = 0.6;
/** What is left of a word whose vowels the file lost: "tr ng" for "trường". */
const STUMP = /^(?:ngh?|[cgknpt]h|tr)$/i;
const MAX_STUMPS = 0.05;

const isLatinWord = (word: string) => /^\p{Script=Latin}+$/u.test(word) && /[aeiouy]/i.test(word.normalize("NFD"));
const isAccented = (word: string) => /(?![\0-\x7f])\p{Script=Latin}/u.test(word);
const isDamaged = (brokenRatio: number, legacyRatio: number) =>
  brokenRatio > maxBrokenRatio || legacyRatio > maxLegacyRatio;

const isPlainLatinText = (words: string[], syllableRatio: number) =>
  syllableRatio < FOREIGN.syllablesBelow &&
  shareOf(words, hasVietnameseLetter) <= FOREIGN.maxVietnamese &&
  shareOf(words, isLatinWord) >= FOREIGN.minLatin;

/** Sound Vietnamese amid English, code or formulas. Damage shows in the accented words, and a scanner's guess has none. */
const isMixedText = (words: string[]) =>
  shareOf(words, isAccented) > FOREIGN.maxVietnamese &&
  shareOf(words.filter(isAccented), isVietnameseSyllable) >= minUsableSyllableRatio;

export function judgeText(
  text: string,
  { brokenRatio, legacyRatio, syllableRatio }: Pick<DocumentPage, "brokenRatio" | "legacyRatio" | "syllableRatio">,
): TextQuality {
  if (isDamaged(brokenRatio, legacyRatio)) return "unusable";
  if (syllableRatio >= minSyllableRatio) return "clean";
  const words = vietnameseWords(text);
  if (isPlainLatinText(words, syllableRatio)) return "clean";
  return syllableRatio >= minUsableSyllableRatio || isMixedText(words) ? "doubtful" : "unusable";
}

/**
 * Whether text came out of its fonts whole. Words that are no syllables prove nothing here: only accented ones that are
 * none, stumps, and letters that cannot be spoken do. A scanner's guess shows itself by a few of them, or has no accents.
 */
export function isSoundText(text: string, legacyRatio: number, mayBeGuess: boolean) {
  // Formulas have letters of their own, and abbreviations such as "CĐR" no vowel.
  const words = vietnameseWords(text).filter((word) => word !== word.toUpperCase());
  const mostly = (items: string[], test: (word: string) => boolean, share: number) =>
    items.length === 0 || shareOf(items, test) >= share;
  return (
    /[\p{L}\p{N}]/u.test(text) &&
    !isDamaged(brokenRatioOf(text), legacyRatio) &&
    mostly(words.filter(isAccented), isVietnameseSyllable, mayBeGuess ? minSyllableRatio : minUsableSyllableRatio) &&
    (!mayBeGuess || shareOf(words, isAccented) > FOREIGN.maxVietnamese) &&
    mostly(words, isLatinWord, MIN_SPEAKABLE) &&
    shareOf(words, (word) => STUMP.test(word)) <= MAX_STUMPS
  );
}
