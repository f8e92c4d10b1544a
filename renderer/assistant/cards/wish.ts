/** The teacher's words that a card passes on as the note for its test, plan or deck. */
import type { MessageView } from "#core/assistant/conversation.ts";
import { askQuestions, isPicked } from "../composer/use-ask-card.ts";

/** Her last message. Where that only picks choices on a question card, the wish stands in the one before. */
export function wishBehind(earlier: readonly Pick<MessageView, "role" | "text" | "blocks">[]): string {
  const at = earlier.findLastIndex(({ role }) => role === "user");
  const text = earlier[at]?.text ?? "";
  return isPicked(askQuestions(earlier[at - 1]?.blocks ?? []), text)
    ? `${wishBehind(earlier.slice(0, at))}\n${text}`
    : text;
}
