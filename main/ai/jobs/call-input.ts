/** The one form in which a job's input is hashed and sent, so that the cache knows a request however it was put together. */
import type { z } from "zod";
import type { CatalogueSkillId } from "#core/ai/skills.ts";
import { ExamItemsInput, ExamVerifyInput } from "#core/exam/skills.ts";
import {
  DeckEditInput,
  DeckSlideInput,
  Kieu2EditInput,
  Kieu2OutlineInput,
  Kieu2SlideInput,
} from "#core/teach/deck-skills.ts";
import { LessonBodyInput, LessonReviewInput } from "#core/teach/lesson-skills.ts";

/** Of the skills that jobs call. */
const INPUT_CONTRACTS: Partial<Record<string, z.ZodType>> = {
  "k12.exam.items": ExamItemsInput,
  "k12.exam.verify": ExamVerifyInput,
  "k12.lesson.body": LessonBodyInput,
  "k12.lesson.review": LessonReviewInput,
  "k12.deck.slide": DeckSlideInput,
  "k12.deck.edit": DeckEditInput,
  "k12.deck2.outline": Kieu2OutlineInput,
  "k12.deck2.slide": Kieu2SlideInput,
  "k12.deck2.edit": Kieu2EditInput,
} satisfies Partial<Record<CatalogueSkillId, z.ZodType>>;

/** As JSON carries it and its contract reads it. An input that breaks the contract is left for the AI's side to refuse. */
export function parseCallInput(skillId: string, given: unknown): unknown {
  const input = JSON.parse(JSON.stringify(given));
  return INPUT_CONTRACTS[skillId]?.safeParse(input).data ?? input;
}
