/** How an answer ends. Whatever the outcome, its message is written, then one last event is sent, then the change is told. */
import type { AssistantStreamEvent, BackendStreamEvent, ReplyEvent } from "#core/assistant/stream.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { MESSAGE_TEXT_MAX, type MessagePatch } from "#data/assistant/messages.ts";
import type { StreamOutcome } from "../../ai/backend/replies.ts";
import type { Connectivity } from "../../ai/connectivity.ts";
import type { ServerState } from "../../ai/server-state.ts";
import type { AppCore } from "../../host/app-core.ts";
import { blocksToText } from "../plain-text.ts";
import { finalBlocks } from "./final-blocks.ts";
import type { LiveAnswer } from "./live-answer.ts";
import type { ChatRequest } from "./request.ts";

export type LastEvent = Exclude<BackendStreamEvent, ReplyEvent>;

export type Outcome =
  | { kind: "finished"; event: LastEvent }
  | Exclude<StreamOutcome, { kind: "finished" }>
  | { kind: "refused"; code: "PROJECT_AI_OFF"; params?: undefined; retryAfter?: undefined; transport?: undefined };

export interface EndingNeeds {
  core: AppCore;
  server: Pick<ServerState, "refresh">;
  connectivity: Pick<Connectivity, "markFailed">;
  onAnswered?(): void;
  /** The backend books a stopped call a little later. */
  onStopped(callId: string): void;
}

/** A code in the log has two digits for a count. */
const LOGGED_COUNT_MAX = 99;

export function Ending({ core, server, connectivity, onAnswered, onStopped }: EndingNeeds) {
  /** When it cannot be told what was locked meanwhile, no block is citable. */
  function stillCitable(answer: LiveAnswer, { citable }: ChatRequest) {
    try {
      return citable();
    } catch (error) {
      answer.record("locked", { error });
      return new Map<string, string>();
    }
  }

  function conclude(answer: LiveAnswer, outcome: Outcome, request: ChatRequest): Conclusion {
    if (outcome.kind === "refused") {
      const { code, params } = outcome;
      return [{ errorCode: code }, { type: "error", code, ...(params && { params }), billed: false }];
    }
    const event = outcome.kind === "finished" ? outcome.event : undefined;
    const { blocks: streamed, refused } = answer.arrived();
    const complete = event?.type === "done" && event.stop === "end";
    const { blocks, beyondCap } = finalBlocks(streamed, stillCitable(answer, request), complete);
    const content = { text: truncateText(blocksToText(blocks), MESSAGE_TEXT_MAX), blocks };

    if (!event)
      return outcome.kind === "aborted" ? [{ ...content, stopped: true }, { type: "stopped" }] : lost(content);
    const cost = { usage: event.usage ?? null, amount: event.amount ?? null };
    if (event.type === "error") {
      const { code } = event;
      return [
        { ...content, ...cost, errorCode: code },
        { type: "error", code, billed: cost.usage !== null },
      ];
    }

    const { stop, usage, amount } = event;
    recordCount(answer, "dropped", "DROPPED", event.dropped + beyondCap);
    recordCount(answer, "card_refused", "REFUSED", refused);
    const dropped = event.dropped + beyondCap + refused;
    const notice = dropped > 0 ? [{ kind: "notice", code: "CONTRACT_MISMATCH", count: dropped }] : [];
    return [
      { ...content, ...cost, blocks: [...blocks, ...notice] },
      { type: "done", stop, dropped, usage, amount },
    ];
  }

  function takeConsequences({ callId }: LiveAnswer, outcome: Outcome) {
    if (outcome.kind === "aborted") onStopped(callId);
    else if (outcome.kind === "finished") {
      if (outcome.event.usage) server.refresh();
      if (outcome.event.type === "done") onAnswered?.();
    } else {
      if (outcome.transport) connectivity.markFailed();
      if (outcome.kind === "refused" && outcome.code === "BUDGET_EXCEEDED") server.refresh();
    }
  }

  return function endAnswer(answer: LiveAnswer, outcome: Outcome, request: ChatRequest) {
    let [patch, event] = lost();
    try {
      [patch, event] = conclude(answer, outcome, request);
    } finally {
      // Also after a fault of our own: without its last event the interface would wait for ever.
      answer.save(patch);
      answer.forward(event);
      core.emit("conversation");
    }
    takeConsequences(answer, outcome);
  };
}

/** What is stored, and what the interface is told. */
type Conclusion = [patch: MessagePatch, event: AssistantStreamEvent];

/** The call may have reached the model, so it counts as billed. */
const lost = (content?: MessagePatch): Conclusion => [
  { ...content, errorCode: "CONNECTION_LOST" },
  { type: "error", code: "CONNECTION_LOST", billed: true },
];

function recordCount(answer: LiveAnswer, step: string, word: string, count: number) {
  if (count > 0) answer.record(step, { code: `${word}_${Math.min(count, LOGGED_COUNT_MAX)}` });
}
