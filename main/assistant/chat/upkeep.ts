/** Keeps the stored answers in order: those that an exit cut off, those that are too old, those whose cost is unknown. */
import { isChatRetentionKnown } from "#data/app/machine-settings.ts";
import { purgeChatBefore } from "#data/assistant/conversations.ts";
import { findMessageByCallId, listMessagesAwaitingCost, updateMessage } from "#data/assistant/messages.ts";
import { isConnectionCode } from "../../ai/backend/replies.ts";
import { type AiClient, accountToken } from "../../ai/client.ts";
import { PAUSES_BEFORE_READS_MS } from "../../ai/jobs/cost-reader.ts";
import type { Wait } from "../../ai/jobs/wait.ts";
import type { ServerState } from "../../ai/server-state.ts";
import type { AppCore } from "../../host/app-core.ts";
import { recordDiag } from "../../host/diagnostics.ts";

const DAY_MS = 86_400_000;
/** How many of the newest answers without an amount are looked at, and for how many the backend is asked at a time. */
const INTERRUPTED_WINDOW = 500;
const BACKFILL_WINDOW = 100;
const ANSWERS_PER_BACKFILL = 20;

interface UpkeepNeeds {
  core: AppCore;
  client: Pick<AiClient, "jobUsage">;
  server: Pick<ServerState, "refreshUsage">;
  wait: Wait;
  isLive(callId: string): boolean;
}

export function Upkeep({ core, client, server, wait, isLive }: UpkeepNeeds) {
  const { db } = core.store;
  const backfills = new Map<AbortController, Promise<number>>();
  let sweep: Promise<number> | undefined;

  const awaitingCost = (limit: number) =>
    listMessagesAwaitingCost(db(), limit).filter(({ callId }) => !isLive(callId!));

  /** "unreachable": asking again is of no use for now. Without an account nothing is asked. */
  async function readAmount(callId: string, signal: AbortSignal) {
    const token = accountToken(core);
    if (token === null || signal.aborted) return "unreachable";
    const reply = await client.jobUsage(token, callId);
    if (signal.aborted || (!reply.ok && isConnectionCode(reply.code))) return "unreachable";
    if (!reply.ok || reply.data.calls === 0) return "unbooked";
    const message = findMessageByCallId(db(), callId);
    if (!message || message.amount !== null) return "needless";
    const { inputTokens, outputTokens, cacheWriteTokens, cacheReadTokens, amount } = reply.data;
    updateMessage(db(), message.id, {
      usage: { inputTokens, outputTokens, cacheWriteTokens, cacheReadTokens },
      amount,
    });
    return "written";
  }

  /** Runs `work` where `stopBackfills` finds it; answers how many amounts it wrote. */
  function backfill(
    work: (read: (callId: string) => ReturnType<typeof readAmount>, signal: AbortSignal) => Promise<void>,
    jobId?: string,
  ) {
    const controller = new AbortController();
    let written = 0;
    async function read(callId: string) {
      const reading = await readAmount(callId, controller.signal);
      if (reading === "written") written += 1;
      return reading;
    }
    const done = work(read, controller.signal)
      .catch((error) => recordDiag(core, { area: "chat", step: "backfill", jobId, error }))
      .then(() => {
        backfills.delete(controller);
        if (written > 0) {
          core.emit("conversation");
          server.refreshUsage();
        }
        return written;
      });
    backfills.set(controller, done);
    return done;
  }

  return {
    /** An answer with no sign of an end, and no run, was being written when the application last ended. */
    markInterrupted() {
      const cutOff = awaitingCost(INTERRUPTED_WINDOW).filter(
        ({ usage, stopped, errorCode }) => !usage && !stopped && !errorCode,
      );
      for (const { id } of cutOff) updateMessage(db(), id, { errorCode: "CONNECTION_LOST" });
      if (cutOff.length > 0) core.emit("conversation");
      return cutOff.length;
    },

    cleanupRetention() {
      const days = core.machineSettings().chatRetentionDays;
      // Settings that could not be read fall back to a default, which the teacher never chose.
      if (days === null || !isChatRetentionKnown(core.paths.machineSettingsFile))
        return { messages: 0, conversations: 0 };
      const deleted = purgeChatBefore(db(), new Date(core.clock().getTime() - days * DAY_MS));
      if (deleted.messages + deleted.conversations > 0) core.emit("conversation");
      return deleted;
    },

    backfillUsage: (callId: string) =>
      backfill(async (read, signal) => {
        for (const pause of PAUSES_BEFORE_READS_MS) {
          await wait(pause, signal);
          if ((await read(callId)) !== "unbooked") return;
        }
      }, callId),

    /** Of the answers that were stopped or lost. A pass that runs already is shared. */
    backfillAmounts() {
      sweep ??= backfill(async (read) => {
        const cutShort = awaitingCost(BACKFILL_WINDOW).filter(
          ({ stopped, errorCode }) => stopped || errorCode === "CONNECTION_LOST",
        );
        for (const { callId } of cutShort.slice(0, ANSWERS_PER_BACKFILL)) {
          if ((await read(callId!)) === "unreachable") return;
        }
      }).finally(() => {
        sweep = undefined;
      });
      return sweep;
    },

    async stopBackfills() {
      for (const controller of backfills.keys()) controller.abort();
      await Promise.all(backfills.values());
    },
  };
}
