/**
 * The model of a deck version: the store keeps it, the deck jobs and the editor change it, and the interface shows it.
 * Decks that an earlier release stored are upgraded while they are read.
 */
import { z } from "zod";
import { isRecord } from "../base/values.ts";
import { DeckLook } from "./deck-look.ts";
import { DEFAULT_QUIZ, DeckSetup, PrefilledFields, TEACH_SETUP_FIELDS } from "./setup.ts";
import { Slide } from "./slide.ts";

export const MAX_SLIDES = 60;

/** The place of a slide in its deck, counted from 1. */
export const SlidePosition = z.int().min(1).max(MAX_SLIDES);
export type SlidePosition = z.infer<typeof SlidePosition>;

export const OLD_DECK_FORMAT = 1;
export const DECK_FORMAT = 2;

/**
 * Reads a deck of the old format as one of the current format that has its setup, but no look and no slides yet. Any
 * other value is returned as it is.
 */
export function upgradeDeckModel(value: unknown) {
  if (!isRecord(value) || value.format !== OLD_DECK_FORMAT || !("slides" in value) || !isRecord(value.setup))
    return value;
  const old = value.setup;
  const kept = TEACH_SETUP_FIELDS.filter((field) => Object.hasOwn(old, field)).map((field) => [field, old[field]]);
  return {
    format: DECK_FORMAT,
    setup: { ...Object.fromEntries(kept), quiz: old.quiz ?? [...DEFAULT_QUIZ], mauId: null },
    giaoDien: null,
    slides: [],
    edited: [],
    prefilled: [],
  };
}

const CurrentDeckModel = z
  .strictObject({
    format: z.literal(DECK_FORMAT),
    setup: DeckSetup,
    /** Null before the first generation. */
    giaoDien: DeckLook.nullable(),
    /** In showing order. */
    slides: z.array(Slide).max(MAX_SLIDES),
    /** The ids of the slides that the teacher changed by hand, in the order of their first change. */
    edited: z.array(z.string()).max(MAX_SLIDES),
    prefilled: PrefilledFields,
  })
  .superRefine(({ slides }, context) => {
    const seen = new Set<string>();
    for (const [index, { id }] of slides.entries()) {
      if (seen.has(id))
        context.addIssue({ code: "custom", path: ["slides", index, "id"], message: "hai slide trùng mã" });
      seen.add(id);
    }
  });

export const DeckModel = z.preprocess(upgradeDeckModel, CurrentDeckModel);
export type DeckModel = z.infer<typeof DeckModel>;
