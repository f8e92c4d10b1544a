/** The earlier turns that go with a question. */
import type { DatabaseSync } from "node:sqlite";
import { AssistantBlock } from "#core/assistant/blocks.ts";
import { HISTORY_MAX_TURNS, HISTORY_TURN_MAX, type HistoryTurn } from "#core/assistant/input.ts";
import { isBlank, truncateAtBreak } from "#core/base/plain-text.ts";
import { citedBlockIds } from "#core/documents/citation-markers.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";
import { lastMarkIn } from "#data/documents/exclusions.ts";
import type { LockedAmong } from "../facts.ts";

type Earlier = Pick<MessageRecord, "role" | "text" | "sentBlocks" | "blocks" | "createdAt">;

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

/** Some stored answers name page 0 of a document, which no document has, for its overview. */
const OVERVIEW = /:p0:b0$/;
const reliedOn = ({ role, text, sentBlocks }: Earlier) =>
  role === "assistant" ? [...(sentBlocks ?? []), ...citedBlockIds(text)].filter((id) => !OVERVIEW.test(id)) : [];

/**
 * An answer may repeat what it was sent, and a later one may repeat that answer. Once a block is locked, neither must
 * carry it to the AI; what was asked after the last mark has not seen it.
 */
export function withoutLockedAnswers<Message extends Earlier>(
  db: DatabaseSync,
  messages: readonly Message[],
  lockedAmong: LockedAmong,
) {
  const locked = lockedAmong([...new Set(messages.flatMap(reliedOn))]);
  const lastMark = lastMarkIn(db, [...locked].map(documentIdOf));
  const isLocked = (message: Message) => reliedOn(message).some((id) => locked.has(id));
  const first = messages.findIndex(isLocked);
  return messages.filter(
    (message, at) =>
      message.role !== "assistant" || first < 0 || at < first || (message.createdAt > lastMark && !isLocked(message)),
  );
}
