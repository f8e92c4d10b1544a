/*
 * Exercises the cleaning, folding and cutting of texts on small inputs where the order of the
 * replacements or the length of a character in UTF-16 units decides the result.
 */
import { expect, test } from "vitest";
import { dashToComma, foldAccents, normalizeText, normalizeWithin, slugify, truncateText } from "./plain-text.ts";

test("texts are cleaned, folded and made into slugs", () => {
  // The mixed line ends become four line feeds, then two.
  expect(normalizeText(" a — b \t\r\n\r\r\n\nc —\nd ")).toBe("a, b\n\nc,\nd");
  expect(foldAccents("Đồ thị đẹp")).toBe("do thi dep");
  // Blank, "&" and blank each give a hyphen; those at the ends are dropped.
  expect(slugify("(Lịch sử & Địa lí)")).toBe("lich-su---dia-li");
});

test.each([
  ["— Cháu đã về — bà nói.\n  —Vâng", "– Cháu đã về, bà nói.\n  –Vâng"],
  ["—", "–"],
  ['Bà hỏi: — Ai? "— Cháu" — nó đáp (—)', 'Bà hỏi: – Ai? "– Cháu", nó đáp (–)'],
  ["**— Cháu** — về", "**– Cháu**, về"],
  ["**Nam:** — Chào", "**Nam:** – Chào"],
  ["the / — ; a, —", "the / – ; a, –"],
  ["1930—1945", "1930–1945"],
])("the dashes of %j", (text, expected) => expect(dashToComma(text)).toBe(expected));

// Indentation survives only with a further line of text below.
test.each([
  ["\n  *\n ***\n", "  *\n ***"],
  ["\tx = 1\n\n\ty = 2", "    x = 1\n\n\ty = 2"],
  ["   một dòng\n", "một dòng"],
])("the first line of %j", (text, expected) => expect(normalizeText(text)).toBe(expected));

test("a cut comes after the cleaning, and never splits a pair", () => {
  // Cleaning makes 6 units; the cut at 5 would halve the emoji, so it goes entirely.
  expect(normalizeWithin("a—b😀", 5)).toBe("a, b");
  expect(truncateText("ab😀cd", 4, "…")).toBe("ab…");
  expect(truncateText("ab😀", 4, "…")).toBe("ab😀");
  expect(truncateText("ab😀", 3)).toBe("ab");
  expect(truncateText("abcdef", 1, "...")).toBe("...");
});
