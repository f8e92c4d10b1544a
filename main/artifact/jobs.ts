/**
 * How a job on an exam, a lesson plan or a deck is priced, started and ended. Whatever can be refused is refused before
 * the job has a row; from then on, its row and the artifact's record of it are the only messengers.
 */
import type { CostEstimateRequest } from "#core/ai/backend.ts";
import type { JobIssue } from "#core/artifact/record.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { insertJob } from "#data/ai/jobs.ts";
import { type AiClient, aiToken, checkAiSource } from "../ai/client.ts";
import type { Connectivity } from "../ai/connectivity.ts";
import type { JobKit } from "../ai/job-kit.ts";
import type { CallStep } from "../ai/jobs/call-once.ts";
import { type JobStart, type LiveJob, pickJobNonce } from "../ai/jobs/live-job.ts";
import type { AppCore } from "../host/app-core.ts";
import { recordDiag } from "../host/diagnostics.ts";
import { checkWritable, type EditRef, type LoadedVersion, teacherActor } from "./versions.ts";

export interface JobNeeds {
  core: AppCore;
  client: AiClient;
  connectivity: Connectivity;
  kit: JobKit;
}

export type JobRequest = EditRef & { regenerate: boolean; retry?: boolean };

/** Why a job ends without its whole result. `failedSkill` names the skill whose call failed. */
export type JobStop = { stop: "cancelled" } | { stop: "error"; issue: JobIssue; failedSkill?: string };

/** What came of one call. `promptVersion` is null for an answer from the cache; `failed` is an error's code. */
export type Reply<Answer> = { answer: Answer; promptVersion: string | null } | { failed: string } | JobStop;

export interface JobRun {
  job: LiveJob;
  /** What the run is at, for the diagnostics log. */
  stage: string;
  ask<Answer>(step: CallStep<Answer>): Promise<Reply<Answer>>;
}

export const errorStop = (code: string, failedSkill?: string): JobStop => ({
  stop: "error",
  issue: { kind: "error", code },
  failedSkill,
});

/** The two stops that are the teacher's own doing. */
export function jobStopReason(stop: JobStop) {
  if (stop.stop === "cancelled") return "cancelled";
  return stop.issue.kind === "error" && stop.issue.code === "PROJECT_AI_OFF" ? "ai_off" : null;
}

/** An estimate may be asked for any version, and in an archived project. */
export function checkEstimable({ artifact, project }: Pick<LoadedVersion, "artifact" | "project">) {
  if (artifact.isSample) throw new CodedError("SAMPLE_ARTIFACT");
  if (project.aiOff) throw new CodedError("PROJECT_AI_OFF");
}

export function checkStartable(latest: LoadedVersion, request: EditRef) {
  if (latest.artifact.isSample) throw new CodedError("SAMPLE_ARTIFACT");
  checkWritable(latest, request);
  if (latest.project.aiOff) throw new CodedError("PROJECT_AI_OFF");
}

export async function estimateSteps(
  { core, client }: Pick<JobNeeds, "core" | "client">,
  steps: CostEstimateRequest["steps"],
) {
  checkAiSource(core);
  const reply = await client.estimate(aiToken(core), { steps });
  if (!reply.ok) throw new CodedError(reply.code, reply.params, reply.retryAfter);
  return reply.data;
}

export function checkOnline({ core, connectivity }: Pick<JobNeeds, "core" | "connectivity">) {
  checkAiSource(core);
  if (!connectivity.online()) throw new CodedError("CONNECTION_FAILED");
}

interface JobChoice extends Pick<JobStart, "jobKind" | "regenerate" | "asLastJob"> {
  retry?: boolean;
}

/** Answers at once, while `work` goes on in the background. It resolves to null when the job has done all it should. */
export function launchJob(
  { core, connectivity, kit }: JobNeeds,
  { id: artifactId, projectId, kind, lastJob }: LoadedVersion["artifact"],
  { jobKind, regenerate, retry = false, asLastJob = true }: JobChoice,
  work: (run: JobRun) => Promise<JobStop | null>,
) {
  if (kit.runningFor(artifactId)) throw new CodedError("JOB_RUNNING");
  checkOnline({ core, connectivity });
  const token = aiToken(core);
  const { id: jobId } = insertJob(
    core.store.db(),
    { projectId, kind: jobKind, artifactKind: kind },
    teacherActor(core),
  );
  const nonce = pickJobNonce({ jobId, artifactId, regenerate, retry, last: asLastJob ? lastJob : null });
  const job = kit.begin({ jobId, artifactId, projectId, kind, jobKind, regenerate, nonce, asLastJob });

  const run: JobRun = {
    job,
    stage: "start",
    async ask(step) {
      const outcome = await kit.callOnce(job, token, step);
      if ("stop" in outcome) return outcome;
      if (outcome.kind === "cached") return { answer: outcome.result, promptVersion: null };
      const { r } = outcome;
      return r.ok ? { answer: r.result, promptVersion: r.promptVersion } : { failed: r.code };
    },
  };
  const report = (error: unknown) => recordDiag(core, { area: kind, step: run.stage, jobId, error });

  function end(stop: JobStop | null) {
    run.stage = "end";
    if (stop?.stop === "error") kit.end(job, "error", stop.issue, stop.failedSkill);
    else kit.end(job, stop ? "cancelled" : "done", null);
  }

  job.done = work(run)
    .then(end)
    .catch((error) => {
      report(error);
      end(errorStop("INTERNAL_ERROR"));
    })
    .catch(report)
    .then(() => kit.finishRun(job, token))
    .catch(report);
  return { jobId };
}
