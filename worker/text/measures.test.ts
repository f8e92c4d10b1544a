/*
 * Pins the syllable check, the measures built on it and the look-alike mending to small worked
 * examples.
 */
import { expect, test } from "vitest";
import { mendLetters } from "./letter-mends.ts";
import { brokenRatioOf, countStrongSyllables, syllableRatioOf, vietnameseWords } from "./measures.ts";
import { isVietnameseSyllable } from "./syllables.ts";

test("a syllable is an onset, a rhyme and a tone that the rhyme allows", () => {
  const good = ["các", "ạch", "ac", "gì", "giếng", "quốc", "quyển", "nghiêng", "TRƯỜNG", "nghiệp".normalize("NFD")];
  const bad = ["càc", "ảp", "qu", "ă", "tóán", "school", ""];
  expect([...good, ...bad].filter(isVietnameseSyllable)).toEqual(good);
});

test("single letters and abbreviations are no words, and fewer than ten words are not judged", () => {
  expect(vietnameseWords("THPT VIỆT NAM: a, x2y, lớp 10")).toEqual(["VIỆT", "lớp"]);
  expect(syllableRatioOf("xyz ".repeat(9))).toBe(1);
  expect(syllableRatioOf(`${"học ".repeat(9)}xyz`)).toBe(0.9);
  // Only "bé" and "anh" count: "ai" and "ăn" are two letters opening with a vowel, and "xyz" is no
  // syllable.
  expect(countStrongSyllables("ai ăn bé anh xyz")).toBe(2);
});

// A form feed is broken yet also blank, so "ab\f" gives one broken over two non-space characters.
test.each([
  [" \n", 0],
  ["a\tb\n", 0],
  ["ab\ufffd\uf0b7", 0.5],
  ["ab\f", 0.5],
])("broken share of %j", (text, share) => expect(brokenRatioOf(text)).toBe(share));

// One "ề" or "ị" gets the whole text mended, even "NÐ"; without such a letter a word must become a
// syllable, so "VIÐ" stays.
test.each([
  ["Ðiều 5. Chƣơng trình", "Điều 5. Chương trình"],
  ["Nghị định 30/2020/NÐ-CP", "Nghị định 30/2020/NĐ-CP"],
  ["\u202dCHƢƠNG\u202c 1", "CHƯƠNG 1"],
  ["Ðây", "Đây"],
  ["VIÐ ÞAÐ", "VIÐ ÞAÐ"],
])("look-alike letters: %s", (text, mended) => expect(mendLetters(text)).toBe(mended));
