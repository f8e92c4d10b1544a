/** What a deck page is made from. */
import type { DeckLook, SizeClass } from "#core/teach/deck-look.ts";
import type { DeckTemplateLook } from "#core/teach/deck-template.ts";
import type { Slide } from "#core/teach/slide.ts";

/** A page is for editing, presenting, measuring, printing or photographing. */
export type DeckFrameMode = "sua" | "chieu" | "do" | "in" | "chup";

/** All that decides how a deck's slides look. */
export interface DeckAppearance {
  look: DeckLook | null;
  template: DeckTemplateLook | null;
  scale?: SizeClass;
}

/** The large texts that a page holds besides the deck. */
export interface DeckAssets {
  fontCss: string;
  mathCss: string;
  /** The script of the 3D library. */
  three: string | null;
}

export interface DeckPageOptions extends DeckAppearance, DeckAssets {
  slides: Slide[];
  mode: DeckFrameMode;
  /** The slide that is shown first, counted from 0. */
  start: number;
  /** Every slide carries the draft mark. */
  watermark: boolean;
}
