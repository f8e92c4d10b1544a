/**
 * One call of a job to the AI, with all that belongs around it: a step for each attempt, the cache before and after,
 * and the waits that the backend asks for. Whether to try again after any other failure is for the job's service.
 */
import type { z } from "zod";
import { BUSY_WAIT_SECONDS, isBackendErrorCode } from "#core/base/errors.ts";
import { findAiCache, putAiCache } from "#data/ai/cache.ts";
import { finishJobStep, type StepOutcome, startJobStep } from "#data/ai/job-steps.ts";
import { contentHashOf } from "#data/base/canonical-json.ts";
import type { AppCore } from "../../host/app-core.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import type { Token } from "../backend/client.ts";
import { isConnectionCode, type SkillCallFailure, type SkillCallResult } from "../backend/replies.ts";
import { cleanAnswer } from "../clean-answer.ts";
import { type AiClient, backendToken, usesLocalAi } from "../client.ts";
import type { Connectivity } from "../connectivity.ts";
import type { ServerState } from "../server-state.ts";
import type { JobRecords, LiveJob } from "./live-job.ts";
import { appendOutlineToNote, type OutlineHook } from "./outline-note.ts";
import type { Wait } from "./wait.ts";

export interface CallStep<Result> {
  skillId: string;
  input: unknown;
  /** The input as it is after a wait, for one that holds what the teacher may have marked "not for AI" meanwhile. */
  inputAgain?(): unknown;
  output: z.ZodType<Result>;
  /** Numbers the units of a job's work, from 1. */
  seq: number;
  /** Counts the attempts at this unit; whoever tries again passes the same record. */
  attempt: { n: number };
  /** The first attempt may be answered from the cache. */
  useCache: boolean;
  /** Whether a result is good enough to be taken from the cache, and to be put there. */
  accept(result: Result): boolean;
  /** How often the call waits for its turn at most; without it, as often as the backend says. */
  turnWaits?: number;
}

/** Why a job goes no further. */
type CallStop = { stop: "cancelled" } | { stop: "error"; issue: { kind: "error"; code: "PROJECT_AI_OFF" } };

type CallOutcome<Result> =
  { kind: "cached"; result: Result } | { kind: "result"; r: SkillCallResult<Result> } | CallStop;

export interface CallNeeds {
  core: AppCore;
  client: Pick<AiClient, "callSkill">;
  server: Pick<ServerState, "snapshot" | "refresh">;
  connectivity: Pick<Connectivity, "markFailed">;
  outline?: OutlineHook;
}

const WAIT_SECONDS: Partial<Record<string, number>> = BUSY_WAIT_SECONDS;
const LONGEST_WAIT_SECONDS = 600;

