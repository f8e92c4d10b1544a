/** The text rule of the records that the desktop exchanges with the AI skills for exams, lessons and decks. */
import { z } from "zod";

/**
 * Text of 1 to `max` UTF-16 units after trimming. It may start with blanks, but not with a tab or a line break: an
 * answer that does has slipped out of its field, and is refused before trimming would hide it.
 */
export const SkillText = (max: number) =>
  z
    .string()
    .regex(/^(?!\s*[\t\n\v\f\r])/)
    .trim()
    .min(1)
    .max(max);
