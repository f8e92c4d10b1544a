/**
 * How a slide deck looks: what the deck model stores, the editor saves and the deck skills exchange.
 *
 * A look is of the first kind, with markup and a stylesheet written freely for the deck, or of the second kind
 * ("kieu 2"), with slides on the application's own layout kit, a design direction and a palette. The field `kieu2`
 * alone tells them apart.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { BODY_FONT_FAMILIES, FONT_FAMILIES, SLIDE_BODY_FONT_FAMILIES, SLIDE_FONT_FAMILIES } from "./fonts.ts";

/** Lower case only. */
export const HexColour = z.string().regex(/^#[0-9a-f]{6}$/);
export type HexColour = z.infer<typeof HexColour>;

/** A colour in any letter case, kept in lower case. */
const PaletteColour = z.string().toLowerCase().pipe(HexColour);

export const DeckPalette = z.strictObject({
  /** Main light background. */
  nen: PaletteColour,
  /** Second light tone, close to `nen`: backgrounds of sections and cards. */
  nen2: PaletteColour,
  /** Dark background of the cover and the closing slide. */
  dam: PaletteColour,
  /** Body text on the light backgrounds. */
  chu: PaletteColour,
  /** Secondary text and captions. */
  chuPhu: PaletteColour,
  /** Main accent: labels, the big number, the background of an accent slide. */
  nhan: PaletteColour,
  /** Second accent, where one is not enough. */
  nhan2: PaletteColour.nullable(),
  /** Rules and card borders. */
  vien: PaletteColour,
});
export type DeckPalette = z.infer<typeof DeckPalette>;

export const DeckStyle = z.strictObject({
  /** The design direction in one or two sentences. */
  huong: Utf16Text(1, 300),
  mau: DeckPalette,
  /** Cards have a thin border, a very light shadow, or the second light tone as their ground. */
  the: z.enum(["vien", "bong", "nen"]),
  /** Corner radius in px. */
  bo: z.literal([0, 8, 16, 24]),
  /** A slide gives way to the next by fading, or is pushed out. */
  chuyen: z.enum(["mo", "day"]),
  /** Content fades in, rises slightly, or is there at once. */
  vao: z.enum(["mo", "len", "khong"]),
});
export type DeckStyle = z.infer<typeof DeckStyle>;

const anyFonts = z.strictObject({ tieuDe: z.enum(FONT_FAMILIES), than: z.enum(BODY_FONT_FAMILIES) });
const slideFonts = z.strictObject({ tieuDe: z.enum(SLIDE_FONT_FAMILIES), than: z.enum(SLIDE_BODY_FONT_FAMILIES) });

/** The look that a deck model stores, of either kind. */
export const DeckLook = z.strictObject({
  css: Utf16Text(0, 24_000),
  phong: anyFonts,
  kieu2: DeckStyle.optional(),
});
export type DeckLook = z.infer<typeof DeckLook>;

/** The look as the deck skills of the first kind read and write it. */
export const Kieu1Look = z.strictObject({ css: Utf16Text(0, 24_000), phong: slideFonts });
export type Kieu1Look = z.infer<typeof Kieu1Look>;

/** The look as the deck skills of the second kind read and write it. */
export const Kieu2Look = z.strictObject({ css: Utf16Text(0, 4000), phong: anyFonts, kieu2: DeckStyle });
export type Kieu2Look = z.infer<typeof Kieu2Look>;

export const isKieu2Look = (look: DeckLook | Kieu1Look | Kieu2Look | null): look is Kieu2Look =>
  look !== null && "kieu2" in look && look.kieu2 !== undefined;

/** Regular text, or large text for the youngest. */
export const SizeClass = z.enum(["thuong", "lon"]);
export type SizeClass = z.infer<typeof SizeClass>;

/** Sizes in px of the five text steps (`lx-co-1` to `lx-co-5`) on a stage of 1600 × 900 px. */
export const TEXT_SIZES = {
  thuong: [88, 52, 34, 26, 20],
  lon: [96, 56, 38, 30, 22],
} as const satisfies Record<SizeClass, readonly number[]>;

/** Size in px of a slide's big number (`lx-so-lon`). */
export const BIG_NUMBER_SIZES: Record<SizeClass, number> = { thuong: 152, lon: 168 };

export const sizeClassForGrade = (grade: number): SizeClass => (grade >= 1 && grade <= 5 ? "lon" : "thuong");
