/** The text rule of the records that the desktop exchanges with the AI skills for exams, lessons and decks. */
import { z } from "zod";
import { TrimmedLines } from "../base/utf16-text.ts";

/**
 * Text of 1 to `max` UTF-16 units after trimming. It may start with blanks, but not with a tab or a line break, which
 * trimming would hide. The first of several lines keeps its indentation.
 */
export const SkillText = (max: number) =>
  z
    .string()
    .regex(/^(?!\s*[\t\n\v\f\r])/)
    .pipe(TrimmedLines(max));
