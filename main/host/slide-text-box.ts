import { z } from "zod";

/** A mark that only the writer of the slides reads: one of another type is as good as none. */
const Flag = z.boolean().optional().catch(undefined);

/** One measured text of a captured slide, in px of a 1280 × 720 slide. The page reports it, so it is checked here. */
export const SlideTextBox = z.looseObject({
  x: z.number(),
  y: z.number(),
  w: z.number(),
  h: z.number(),
  /** Extra indent of the first line. */
  indent: z.number(),
  /** Line height. */
  lh: z.number(),
  align: z.enum(["l", "ctr", "r", "just"]),
  nowrap: Flag,
  runs: z.array(
    z.looseObject({
      t: z.string(),
      px: z.number(),
      color: z.string(),
      font: z.string(),
      b: Flag,
      i: Flag,
      br: Flag,
      underline: z
        .object({ style: z.enum(["sng", "dbl", "dotted", "dash", "wavy"]), color: z.string() })
        .optional()
        .catch(undefined),
      strike: Flag,
      /** The colour of a marked word's ground. */
      highlight: z.string().optional().catch(undefined),
      /** Raised or lowered, as an exponent or an index is. */
      shift: z.enum(["sup", "sub"]).optional().catch(undefined),
    }),
  ),
});
export type SlideTextBox = z.infer<typeof SlideTextBox>;
