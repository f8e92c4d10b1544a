/** The form of an entry of the command table, apart from the table so that its groups need not import it. */
import { z } from "zod";

/** The input or output of a command that takes or answers nothing. */
export const EmptyRecord = z.strictObject({});
export type EmptyRecord = z.infer<typeof EmptyRecord>;

/** What the interface sends with a command and what the main process answers; both sides check both. */
export type CommandEntry = { input: z.ZodType; output: z.ZodType };
