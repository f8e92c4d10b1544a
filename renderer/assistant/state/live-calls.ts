/** The answers that arrive on the stream channel: one record a call, until the stored message takes over. */
import type { AssistantBlock } from "#core/assistant/blocks.ts";
import type { NoticeBlock } from "#core/assistant/conversation.ts";
import { appendStreamEvent } from "#core/assistant/merge.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import type { AssistantStreamEnvelope, AssistantStreamEvent, StopReason, WaitingCode } from "#core/assistant/stream.ts";
import type { ErrorReply } from "#core/base/errors.ts";

/** How the question was sent, and when (milliseconds since 1970). */
export type Ask = { kieu: AssistantMode; documents: boolean; deck: boolean; at: number };
export type Waiting = { code: WaitingCode; seconds: number };

export type LiveCall = {
  callId: string;
  conversationId: number;
  blocks: (AssistantBlock | NoticeBlock)[];
  status: "streaming" | "waiting" | "done" | "stopped" | "error";
  waiting: Waiting | null;
  error: (Pick<ErrorReply, "code" | "params"> & { billed: boolean }) | null;
  stop: StopReason | null;
  /** Absent for a call that this window did not start. */
  ask?: Ask;
};

const MAX_RECORDS = 40;

export const newLiveCall = (callId: string, conversationId: number): LiveCall => ({
  callId,
  conversationId,
  blocks: [],
  status: "streaming",
  waiting: null,
  error: null,
  stop: null,
});

export const isRunningCall = (call: LiveCall | null) => call?.status === "streaming" || call?.status === "waiting";
const isFinishedCall = (call: LiveCall) => !isRunningCall(call);

export function reduceStreamEvent(before: LiveCall, event: AssistantStreamEvent): LiveCall {
  const call = { ...before, waiting: null };
  switch (event.type) {
    case "delta":
    case "block": {
      const written = call.blocks.filter((block) => block.kind !== "notice");
      return { ...call, status: "streaming", blocks: appendStreamEvent(written, event) };
    }
    case "waiting":
      return { ...call, status: "waiting", waiting: { code: event.code, seconds: event.seconds } };
    case "done": {
      const notice: NoticeBlock = { kind: "notice", code: "CONTRACT_MISMATCH", count: event.dropped };
      const blocks = event.dropped > 0 ? [...call.blocks, notice] : call.blocks;
      return { ...call, status: "done", stop: event.stop, blocks };
    }
    case "stopped":
      return { ...call, status: "stopped" };
    case "error": {
      const { type: _, ...error } = event;
      return { ...call, status: "error", error };
    }
  }
}

export function LiveCalls() {
  /** In the order of their last events. */
  const records = new Map<string, LiveCall>();
  const latest = new Map<number, string>();

  function evict() {
    if (records.size <= MAX_RECORDS) return;
    const kept = new Set(latest.values());
    for (const call of records.values()) {
      if (records.size > MAX_RECORDS && isFinishedCall(call) && !kept.has(call.callId)) records.delete(call.callId);
    }
  }

  return {
    latestOf: (conversationId: number) => records.get(latest.get(conversationId) ?? "") ?? null,

    /** The first events of a call may have come before the news that it began. */
    begin(callId: string, conversationId: number, ask?: Ask) {
      const call = records.get(callId) ?? newLiveCall(callId, conversationId);
      records.set(callId, ask ? { ...call, ask } : call);
      latest.set(conversationId, callId);
    },

    /** True for the event that ends the call. */
    take({ callId, conversationId, event }: AssistantStreamEnvelope) {
      const before = records.get(callId) ?? newLiveCall(callId, conversationId);
      const after = reduceStreamEvent(before, event);
      records.delete(callId);
      records.set(callId, after);
      latest.set(conversationId, callId);
      evict();
      return isFinishedCall(after) && !isFinishedCall(before);
    },
  };
}
export type LiveCalls = ReturnType<typeof LiveCalls>;
