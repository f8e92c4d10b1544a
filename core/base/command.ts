/** The form of an entry of the command table, apart from the table so that its groups need not import it. */
import { z } from "zod";
import { Utf16Text } from "./utf16-text.ts";

/** The input or output of a command that takes or answers nothing. */
export const EmptyRecord = z.strictObject({});
export type EmptyRecord = z.infer<typeof EmptyRecord>;

/** What a list is searched for, and how many of its newest rows are asked for. */
export const SearchText = Utf16Text(0, 200);
export const RowLimit = z.int().min(1).max(20);

/** What the interface sends with a command and what the main process answers; both sides check both. */
export type CommandEntry = { input: z.ZodType; output: z.ZodType };
