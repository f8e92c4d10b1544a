/**
 * The deck edits as the conversations see them: which are being answered, and which proposals still wait. This much is
 * there from the start, because after a restart an old card must read as expired before any deck was opened.
 */
import { findMessage } from "#data/assistant/messages.ts";
import type { JobKit } from "../../ai/job-kit.ts";
import type { LiveJob } from "../../ai/jobs/live-job.ts";
import type { AppCore } from "../../host/app-core.ts";
import type { DeckEditProposals } from "./proposals.ts";

/** The id of its job is the call id of its answer. */
export interface LiveDeckEdit {
  job: LiveJob;
  conversationId: number;
  messageId: number;
}

export function LiveDeckEdits({ core, kit, proposals }: { core: AppCore; kit: JobKit; proposals: DeckEditProposals }) {
  const live = new Map<string, LiveDeckEdit>();
  const stop = (callId: string) => live.has(callId) && kit.cancel(callId);
  return {
    add: (edit: LiveDeckEdit) => void live.set(edit.job.jobId, edit),
    remove: ({ job }: LiveDeckEdit) => void live.delete(job.jobId),

    liveCallId: (conversationId: number) =>
      [...live.values()].find((edit) => edit.conversationId === conversationId)?.job.jobId ?? null,

    /** False for a call that is no edit, or is being stopped already. */
    stop,

    async stopAll() {
      const jobs = [...live.values()].map(({ job }) => job);
      for (const { jobId } of jobs) stop(jobId);
      await Promise.allSettled(jobs.map(({ done }) => done));
    },

    waiting: (proposalId: string) => proposals.byId(proposalId) !== null,

    /** Drops the proposals whose cards went with their conversations. */
    prune() {
      const orphans = proposals.all().filter(({ messageId }) => !findMessage(core.store.db(), messageId));
      for (const { id } of orphans) proposals.drop(id);
      if (orphans.length > 0) core.emit("lessons");
    },
  };
}
export type LiveDeckEdits = ReturnType<typeof LiveDeckEdits>;
