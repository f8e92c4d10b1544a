/** The earlier turns that go with a question. */
import { AssistantBlock } from "#core/assistant/blocks.ts";
import { HISTORY_MAX_TURNS, HISTORY_TURN_MAX, type HistoryTurn } from "#core/assistant/input.ts";
import { isBlank, truncateAtBreak } from "#core/base/plain-text.ts";
import { citedBlockIds } from "#core/documents/citation-markers.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";
import type { LockedAmong } from "../facts.ts";

type Earlier = Pick<MessageRecord, "role" | "text" | "sentBlocks" | "blocks">;

/** Ends a turn that was cut. The prompt quotes it. */
const CUT_MARK = "\n[App đã cắt phần sau của tin này vì quá dài.]";

export const spokenTurns = <Message extends Earlier>(messages: readonly Message[]) =>
  messages.filter(
    (message): message is Message & Pick<HistoryTurn, "role"> =>
      (message.role === "user" || message.role === "assistant") && !isBlank(message.text),
  );

/**
 * The last turns. The newest file and the newest long answer take several where there is room: either is changed, or
 * made into a file, by writing all of it again.
 */
export function historyTurns(messages: readonly Earlier[]): HistoryTurn[] {
  const last = spokenTurns(messages).slice(-HISTORY_MAX_TURNS);
  const whole = [
    last.findLast(({ blocks }) => blocks.some((block) => AssistantBlock.safeParse(block).data?.kind === "tep")),
    last.findLast(({ role, text }) => role === "assistant" && text.length > HISTORY_TURN_MAX),
  ];
  const turns: HistoryTurn[] = [];
  for (const message of last.toReversed()) {
    // What was said since keeps its turns, and so does the question before: no history opens with an answer.
    const room = whole.includes(message) ? Math.max(1, HISTORY_MAX_TURNS - turns.length - 1) : 1;
    turns.unshift(...inTurns(message.text, room).map((text) => ({ role: message.role, text })));
  }
  return turns.slice(-HISTORY_MAX_TURNS);
}

function inTurns(text: string, turns: number): string[] {
  if (text.length <= HISTORY_TURN_MAX) return [text];
  if (turns === 1) return [truncateAtBreak(text, HISTORY_TURN_MAX - CUT_MARK.length, ["\n", " "]) + CUT_MARK];
  // Turns of one speaker are read with an empty line between them.
  const first = truncateAtBreak(text, HISTORY_TURN_MAX, ["\n\n", "\n", " "]);
  const rest = text.slice(first.length).replace(/^\n+/, "");
  return rest === "" ? [first] : [first, ...inTurns(rest, turns - 1)];
}

const seenBy = ({ role, text, sentBlocks }: Earlier) =>
  role === "assistant" ? [...(sentBlocks ?? []), ...citedBlockIds(text)] : [];

/** An answer has also seen what the last turns before it had seen, since they went with its question. */
export const seenInHistory = (messages: readonly Earlier[]) => [
  ...new Set(spokenTurns(messages).slice(-HISTORY_MAX_TURNS).flatMap(seenBy)),
];

/** An answer may repeat whatever it was sent. Once a block is locked, the answers that saw it must not carry it to the AI. */
export function withoutLockedAnswers<Message extends Earlier>(messages: readonly Message[], lockedAmong: LockedAmong) {
  const reliedOn = messages.map(seenBy);
  const locked = lockedAmong([...new Set(reliedOn.flat())]);
  return messages.filter((_, index) => !reliedOn[index]!.some((id) => locked.has(id)));
}
