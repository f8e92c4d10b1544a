/**
 * Texts limited in UTF-16 units, the unit of `String.length`, in the records of every process. zod's own `min` and
 * `max` count code points: with them, a text of emoji could be twice as long as its reader takes.
 */
import { z } from "zod";
import { trimLines } from "./plain-text.ts";

const utf16Length = (min: number, max: number) =>
  z.check<string>(({ value, issues }) => {
    const issue = { origin: "string", input: value, inclusive: true, continue: true } as const;
    if (value.length < min) issues.push({ ...issue, code: "too_small", minimum: min });
    if (value.length > max) issues.push({ ...issue, code: "too_big", maximum: max });
  });

/** Text of `min` to `max` UTF-16 units, kept as it is. */
export const Utf16Text = (min: number, max: number) => z.string().check(utf16Length(min, max));

/** Text that is trimmed and then has `min` to `max` UTF-16 units. */
export const TrimmedText = (max: number, min = 1) => z.string().trim().check(utf16Length(min, max));

/** The same for a text that may be a program: the first of several lines keeps its indentation. */
export const TrimmedLines = (max: number) => z.string().overwrite(trimLines).check(utf16Length(1, max));
