/** Whether the text of a deck can be read on its backgrounds, by the contrast ratio of WCAG 2. Colours are "#rrggbb". */
import type { DeckPalette } from "./deck-look.ts";

const LIGHT_TEXT = "#f7f5f0";
const DARK_TEXT = "#1b1b1f";

const MIN_TEXT_RATIO = 4.5;
const MIN_SECONDARY_RATIO = 3;

/** The most that the channels of a grey differ by. */
const GREY_SPREAD = 16;

const channelsOf = (colour: string) => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));

export function relativeLuminance(colour: string) {
  const [red, green, blue] = channelsOf(colour)
    .map((channel) => channel / 255)
    .map((value) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

/** From 1, for equally bright colours, to 21 for black and white. */
export function contrastRatio(a: string, b: string) {
  const luminances = [relativeLuminance(a), relativeLuminance(b)];
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05);
}

export const readableTextColour = (background: string) =>
  contrastRatio(LIGHT_TEXT, background) >= contrastRatio(DARK_TEXT, background) ? LIGHT_TEXT : DARK_TEXT;

export function isNearGrey(colour: string) {
  const channels = channelsOf(colour);
  return Math.max(...channels) - Math.min(...channels) <= GREY_SPREAD;
}

const PAIRS_TO_READ = [
  { text: "chu", ground: "nen", least: MIN_TEXT_RATIO, name: "Chữ trên nền sáng" },
  { text: "chu", ground: "nen2", least: MIN_TEXT_RATIO, name: "Chữ trên nền sáng thứ hai" },
  { text: "chuPhu", ground: "nen", least: MIN_SECONDARY_RATIO, name: "Chữ phụ trên nền sáng" },
] as const;

/** In sentences, which go back to the AI that proposed the palette. */
export const themeContrastProblems = (palette: DeckPalette) =>
  PAIRS_TO_READ.flatMap(({ text, ground, least, name }) => {
    const ratio = contrastRatio(palette[text], palette[ground]);
    return ratio < least ? [`${name} tương phản ${ratio.toFixed(1)}:1, cần từ ${least}:1`.replaceAll(".", ",")] : [];
  });

/** Changes the text colours, and gives up the second background only when no text colour can be read on both. */
export function fixThemeContrast(palette: DeckPalette): DeckPalette {
  const { nen } = palette;
  const readableOn = (nen2: string) => (colour: string) =>
    Math.min(contrastRatio(colour, nen), contrastRatio(colour, nen2)) >= MIN_TEXT_RATIO;
  const substitutes = [palette.dam, LIGHT_TEXT, DARK_TEXT, "#ffffff", "#000000"];

  const onBoth = [palette.chu, ...substitutes].find(readableOn(palette.nen2));
  // On a single background, black or white is always readable.
  const chu = onBoth ?? substitutes.find(readableOn(nen))!;
  const chuPhu = contrastRatio(palette.chuPhu, nen) >= MIN_SECONDARY_RATIO ? palette.chuPhu : chu;
  return { ...palette, nen2: onBoth ? palette.nen2 : nen, chu, chuPhu };
}
