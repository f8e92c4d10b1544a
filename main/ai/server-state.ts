/** What the backend service last said of the account, so that screens and jobs need not ask, also after a restart. */
import { z } from "zod";
import { MonthlyUsage, PromptVersions } from "#core/ai/backend.ts";
import { findSkill } from "#core/ai/skills.ts";
import { MessageCostRange } from "#core/app/session.ts";
import { ASSISTANT_SKILL_ID } from "#core/assistant/input.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import { Timestamp } from "#core/base/values.ts";
import { readAppState, writeAppState } from "#data/app/state.ts";
import type { Token } from "./backend/client.ts";
import type { BackendReply } from "./backend/replies.ts";
import type { AiClient } from "./client.ts";
import type { Connectivity } from "./connectivity.ts";

const ServerRecord = z.object({
  usage: MonthlyUsage.nullable(),
  usageAt: Timestamp.nullable(),
  perMessage: MessageCostRange.nullable(),
  promptVersions: PromptVersions.nullable(),
});
type ServerRecord = z.infer<typeof ServerRecord>;

type ServerSnapshot = ServerRecord & { lastRefreshFailed: boolean };

const EMPTY: ServerRecord = { usage: null, usageAt: null, perMessage: null, promptVersions: null };

const ONE_MESSAGE = {
  steps: [{ skillId: ASSISTANT_SKILL_ID, calls: 1, tier: findSkill(ASSISTANT_SKILL_ID)!.defaultTier }],
};

interface ServerStateNeeds {
  client: Pick<AiClient, "usageMe" | "estimate" | "promptVersions">;
  token(): Token;
  /** Null: nothing is taken from an earlier run, and nothing kept for a later one. */
  appStateFile: string | null;
  emit(topic: ChangeTopic): void;
  clock(): Date;
  connectivity: Pick<Connectivity, "markFailed" | "markOk">;
}

export function ServerState({ client, token, appStateFile, emit, clock, connectivity }: ServerStateNeeds) {
  let record = ServerRecord.safeParse(appStateFile && readAppState(appStateFile).server).data ?? EMPTY;
  // Figures from the disk are stale until a read succeeds.
  let lastRefreshFailed = record.usage !== null;
  /** A reply to a read from before the last `clear` is of an account that is gone. */
  let clears = 0;

  function save(server: ServerRecord | null) {
    try {
      if (appStateFile) writeAppState(appStateFile, { server });
    } catch {
      // What is in memory stays right, and the next start asks anew.
    }
  }

  /** Takes in the outcome of a read of the usage, and of the reads that went with it. */
  function take(usage: BackendReply<MonthlyUsage>, others: BackendReply<unknown>[] = []) {
    if (usage.ok) record = { ...record, usage: usage.data, usageAt: clock().toISOString() };
    lastRefreshFailed = !usage.ok;
    // A refusal too proves that the backend is there.
    if ([usage, ...others].some((reply) => !reply.ok && reply.transport)) connectivity.markFailed();
    else connectivity.markOk();
    save(record);
  }

  return {
    snapshot: (): ServerSnapshot => ({ ...record, lastRefreshFailed }),
    /** Reads everything anew; what cannot be read stays as it was. */
    async refresh() {
      const [account, clearsBefore] = [token(), clears];
      if (account === null) return { refreshed: false };
      const [versions, usage, estimate] = await Promise.all([
        client.promptVersions(account),
        client.usageMe(account),
        client.estimate(account, ONE_MESSAGE),
      ]);
      const current = clears === clearsBefore;
      if (current) {
        if (versions.ok) record = { ...record, promptVersions: versions.data };
        if (estimate.ok) record = { ...record, perMessage: { lower: estimate.data.lower, upper: estimate.data.upper } };
        take(usage, [versions, estimate]);
      }
      emit("session");
      emit("usage");
      return { refreshed: current && usage.ok };
    },
    async refreshUsage() {
      const [account, clearsBefore] = [token(), clears];
      if (account === null) return;
      const usage = await client.usageMe(account);
      if (clears !== clearsBefore) return;
      take(usage);
      emit("usage");
    },
    clear() {
      clears += 1;
      record = EMPTY;
      lastRefreshFailed = false;
      save(null);
    },
  };
}
export type ServerState = ReturnType<typeof ServerState>;
