/** Who answers the AI work: the backend service, or a command-line tool on this machine. */
import { z } from "zod";

export const AI_SOURCES = ["server", "claude", "codex"] as const;
export const AiSource = z.enum(AI_SOURCES);
export type AiSource = z.infer<typeof AiSource>;
