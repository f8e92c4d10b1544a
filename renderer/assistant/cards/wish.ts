/** The teacher's words that a card passes on as the note for its test, plan or deck. */
import type { MessageBlock, MessageView } from "#core/assistant/conversation.ts";

type Said = Pick<MessageView, "role" | "text" | "blocks" | "ran">;

/** What an answer offers to write, apart from details such as the length or the number of codes. */
function offeredWork(blocks: readonly MessageBlock[]) {
  const card = blocks.find((block) => block.kind === "card")?.card;
  if (card?.command !== "prefill_setup") return undefined;
  const part = card.kind === "exam" ? card.chapters : card.scope;
  return JSON.stringify([card.kind, card.prefill.mon, card.prefill.lop, part]);
}

/**
 * The wish that `answer` meets, a message to a line. It began before her last message where the assistant asked back,
 * or where she corrected a card for the same work instead of running it.
 */
export function wishBehind(answer: readonly MessageBlock[], earlier: readonly Said[]) {
  const work = offeredWork(answer);
  const leadsOn = ({ role, blocks, ran }: Said) =>
    role === "user" ||
    blocks.some(({ kind }) => kind === "hoi") ||
    (work !== undefined && ran.length === 0 && offeredWork(blocks) === work);
  return earlier
    .slice(earlier.findLastIndex((message) => !leadsOn(message)) + 1)
    .flatMap(({ role, text }) => (role === "user" ? [text] : []))
    .join("\n");
}
