/** The tool "claude". It prints JSON: one record, a list of them, or one on each line while it streams. */

import { z } from "zod";
import type { StopReason } from "#core/assistant/stream.ts";
import { isBlank } from "#core/base/plain-text.ts";
import { readJson } from "#data/base/json-column.ts";
import { type Dialect, failed, type LocalRunResult, type ToolFlags } from "./dialect.ts";
import type { Effort } from "./effort.ts";
import type { ProcessEnd } from "./process.ts";

const streamEvent = <Delta extends z.ZodType>(type: string, delta: Delta) =>
  z.object({ type: z.literal("stream_event"), event: z.object({ type: z.literal(type), delta }) });

const TextDelta = streamEvent("content_block_delta", z.object({ type: z.literal("text_delta"), text: z.string() }));
const MessageDelta = streamEvent("message_delta", z.object({ stop_reason: z.string() }));
const Result = z.looseObject({ type: z.literal("result") });

const STOP_REASONS = new Map<string | undefined, StopReason>([
  ["end_turn", "end"],
  ["max_tokens", "max_tokens"],
  ["refusal", "refusal"],
]);

/** Most lines are of no interest; a look for the word spares reading them. */
const claudeTextDelta = (line: string) =>
  line.includes('"text_delta"') ? readJson(TextDelta, line, null)?.event.delta.text : undefined;

const claudeStopReason = (line: string) =>
  line.includes('"message_delta"')
    ? STOP_REASONS.get(readJson(MessageDelta, line, null)?.event.delta.stop_reason)
    : undefined;

/** The tool says in its result whether it failed; its exit code may say otherwise, both ways. */
function readClaudeResult(end: ProcessEnd, streamed: string): LocalRunResult {
  if (end.exitCode !== 0 && isBlank(end.stdout)) return failed(end);
  const lines = end.stdout.split("\n");
  const record = lines
    .filter((line) => line.includes('"result"'))
    .flatMap((line) => readJson(z.unknown(), line, null))
    .flatMap((value) => Result.safeParse(value).data ?? [])
    .at(-1);
  if (!record) return failed(end, end.stdout);
  const { result, is_error } = record;
  if (is_error === true || typeof result !== "string") return failed(end, String(result ?? ""));
  const text = isBlank(result) ? streamed : result;
  if (isBlank(text)) return failed(end, "empty");
  const stop = lines.map(claudeStopReason).findLast(Boolean);
  return { ok: true, text, ...(stop && { stop }) };
}

/** Keeps the teacher's own extensions of the tool out of the run, also when its help could not be read. */
function optionalArgs(flags: ToolFlags | undefined, effort: Effort) {
  if (!flags) return ["--strict-mcp-config"];
  const isolation = flags.safeMode ? ["--safe-mode"] : flags.strictMcp ? ["--strict-mcp-config"] : [];
  return [...isolation, ...(flags.effort ? ["--effort", effort] : [])];
}

export const claude: Dialect = {
  helpArgs: ["--help"],
  ask({ user, effort, onText, systemFile }, flags) {
    let streamed = "";
    return {
      args: [
        ...["-p", "--output-format"],
        ...(onText ? ["stream-json", "--include-partial-messages", "--verbose"] : ["json"]),
        ...["--system-prompt-file", systemFile, "--tools", "", "--no-session-persistence"],
        ...optionalArgs(flags, effort),
      ],
      input: user,
      // Otherwise an "@path" in an imported document would make it read that file.
      env: { CLAUDE_CODE_DISABLE_ATTACHMENTS: "1" },
      onLine(line) {
        const text = onText && claudeTextDelta(line);
        if (!text) return;
        streamed += text;
        onText(text);
      },
      read: (end) => readClaudeResult(end, streamed),
    };
  },
};
