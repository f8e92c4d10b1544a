/** One answer while it is being written: what has arrived of it, and its ways to the interface and into the store. */
import { ANSWER_MAX_BLOCKS, type AssistantBlock } from "#core/assistant/blocks.ts";
import { appendStreamEvent } from "#core/assistant/merge.ts";
import type { PrefillCard } from "#core/assistant/prefill-card.ts";
import type { AssistantStreamEvent, ReplyEvent } from "#core/assistant/stream.ts";
import { findMessageByCallId, type MessagePatch, updateMessage } from "#data/assistant/messages.ts";
import type { AppCore } from "../../host/app-core.ts";
import { type DiagEntry, recordDiag } from "../../host/diagnostics.ts";
import { forwardStreamEvent } from "./stream-events.ts";

export interface LiveAnswerNeeds {
  core: AppCore;
  /** Holds a card against the curriculum; null refuses it. */
  prefillCard(card: PrefillCard): PrefillCard | null;
}

type Address = { callId: string; conversationId: number; projectId: string | null };

export function LiveAnswer({ core, prefillCard }: LiveAnswerNeeds, address: Address) {
  const { callId, conversationId } = address;
  const controller = new AbortController();
  let blocks: AssistantBlock[] = [];
  let refused = 0;

  const forward = (event: AssistantStreamEvent) => forwardStreamEvent(core, { callId, conversationId, event });
  const record = (step: string, details: Pick<DiagEntry, "code" | "error">) =>
    recordDiag(core, { area: "chat", step, jobId: callId, ...details });

  function merge(event: ReplyEvent) {
    // What lies beyond the cap is gathered only to be counted at the end.
    if (blocks.length <= ANSWER_MAX_BLOCKS) forward(event);
    blocks = appendStreamEvent(blocks, event, Infinity);
  }

  function takeCard(proposed: PrefillCard) {
    const card = prefillCard(proposed);
    if (card) return merge({ type: "block", block: { kind: "card", card } });
    refused += 1;
    // The card stood between two lines, which must not run together.
    const last = blocks.at(-1);
    if (last?.kind === "text" && !last.text.endsWith("\n")) merge({ type: "delta", text: "\n" });
  }

  return {
    ...address,
    controller,
    forward,
    record,
    arrived: () => ({ blocks, refused }),
    take(event: ReplyEvent) {
      const card = event.type === "block" && event.block.kind === "card" ? event.block.card : undefined;
      if (card?.command === "prefill_setup") takeCard(card);
      else merge(event);
    },
    /** A conversation that was deleted meanwhile swallows the write, and no failure ends the answer. */
    save(patch: MessagePatch) {
      try {
        const message = findMessageByCallId(core.store.db(), callId);
        if (message) updateMessage(core.store.db(), message.id, patch);
      } catch (error) {
        record("save", { error });
      }
    },
  };
}
export type LiveAnswer = ReturnType<typeof LiveAnswer>;
