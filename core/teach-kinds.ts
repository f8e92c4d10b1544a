/** The two teach artifacts, and the kinds under which the store records the AI jobs that work on them. */
import { z } from "zod";

export const TEACH_KINDS = ["lesson", "deck"] as const;
export const TeachKind = z.enum(TEACH_KINDS);
export type TeachKind = z.infer<typeof TeachKind>;

/** Writes the body of a lesson plan and reviews it. */
export const LESSON_GENERATE_JOB_KIND = "k12.lesson.generate";
/** Only reviews a lesson plan. */
export const LESSON_REVIEW_JOB_KIND = "k12.lesson.review";
export const DECK_GENERATE_JOB_KIND = "k12.deck.generate";
/** Carries out an edit of a deck that the teacher asked for in the assistant chat. */
export const DECK_EDIT_JOB_KIND = "k12.deck.edit";
