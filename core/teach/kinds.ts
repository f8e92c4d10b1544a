/** The two artifacts for teaching a lesson: a lesson plan and a slide deck. */
import { z } from "zod";

export const TEACH_KINDS = ["lesson", "deck"] as const;
export const TeachKind = z.enum(TEACH_KINDS);
export type TeachKind = z.infer<typeof TeachKind>;
