/** The request for an answer of the assistant, sent by the main process to the backend or to a tool on this machine. */
import { z } from "zod";
import { jsonUtf8Size } from "../base/byte-size.ts";
import { AssistantScreen } from "../base/screen-route.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { ChatDocument, ContextItem } from "./context.ts";
import { CONTEXT_MAX_BYTES, contextBudgetBytes, contextSize } from "./context-budget.ts";
import { AssistantMode } from "./mode.ts";

export const ASSISTANT_SKILL_ID = "assistant.chat";

export const MESSAGE_MAX = 4000;
export const HISTORY_MAX_TURNS = 12;
export const HISTORY_TURN_MAX = 8000;
export const CONTEXT_MAX_ITEMS = 20;
export const DOCUMENTS_MAX = 20;

/** What the button of an action card can do; a request names those that its screen can carry out. */
export const CARD_COMMANDS = ["open_screen", "create_project", "set_project_ai_off", "prefill_setup"] as const;
export const CardCommand = z.enum(CARD_COMMANDS);
export type CardCommand = z.infer<typeof CardCommand>;

export const HistoryTurn = z.strictObject({
  role: z.enum(["user", "assistant"]),
  text: Utf16Text(1, HISTORY_TURN_MAX),
});
export type HistoryTurn = z.infer<typeof HistoryTurn>;

export const ChatInput = z
  .strictObject({
    message: TrimmedText(MESSAGE_MAX),
    /** Where the message was sent from. */
    screen: AssistantScreen,
    context: z.array(ContextItem).max(CONTEXT_MAX_ITEMS),
    /** Oldest first. */
    history: z.array(HistoryTurn).max(HISTORY_MAX_TURNS),
    commands: z.array(CardCommand).max(CARD_COMMANDS.length),
    documents: z.array(ChatDocument).max(DOCUMENTS_MAX).optional(),
    kieu: AssistantMode.optional(),
    /** The sender shows suggestions, files and questions back; without the flag an answer has no such block. */
    suggest: z.literal(true).optional(),
    tep: z.literal(true).optional(),
    hoi: z.literal(true).optional(),
  })
  .refine((input) => jsonUtf8Size(input.context) <= CONTEXT_MAX_BYTES, {
    path: ["context"],
    message: "ngữ cảnh vượt 24 KB",
    abort: true,
  })
  .refine((input) => contextSize(input.context, input.documents) <= contextBudgetBytes(input.documents), {
    path: ["documents"],
    message: "ngữ cảnh và tài liệu vượt giới hạn",
  });
export type ChatInput = z.infer<typeof ChatInput>;
