/** What differs from one AI tool to the other: how it is asked, and how its answer is read. */
import type { StopReason } from "#core/assistant/stream.ts";
import type { Effort } from "./effort.ts";
import { DETAIL_MAX, type ProcessEnd } from "./process.ts";

export type LocalRunResult =
  | { ok: true; text: string; stop?: StopReason }
  | { ok: false; reason: "missing" | "failed" | "aborted" | "timeout"; detail: string; exitCode?: number };

export interface Question {
  system: string;
  user: string;
  effort: Effort;
  /** Hears the answer while it is written, from a tool that can tell it so. */
  onText?(text: string): void;
  /** Holds the system prompt. */
  systemFile: string;
  /** Does not exist yet. */
  answerFile: string;
}

/** Which options the installed version of a tool knows, of those that only later versions have. */
export type ToolFlags = { safeMode: boolean; strictMcp: boolean; effort: boolean; ephemeral: boolean };

export interface Dialect {
  helpArgs: string[];
  /** Without `flags` when the tool's help could not be read. */
  ask(
    question: Question,
    flags?: ToolFlags,
  ): {
    args: string[];
    input: string;
    env?: Record<string, string>;
    onLine?(line: string): void;
    /** Of a process that ended by itself. */
    read(end: ProcessEnd): LocalRunResult | Promise<LocalRunResult>;
  };
}

/** Without a detail, the one that the process gave. */
export const failed = ({ exitCode, complaint }: ProcessEnd, detail?: string): LocalRunResult => ({
  ok: false,
  reason: "failed",
  detail: (detail ?? (complaint || `exit ${exitCode}`)).slice(0, DETAIL_MAX),
  ...(exitCode ? { exitCode } : {}),
});
