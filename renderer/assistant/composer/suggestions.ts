/** What the composer offers to send next: starters for an empty conversation, else what the last answer suggests. */
import type { MessageBlock } from "#core/assistant/conversation.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import type { Level } from "#core/base/vocabularies.ts";
import { homeStarters, projectStarters, reportStarters, screenStarters } from "../../texts/starters.ts";
import type { AssistantState, ScreenContext } from "../state/state.ts";
import { isOfferedMode, modeAllowedAtLevel } from "./skills.ts";

/** Without a mode it is sent in the current one. */
export type Suggestion = { text: string; kieu?: AssistantMode };

function starterList({ screen, project, report, level }: ScreenContext) {
  if (project?.archived) return [];
  if (report) return reportStarters;
  if (screen === "home") return homeStarters[level ?? "any"];
  if (screen !== "project") return screenStarters[screen];
  return project?.level ? projectStarters[project.level][project.documents ? "withDocuments" : "without"] : [];
}

export const starterSuggestions = (context: ScreenContext): Suggestion[] =>
  starterList(context).map(([text, kieu = "tro_chuyen"]) => ({ text, kieu }));

/** An answer that asks back suggests nothing: its questions come first. */
export function answerSuggestions(blocks: readonly MessageBlock[], level: Level | undefined) {
  if (blocks.some(({ kind }) => kind === "hoi")) return [];
  return blocks.flatMap((block): Suggestion[] => {
    if (block.kind !== "suggest") return [];
    const { text, kieu } = block;
    if (!kieu) return [{ text }];
    if (!isOfferedMode(kieu)) return [{ text, kieu: "tro_chuyen" }];
    return modeAllowedAtLevel(kieu, level) ? [{ text, kieu }] : [];
  });
}

type Shown = Pick<AssistantState, "conversationId" | "detail" | "live">;

export const isEmptyConversation = ({ conversationId, detail }: Shown) =>
  conversationId === null || (detail?.conversation.id === conversationId && detail?.messages.length === 0);

/** The answer that ends the conversation. Until it is stored, its blocks are those of the stream. */
export function lastAnswer({ conversationId, detail, live }: Shown) {
  const message = detail?.conversation.id === conversationId ? detail?.messages.at(-1) : undefined;
  if (message?.role !== "assistant") return null;
  const blocks = live?.callId === message.callId && message.blocks.length === 0 ? live.blocks : message.blocks;
  return { key: `${conversationId}:${message.id}`, blocks };
}
