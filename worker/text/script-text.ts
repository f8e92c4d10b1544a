/** How raised and lowered characters are written in plain text, so that "3.10⁸" does not read "3.108". */
import { SUPERSCRIPT_DIGITS } from "./markers.ts";

const SUBSCRIPT_DIGITS = "₀₁₂₃₄₅₆₇₈₉";
/** A whole number or the charge of an ion. */
const HAS_SUPERSCRIPTS = /^\s*(?:[-−–+]\s*\d+|\d+|\d*[-−–+])\s*$/;
/** The ending of an ordinal, and the mark of a note. */
const READS_WELL_ON_THE_LINE = /^(?:st|nd|rd|th|er|e|[([]\d+[)\]]|[^\p{L}\d]*)$/u;

export const superscripts = (text: string) =>
  text.replace(/\S/g, (char) => SUPERSCRIPT_DIGITS[Number(char)] ?? (char === "+" ? "⁺" : "⁻"));

/** An exponent for which Unicode has no characters is written "2^x" or "2^(n+1)". */
export function raisedText(text: string, before: string, after: string) {
  const term = text.trim();
  if (HAS_SUPERSCRIPTS.test(text)) return text.replace(term, superscripts(term.replace(/\s/g, "")));
  if (term === "o" && /(?:\d\s?|(?<!\p{L})t)$/u.test(before)) return text.replace(term, "°");
  if (!/\S$/.test(before) || READS_WELL_ON_THE_LINE.test(term)) return text;
  const endsClearly = /^\([^()]*\)$/.test(term) || (term.length === 1 && !/^.[\p{L}\d]/u.test(text + after));
  return text.replace(term, () => (endsClearly ? `^${term}` : `^(${term})`));
}

/** An index stays as one types it in a search, "H2O", unless it would run into a number: "log₂8", "101₂". */
export function loweredText(text: string, before: string, after: string) {
  const touchesNumber = /\d\d/.test(before.slice(-1) + text.charAt(0)) || /\d\d/.test(text.slice(-1) + after.charAt(0));
  return touchesNumber ? text.replace(/\d/g, (digit) => SUBSCRIPT_DIGITS[Number(digit)]!) : text;
}
