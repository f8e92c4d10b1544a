/** The conversations with the assistant as the main process stores them and the interface shows them. */
import { z } from "zod";
import { ScreenRoute } from "../base/screen-route.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, ErrorCodeText, JobId, MoneyAmount, PositiveInt, Timestamp, TokenUsage, Uuid } from "../base/values.ts";
import { AssistantBlock, DeckEditBlock, WorkBlock } from "./blocks.ts";
import { ContextItem } from "./context.ts";

/** "command": an action of the teacher, such as a started job. "error": a failure in place of an answer. */
export const MESSAGE_ROLES = ["user", "assistant", "command", "error"] as const;
export const MessageRole = z.enum(MESSAGE_ROLES);
export type MessageRole = z.infer<typeof MessageRole>;

/** Ends a stored answer from which blocks were left out. */
export const NoticeBlock = z.strictObject({
  kind: z.literal("notice"),
  code: z.literal("CONTRACT_MISMATCH"),
  count: PositiveInt,
});
export type NoticeBlock = z.infer<typeof NoticeBlock>;

export const MessageBlock = z.discriminatedUnion("kind", [AssistantBlock, NoticeBlock, DeckEditBlock, WorkBlock]);
export type MessageBlock = z.infer<typeof MessageBlock>;

export const ConversationRow = z.strictObject({
  id: PositiveInt,
  /** Null: a conversation of the home screen. */
  projectId: Uuid.nullable(),
  title: Utf16Text(0, 200),
  createdAt: Timestamp,
  updatedAt: Timestamp,
  messageCount: Count,
  /** Where it was last held. */
  route: ScreenRoute.nullish(),
});
export type ConversationRow = z.infer<typeof ConversationRow>;

export const MessageView = z.strictObject({
  id: PositiveInt,
  /** The place in the conversation. */
  seq: PositiveInt,
  role: MessageRole,
  text: z.string(),
  blocks: z.array(MessageBlock),
  /** When the teacher ran a card, by its place among the blocks. */
  ran: z.array(z.strictObject({ block: Count, at: Timestamp })),
  /** What the open screen added to a teacher's message. */
  context: z.array(ContextItem),
  /** The call that produced an answer, and what it used, once known. */
  callId: JobId.nullable(),
  usage: TokenUsage.nullable(),
  amount: MoneyAmount.nullable(),
  /** The teacher stopped the answer. */
  stopped: z.boolean(),
  /** The failure that ended the answer. */
  errorCode: ErrorCodeText.nullable(),
  createdAt: Timestamp,
  /** What the answer was saved as, while that exists: the addresses of the project and of the report. */
  report: z.strictObject({ id: Uuid, researchId: Uuid }).optional(),
});
export type MessageView = z.infer<typeof MessageView>;

export const ConversationView = z.strictObject({
  conversation: ConversationRow,
  messages: z.array(MessageView),
  /** The call that still streams into the conversation. */
  liveCallId: JobId.nullable(),
});
export type ConversationView = z.infer<typeof ConversationView>;
