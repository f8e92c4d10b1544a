/** Turns text typed in a legacy font into Unicode, and knows such fonts by their names. */
import type { LegacyEncoding } from "#core/documents/vocabulary.ts";
import {
  BYTE_TABLES,
  type ByteEncoding,
  byteOfChar,
  CASELESS_POSITIONS,
  isByteText,
  LEGACY_SIGN_CHARS,
  VNI_TABLE,
} from "./legacy-tables.ts";
import { countNonSpace } from "./measures.ts";
import { countMatches } from "./strings.ts";
import { isVietnameseSyllable } from "./syllables.ts";

const FONT_NAMES: [RegExp, LegacyEncoding][] = [
  [/^\.?Vn[A-Z]/, "tcvn3"],
  [/^VNI[-_ ]/i, "vni"],
  [/^VPS/i, "vps"],
  [/VISCII/i, "viscii"],
];

/** A PDF names the subset of a font that it embeds "ABCDEF+Name". */
export const withoutSubsetTag = (font: string) => font.replace(/^[A-Z]{6}\+/, "");

export function encodingOfFont(font: string): LegacyEncoding | null {
  const name = withoutSubsetTag(font);
  return FONT_NAMES.find(([pattern]) => pattern.test(name))?.[1] ?? null;
}

/** Such a font (.VnTimeH, .VnArial NarrowH) draws every letter as a capital, whichever was typed. */
export const isTcvn3CapitalsFont = (font: string) => /^\.?Vn[\w -]*H(?:[,;-]|$)/.test(withoutSubsetTag(font));

interface MappedChar {
  ch: string;
  /** False when the byte does not tell the letter's case. */
  known: boolean;
}

function mapLegacyBytes(text: string, encoding: ByteEncoding): MappedChar[] {
  return text.split("").map((char) => {
    const byte = byteOfChar(char) ?? -1;
    return { ch: BYTE_TABLES[encoding].get(byte) ?? char, known: !CASELESS_POSITIONS[encoding].has(byte) };
  });
}

/** Letters without a case of their own take it from their word, or from the whole text when that shouts. */
function restoreLetterCase(chars: MappedChar[]) {
  const text = chars.map(({ ch }) => ch).join("");
  // The list has an entry for each UTF-16 unit, so places in the text are places in the list.
  const words = Array.from(text.matchAll(/[\p{L}\p{M}]+|[^\p{L}\p{M}]+/gu), ({ 0: word, index }) => {
    const known = chars.slice(index, index + word.length).filter((char) => char.known);
    const upper = known.filter(({ ch }) => ch !== ch.toLowerCase()).length;
    const lower = known.filter(({ ch }) => ch !== ch.toUpperCase()).length;
    return { word, upper, lower, caseless: word.length - known.length };
  });
  const shouts = words.every(({ lower }) => lower === 0) && words.some((word) => word.upper >= 2 && word.caseless > 0);
  return words
    .map(({ word, upper, lower }) => (lower === 0 && (upper >= 2 || shouts) ? word.toUpperCase() : word))
    .join("");
}

function convertVni(text: string) {
  let converted = "";
  for (let at = 0; at < text.length; at += 1) {
    const pair = VNI_TABLE.get(text.slice(at, at + 2));
    converted += pair ?? VNI_TABLE.get(text[at]!) ?? text[at];
    if (pair) at += 1;
  }
  return converted;
}

/** Stands for what was taken out of a text before its conversion, mostly a symbol or a formula. */
export const GAP = "\ufffc";

const BEFORE_MINUS = /[\d=+*/<>^%)\ufffc]/;
const AFTER_MINUS = /[\d=+*/<>^%(\ufffc]/;
const CLOSING = /[)=+*<>^%]/;
const OPERATOR = /[=+*/<>^%]/;
const FORMULA_NEIGHBOUR = /[\d=+*<>^%]/;

/** "-x" and "a-b" amid the signs of a formula. */
function isFormulaHyphen(token: string, text: string, start: number) {
  const before = text.slice(0, start);
  const after = text.slice(start + token.length);
  if (/^-\p{L}\p{M}*$/u.test(token)) {
    const next = after.trimStart().charAt(0);
    return CLOSING.test(next) || (OPERATOR.test(before.trimEnd().slice(-1)) && !/\p{L}/u.test(next));
  }
  if (!/^\p{L}\p{M}*-\p{L}\p{M}*$/u.test(token)) return false;
  const around = before.slice(-1) + after.charAt(0);
  return FORMULA_NEIGHBOUR.test(around) || (around === "()" && token === token.toLowerCase());
}

/** TCVN3 keeps "ư" at the place of the soft hyphen, which many programs write out as a plain one: "n-ớc". */
function restoreTcvn3Hyphens(text: string) {
  return text.replace(/[\p{L}\p{M}-]+/gu, (token, start: number) => {
    const letters = token.replaceAll("-", "");
    if (letters === token || letters === "") return token;
    const isMinus =
      (token.startsWith("-") && BEFORE_MINUS.test(text.charAt(start - 1))) ||
      (token.endsWith("-") && AFTER_MINUS.test(text.charAt(start + token.length))) ||
      isFormulaHyphen(token, text, start);
    if (isMinus) return token;
    const restored = token.replaceAll("-", letters.length > 1 && letters === letters.toUpperCase() ? "Ư" : "ư");
    return isVietnameseSyllable(restored) ? restored : token;
  });
}

/** Composed Unicode. A text with a Latin letter that no byte stands for is not legacy text, and is only composed. */
export function convertLegacyText(text: string, encoding: LegacyEncoding) {
  if (!isByteText(text)) return text.normalize("NFC");
  if (encoding === "vni") return convertVni(text).normalize("NFC");
  const converted = restoreLetterCase(mapLegacyBytes(text, encoding));
  const lostSoftHyphens = encoding === "tcvn3" && !/[\u00ad\u2212]/.test(text);
  return (lostSoftHyphens ? restoreTcvn3Hyphens(converted) : converted).normalize("NFC");
}

const UNICODE_VIETNAMESE = /[\u0300-\u0303\u0306\u0309\u031b\u0323]|[ĂăĐđĨĩŨũƠơƯư\u1ea0-\u1ef9]/;

/** Whether the text holds a Vietnamese letter that no legacy font could have produced. */
export const hasUnicodeVietnamese = (text: string) => UNICODE_VIETNAMESE.test(text.normalize("NFC"));

const LEGACY_SIGN = new RegExp(`[${[...LEGACY_SIGN_CHARS].join("")}]`, "g");

export const countLegacySigns = (text: string) => countMatches(text, LEGACY_SIGN);

export function legacyRatioOf(text: string) {
  const signs = countLegacySigns(text);
  return signs === 0 ? 0 : signs / countNonSpace(text);
}
