/** What the made-up assistant says, as the text that a model would write. */
import type { ChatInput } from "#core/assistant/input.ts";
import { chore } from "./chores.ts";
import { conversation } from "./conversation.ts";
import { ANSWERS_BY_KIND } from "./kinds.ts";

export function chatText(input: ChatInput) {
  const { kieu = "tro_chuyen", suggest } = input;
  const write = kieu === "tro_chuyen" ? conversation : ANSWERS_BY_KIND[kieu];
  // Only a teacher's question asks for suggestions.
  return ((!suggest && chore(input)) || write(input)).join("\n");
}
