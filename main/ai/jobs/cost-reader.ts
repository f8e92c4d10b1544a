/**
 * Fills in what a job cost. The backend books a call some time after it ended, so an amount is first provisional, and
 * final once every billed step is booked or the time for it is over. What is not final right after its job is left to a
 * backfill: at the start, when the connection returns, and when that time is over.
 */
import type { ArtifactKind } from "#core/artifact/record.ts";
import { readJobWithSteps } from "#data/ai/job-steps.ts";
import { findArtifact, listArtifactsAwaitingCost, setArtifactLastJob } from "#data/artifact/records.ts";
import { listVersions, setVersionJob } from "#data/artifact/versions.ts";
import type { AppCore } from "../../host/app-core.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import type { Token } from "../backend/client.ts";
import { isConnectionCode } from "../backend/replies.ts";
import { type AiClient, accountToken } from "../client.ts";
import type { ServerState } from "../server-state.ts";
import type { JobRecords } from "./live-job.ts";
import type { Wait } from "./wait.ts";

export const PAUSES_BEFORE_READS_MS = [500, 1000, 2000, 4000];
/** No call is booked later than this after its job last changed. */
const BOOKING_MS = 190_000;
/** A planned backfill must not come a moment too early. */
const BACKFILL_MARGIN_MS = 1000;
const ARTIFACTS_PER_BACKFILL = 20;

type JobRef = { artifactId: string; jobId: string; kind: ArtifactKind };
/** `due`: from when the cost counts as final, in milliseconds since the epoch. */
type Reading = { state: "final" | "offline" } | { state: "pending"; due: number };

interface CostNeeds {
  core: AppCore;
  client: Pick<AiClient, "jobUsage">;
  server: Pick<ServerState, "refreshUsage">;
  wait: Wait;
  emitFor: JobRecords["emitFor"];
  isLive(jobId: string): boolean;
}

export function CostReader({ core, client, server, wait, emitFor, isLive }: CostNeeds) {
  const { db } = core.store;
  const now = () => core.clock().getTime();
  let running: Promise<number> | undefined;
  /** `due` is 0 once the plan waits no longer. */
  let plan: { due: number; cancel: AbortController; done: Promise<unknown> } | undefined;

  async function readOnce(ref: JobRef, token: Token): Promise<Reading> {
    const reply = await client.jobUsage(token, ref.jobId);
    const stored = readJobWithSteps(db(), ref.jobId);
    if (!stored) return { state: "final" };
    const due = Date.parse(stored.job.updatedAt) + BOOKING_MS;
    if (!reply.ok) return isConnectionCode(reply.code) ? { state: "offline" } : { state: "pending", due };
    const { calls, amount } = reply.data;
    const final = calls >= stored.steps.filter((step) => step.billed).length || now() >= due;
    if (final || calls > 0) writeAmount(ref, amount, final);
    return final ? { state: "final" } : { state: "pending", due };
  }

  function writeAmount({ artifactId, jobId, kind }: JobRef, amount: string, final: boolean) {
    const last = findArtifact(db(), artifactId)?.lastJob;
    if (last?.jobId === jobId) {
      const { costFinal, waitSeconds, ...kept } = last;
      setArtifactLastJob(db(), artifactId, { ...kept, amount, ...(!final && { costFinal: false }) }, core.clock());
    }
    if (final) {
      const made = listVersions(db(), artifactId).filter((version) => version.jobId === jobId);
      for (const version of made) setVersionJob(db(), version.id, { jobId, amount });
    }
    emitFor(kind, "jobs");
    server.refreshUsage();
  }

  async function backfill() {
    const token = accountToken(core);
    if (token === null) return 0;
    let completed = 0;
    let latestDue = 0;
    try {
      for (const { id, kind, lastJob } of listArtifactsAwaitingCost(db(), ARTIFACTS_PER_BACKFILL)) {
        if (!lastJob || isLive(lastJob.jobId)) continue;
        const reading = await readOnce({ artifactId: id, jobId: lastJob.jobId, kind }, token);
        if (reading.state === "offline") return completed;
        if (reading.state === "pending") latestDue = Math.max(latestDue, reading.due);
        else completed += 1;
      }
    } catch (error) {
      recordDiag(core, { area: "cost", step: "backfill", error });
    }
    planBackfill(latestDue);
    return completed;
  }

  /** Answers how many costs became final. A pass that runs already is shared. */
  function backfillCosts() {
    running ??= backfill().finally(() => {
      running = undefined;
    });
    return running;
  }

  /** There is one plan, for the latest time asked for: that pass completes the earlier costs too. */
  function planBackfill(due: number) {
    if (due <= Math.max(plan?.due ?? 0, now())) return;
    plan?.cancel.abort();
    const cancel = new AbortController();
    const done = wait(due + BACKFILL_MARGIN_MS - now(), cancel.signal).then(async () => {
      if (cancel.signal.aborted) return;
      planned.due = 0;
      // A pass that began before the time would take these costs for pending.
      await running;
      await backfillCosts();
    });
    const planned = { due, cancel, done };
    plan = planned;
  }

  return {
    planBackfill,
    backfillCosts,
    /** Reads right after a job. Answers the due time of a cost that is still pending, otherwise null. */
    async readCost(ref: JobRef, { called, signal }: { called: boolean; signal: AbortSignal }, token: Token) {
      let due: number | null = null;
      try {
        for (const pause of PAUSES_BEFORE_READS_MS) {
          if (called) await wait(pause, signal);
          if (signal.aborted) return null;
          const reading = await readOnce(ref, token);
          if (reading.state !== "pending") return null;
          due = reading.due;
        }
        return due;
      } catch (error) {
        recordDiag(core, { area: "cost", step: "read", jobId: ref.jobId, error });
        return null;
      }
    },
    /** Resolves when the planned passes have run, also those that were planned meanwhile. */
    async settle() {
      let awaited: typeof plan;
      while (awaited !== plan) {
        awaited = plan;
        await awaited?.done;
      }
    },
    async stop() {
      // A pass that has begun may plan another.
      while (plan) {
        const { cancel, done } = plan;
        plan = undefined;
        cancel.abort();
        await done;
      }
    },
  };
}