export function CallOnce(needs: CallNeeds, records: JobRecords, wait: Wait) {
  const { core, client, server, connectivity, outline } = needs;
  const { db } = core.store;

  /** Unknown as long as the backend has not told its versions. */
  async function promptVersionOf(skillId: string) {
    if (!usesLocalAi(core)) return server.snapshot().promptVersions?.[skillId];
    return (await import("../skills/registry.ts")).localPromptVersion(skillId);
  }

  async function callOnce<Result>(job: LiveJob, token: Token, step: CallStep<Result>): Promise<CallOutcome<Result>> {
    const { jobId, projectId, controller } = job;
    const { skillId, output, seq, turnWaits = Number.POSITIVE_INFINITY } = step;
    // It brings the contracts of all jobs, which a start does not need.
    const { parseCallInput } = await import("./call-input.ts");
    async function withOutline(own: unknown) {
      const input = parseCallInput(skillId, await appendOutlineToNote(outline, projectId, skillId, own));
      return { input, contentHash: contentHashOf({ skillId, input, nonce: job.nonce }) };
    }
    let { input, contentHash } = await withOutline(step.input);
    const promptVersion = await promptVersionOf(skillId);
    const waitsLeft = { turn: turnWaits, load: 1 };

    function cachedResult() {
      const stored = promptVersion && findAiCache(db(), { projectId, skillId, contentHash, promptVersion });
      const parsed = stored ? output.safeParse(cleanAnswer(stored.result)) : undefined;
      return parsed?.success && step.accept(parsed.data) ? { result: parsed.data } : undefined;
    }

    function keep({ result, promptVersion }: { result: Result; promptVersion: string }) {
      try {
        putAiCache(db(), { projectId, skillId, contentHash, promptVersion }, { result }, core.clock());
      } catch (error) {
        // The answer is paid for, and as good without the cache.
        recordDiag(core, { area: "jobkit", step: "cache_write", jobId, skillId, error });
      }
    }

    for (let mayUseCache = step.useCache; ; mayUseCache = false) {
      if (controller.signal.aborted) return { stop: "cancelled" };
      if (records.aiOffNow(job)) return { stop: "error", issue: { kind: "error", code: "PROJECT_AI_OFF" } };
      step.attempt.n += 1;
      const finishStep = beginStep({ jobId, seq, attempt: step.attempt.n, skillId, contentHash, promptVersion });
      const local = usesLocalAi(core);
      job.local ||= local;

      const cached = mayUseCache && cachedResult();
      if (cached) {
        finishStep({ kind: "cached" });
        return { kind: "cached", ...cached };
      }

      job.called ||= !local && backendToken(token) !== null;
      const r = await client.callSkill({ token, skillId, jobId, input, output, signal: controller.signal });
      if (controller.signal.aborted) {
        finishStep(stepOutcome("cancelled", r));
        return { stop: "cancelled" };
      }
      if (r.ok) {
        finishStep({ kind: "done", promptVersion: r.promptVersion, usage: r.usage, amount: r.amount });
        if (step.accept(r.result)) keep(r);
        return { kind: "result", r };
      }

      finishStep(failedStep(r));
      const seconds = r.code in WAIT_SECONDS ? (r.retryAfter ?? WAIT_SECONDS[r.code]) : undefined;
      const reason = r.code === "IN_FLIGHT_LIMIT" ? "turn" : "load";
      if (seconds === undefined || waitsLeft[reason] <= 0) {
        if (r.code === "BUDGET_EXCEEDED") server.refresh();
        if (isConnectionCode(r.code)) connectivity.markFailed();
        return { kind: "result", r };
      }
      if (records.aiOffNow(job)) continue;
      waitsLeft[reason] -= 1;
      await (reason === "turn" ? waitForTurn : pause)(job, Math.min(LONGEST_WAIT_SECONDS, Math.max(1, seconds)));
      // The outline, too, must not keep a heading that was marked during the wait.
      if (!controller.signal.aborted) ({ input, contentHash } = await withOutline(step.inputAgain?.() ?? step.input));
    }
  }

  /** Writes a running step, and answers the way to finish it. */
  function beginStep(step: Parameters<typeof startJobStep>[1]) {
    const { id } = startJobStep(db(), step, core.clock());
    records.emit("jobs");
    return (outcome: StepOutcome) => {
      finishJobStep(db(), id, outcome, core.clock());
      records.emit("jobs");
    };
  }

  async function pause(job: LiveJob, seconds: number) {
    const wake = new AbortController();
    job.wakes.add(wake);
    await wait(seconds * 1000, job.controller.signal, wake.signal);
    job.wakes.delete(wake);
  }

  /** The one wait that the teacher is told of. The job runs again when the last of its calls has stopped waiting. */
  async function waitForTurn(job: LiveJob, seconds: number) {
    job.waiting += 1;
    records.setStatus(job, "waiting_turn", { waitSeconds: seconds });
    await pause(job, seconds);
    job.waiting -= 1;
    // A service that failed meanwhile has ended the job, and so it stays.
    if (job.waiting === 0 && job.running) records.setStatus(job, "running");
  }

  return callOnce;
}

/** What a call that was not seen through has cost all the same. */
function stepOutcome<Kind extends StepOutcome["kind"]>(kind: Kind, result: SkillCallResult) {
  return result.ok || result.billed ? { kind, billed: true, usage: result.usage, amount: result.amount } : { kind };
}

function failedStep(failure: SkillCallFailure): StepOutcome {
  const { code, billed, usage, amount } = failure;
  if (!isBackendErrorCode(code)) return stepOutcome("interrupted", failure);
  return { kind: "error", errorCode: code, billed, usage, amount: billed ? amount : null };
}
