/** In the Symbol and Wingdings fonts a code does not mean its Unicode character: "a" is drawn as α, 252 as a tick. */
import { withoutSubsetTag } from "./legacy-conversion.ts";

const consecutive = (first: number, chars: string) => [...chars].map((char, at) => [first + at, char] as const);

const SYMBOL_CHARS = new Map([
  ...consecutive(32, " !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼"),
  ...consecutive(160, "€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"),
  ...consecutive(241, "⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭"),
]);

const WINGDINGS_BULLETS = [108, 110, 111, 113, 114, 115, 116, 117, 118, 119, 159, 167, 216, 232, 240];
const WINGDINGS_CHARS = new Map([
  ...WINGDINGS_BULLETS.map((code) => [code, "•"] as const),
  ...consecutive(168, "☐"),
  // What Office makes of a typed "<--" and "-->".
  ...consecutive(223, "←→"),
  ...consecutive(251, "✗✓☒☑"),
]);

/** TeX's font of large signs names no characters, so its integral reads as "Z" and its brackets as control codes. */
const TEX_LARGE_SIGNS = new Map([
  ...consecutive(0, "()[]⌊⌋⌈⌉{}⟨⟩|‖/\\()()[]⌊⌋⌈⌉{}⟨⟩/\\"),
  ...consecutive(72, "∮∮"),
  ...consecutive(80, "∑∏∫⋃⋂"),
  ...consecutive(88, "∑∏∫"),
  ...consecutive(104, "[]⌊⌋⌈⌉{}√√√√"),
]);
/** The pieces of tall brackets, to which PDF writers give private-use codes of their own. */
const BRACKET_PIECES = new Map(consecutive(0xf8eb, "⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪⎮⎞⎟⎠⎤⎥⎦⎫⎬⎭"));

/** Programs move the codes of such fonts into the private-use area, by this much. */
const PRIVATE_USE_SHIFT = 0xf000;

const bareName = (font: string) => withoutSubsetTag(font.trim());
const isWingdings = (font: string) => /^wingdings(?![- ]?[23])/i.test(bareName(font));

/** Whether even the plain codes of a font are symbols. "Segoe UI Symbol" is no such font. */
export const isSymbolFont = (font: string) =>
  /^(symbol([- ]?mt)?|standard ?symbols? ?ps|standardsym[a-z]*)$/i.test(bareName(font)) || isWingdings(font);

/** Fonts of bullets and mathematical signs, in which no word is set. */
export const isSignFont = (font: string) => /symbol|dings|dingbats|MT.?Extra|^CM(?:EX|SY)|MathExtension/i.test(font);

export function symbolChar(font: string, code: number) {
  const chars = /symbol/i.test(font) ? SYMBOL_CHARS : isWingdings(font) ? WINGDINGS_CHARS : undefined;
  return chars?.get(code >= PRIVATE_USE_SHIFT ? code - PRIVATE_USE_SHIFT : code) ?? null;
}

/** Which plain codes of a symbol font are mapped, besides the private-use ones. */
type SymbolMode = "none" | "ascii" | "all";
const MAPPED_CODES = { none: /[\uF020-\uF0FF]/g, ascii: /[ -~\uF020-\uF0FF]/g, all: /[ -\xFF\uF020-\uF0FF]/g };

/** Word's own bullet, U+F0B7, is a bullet whatever font is named. */
export const mapSymbolText = (text: string, font: string, mode: SymbolMode = "none") =>
  text.replace(
    MAPPED_CODES[mode !== "none" && isSymbolFont(font) ? mode : "none"],
    (char) => symbolChar(font, char.charCodeAt(0)) ?? (char === "\uF0B7" ? "•" : char),
  );

/** The large signs of a formula in a PDF. */
export function mapLargeSigns(text: string, font: string) {
  if (!isSignFont(font)) return text;
  const texSigns = /^CMEX|MathExtension/i.test(font) ? TEX_LARGE_SIGNS : undefined;
  return text.replace(
    /./g,
    (char) => texSigns?.get(char.charCodeAt(0)) ?? BRACKET_PIECES.get(char.charCodeAt(0)) ?? char,
  );
}
