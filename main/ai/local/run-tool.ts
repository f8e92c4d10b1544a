/** Asks an AI tool of the command line one question, in an empty folder of its own. It knows nothing of skills. */

import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isBlank } from "#core/base/plain-text.ts";
import { withWorkFolder } from "../../host/leftovers.ts";
import { claude } from "./claude.ts";
import { codex } from "./codex.ts";
import type { Dialect, LocalRunResult, ToolFlags } from "./dialect.ts";
import type { Effort } from "./effort.ts";
import { findLocalTool, type LocalTool, toolSearchPath } from "./find-tool.ts";
import { type Program, runProcess } from "./process.ts";

type ProbeFailure = "empty" | "timeout" | "error";

export interface LocalRequest {
  system: string;
  user: string;
  signal: AbortSignal;
  effort?: Effort;
  /** Hears the answer while it is written; only "claude" tells it so. */
  onText?(text: string): void;
  /** Hears why the tool's help could not be read. The run goes on without the options that depend on it. */
  onProbeFailure?(failure: ProbeFailure): void;
}

export type LocalToolRunner = (tool: LocalTool, request: LocalRequest) => Promise<LocalRunResult>;

const DIALECTS: Record<LocalTool, Dialect> = { claude, codex };
const RUN_TIMEOUT_MS = 900_000;
const HELP_LIMITS = { timeoutMs: 5000, maxOutput: 4_000_000 };

export async function runLocalTool(
  tool: LocalTool,
  request: LocalRequest,
  searchPath = toolSearchPath,
): Promise<LocalRunResult> {
  const { system, user, signal, effort = "medium", onText } = request;
  const program = await findLocalTool(tool, searchPath);
  if (!program) return { ok: false, reason: "missing", detail: tool };
  return withWorkFolder("ai", async (folder) => {
    const files = { systemFile: join(folder, "system.md"), answerFile: join(folder, "answer.md") };
    await writeFile(files.systemFile, system);
    const flags = await probeToolFlags(program, DIALECTS[tool], request);
    const { args, read, ...launch } = DIALECTS[tool].ask({ system, user, effort, onText, ...files }, flags);
    const end = await runProcess(program, args, { ...launch, cwd: folder, signal, timeoutMs: RUN_TIMEOUT_MS });
    return end.stopped ? { ok: false, reason: end.stopped, detail: "" } : await read(end);
  });
}

/** By the tool's file. A probe that failed is tried again with the next run. */
const knownFlags = new Map<string, ToolFlags>();

/** An option that the installed version does not know would fail the run, so its help is asked first. */
async function probeToolFlags(program: Program, { helpArgs }: Dialect, { signal, onProbeFailure }: LocalRequest) {
  const known = knownFlags.get(program.file);
  if (known) return known;
  const { stdout, stopped, exitCode } = await runProcess(program, helpArgs, { ...HELP_LIMITS, signal });
  if (stopped === "aborted") return undefined;
  const listed = new Set(Array.from(stdout.matchAll(/^[ \t]*(--[a-z][\w-]*)/gm), (match) => match[1]));
  if (listed.size > 0) {
    const flags: ToolFlags = {
      safeMode: listed.has("--safe-mode"),
      strictMcp: listed.has("--strict-mcp-config"),
      effort: listed.has("--effort"),
      ephemeral: listed.has("--ephemeral"),
    };
    knownFlags.set(program.file, flags);
    return flags;
  }
  try {
    onProbeFailure?.(stopped ?? (exitCode !== 0 && isBlank(stdout) ? "error" : "empty"));
  } catch {
    // The probe never fails a run.
  }
  return undefined;
}
