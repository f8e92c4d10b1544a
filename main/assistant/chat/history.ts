/** The earlier turns that go with a question. */
import { HISTORY_MAX_TURNS, HISTORY_TURN_MAX, type HistoryTurn } from "#core/assistant/input.ts";
import { isBlank, truncateText } from "#core/base/plain-text.ts";
import { citedBlockIds } from "#core/documents/citation-markers.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";

type Earlier = Pick<MessageRecord, "role" | "text" | "sentBlocks">;

export const historyTurns = (messages: readonly Earlier[]): HistoryTurn[] =>
  messages
    .flatMap(({ role, text }) => ((role === "user" || role === "assistant") && !isBlank(text) ? { role, text } : []))
    .slice(-HISTORY_MAX_TURNS)
    .map(({ role, text }) => ({ role, text: truncateText(text, HISTORY_TURN_MAX) }));

/** An answer may repeat whatever it was sent. Once a block is locked, the answers that saw it must not carry it to the AI. */
export function withoutLockedAnswers<Message extends Earlier>(
  messages: readonly Message[],
  lockedAmong: (blockIds: string[]) => ReadonlySet<string>,
) {
  const reliedOn = messages.map(({ role, text, sentBlocks }) =>
    role === "assistant" ? [...(sentBlocks ?? []), ...citedBlockIds(text)] : [],
  );
  const locked = lockedAmong([...new Set(reliedOn.flat())]);
  return messages.filter((_, index) => !reliedOn[index]!.some((id) => locked.has(id)));
}
