/**
 * The font families that a slide deck may name, and how any other family name is mapped onto them. The AI's looks, the
 * teacher's templates, the deck pages and the editor's notice of a missing font all go by this table.
 */

type FontEntry = {
  /** The name of the family's font package. */
  pkg: string;
  /** True when the family may serve for body text. */
  than: boolean;
};

/** What the deck skills of the first kind choose from. */
export const SLIDE_FONTS = {
  "Be Vietnam Pro": { pkg: "be-vietnam-pro", than: true },
  "Noto Serif": { pkg: "noto-serif", than: true },
  Lexend: { pkg: "lexend", than: true },
  Lora: { pkg: "lora", than: true },
  Nunito: { pkg: "nunito", than: true },
  "Space Grotesk": { pkg: "space-grotesk", than: false },
  "Playfair Display": { pkg: "playfair-display", than: false },
  "Baloo 2": { pkg: "baloo-2", than: false },
  Fraunces: { pkg: "fraunces", than: false },
} satisfies Record<string, FontEntry>;

export const FONT_CATALOGUE = {
  ...SLIDE_FONTS,
  Montserrat: { pkg: "montserrat", than: true },
  Merriweather: { pkg: "merriweather", than: true },
  Quicksand: { pkg: "quicksand", than: true },
  "Source Serif 4": { pkg: "source-serif-4", than: true },
  Bitter: { pkg: "bitter", than: true },
  Oswald: { pkg: "oswald", than: false },
} satisfies Record<string, FontEntry>;

export type FontFamily = keyof typeof FONT_CATALOGUE;
type FontTable = Partial<Record<FontFamily, FontEntry>>;

const familiesOf = <Family extends FontFamily>(table: Record<Family, FontEntry>) => Object.keys(table) as Family[];

export const FONT_FAMILIES = familiesOf(FONT_CATALOGUE);
export const BODY_FONT_FAMILIES = FONT_FAMILIES.filter((family) => FONT_CATALOGUE[family].than);
export const SLIDE_FONT_FAMILIES = familiesOf(SLIDE_FONTS);
export const SLIDE_BODY_FONT_FAMILIES = SLIDE_FONT_FAMILIES.filter((family) => SLIDE_FONTS[family].than);

const SERIF_NAME = /serif|times|georgia|cambria|garamond|palatino|baskerville|antiqua|book/i;

/**
 * The family that stands in for `name`: the one so called, in any letter case, if it suits; else "Noto Serif" for a
 * name that sounds like a serif font, and "Be Vietnam Pro" for any other.
 */
export function resolveFont(name: string, forBody = true, table: FontTable = FONT_CATALOGUE): FontFamily {
  const wanted = name.trim().toLowerCase();
  const known = (Object.keys(table) as FontFamily[]).find((family) => family.toLowerCase() === wanted);
  if (known && (!forBody || table[known]?.than)) return known;
  return SERIF_NAME.test(name) && !/sans/i.test(name) ? "Noto Serif" : "Be Vietnam Pro";
}
