/** What the interface asks of the main process about the conversations with the assistant. */
import { z } from "zod";
import { type CommandEntry, EmptyRecord, RowLimit, SearchText } from "../base/command.ts";
import { AssistantScreen, ScreenRoute } from "../base/screen-route.ts";
import { TrimmedText } from "../base/utf16-text.ts";
import { Count, JobId, PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { ChunkId } from "../documents/chunk.ts";
import { WHOLE_TEXT_MAX_DOCUMENTS } from "../documents/retrieval.ts";
import { JOB_NOTE_MAX, WorkKind } from "./blocks.ts";
import { ContextItem, DOCUMENT_PASSAGES_MAX, PassageRef } from "./context.ts";
import { ConversationRow, ConversationView } from "./conversation.ts";
import { CARD_COMMANDS, CardCommand, CONTEXT_MAX_ITEMS, MESSAGE_MAX } from "./input.ts";
import { AssistantMode } from "./mode.ts";

const ChipIds = z.array(z.union([Uuid, ChunkId])).max(DOCUMENT_PASSAGES_MAX);

/** A project of null means the home screen. */
export const CONVERSATION_COMMANDS = {
  listConversations: {
    input: z.strictObject({ projectId: Uuid.nullable(), query: SearchText.optional() }),
    output: z.strictObject({ rows: z.array(ConversationRow) }),
  },
  /** Of all projects and the home screen, newest first. */
  listRecentConversations: {
    input: z.strictObject({ limit: RowLimit }),
    output: z.strictObject({ rows: z.array(ConversationRow) }),
  },
  latestConversation: {
    input: z.strictObject({ projectId: Uuid.nullable() }),
    output: z.strictObject({ conversation: ConversationRow.nullable() }),
  },
  getConversation: { input: z.strictObject({ id: PositiveInt }), output: ConversationView },
  /** The answer arrives on the stream channel, under `callId`. */
  sendMessage: {
    input: z.strictObject({
      /** Null starts a new conversation. */
      conversationId: PositiveInt.nullable(),
      projectId: Uuid.nullable(),
      screen: AssistantScreen,
      text: TrimmedText(MESSAGE_MAX),
      context: z.array(ContextItem).max(CONTEXT_MAX_ITEMS),
      commands: z.array(CardCommand).max(CARD_COMMANDS.length),
      /** What the documents are searched for, where that is more than the text: its question, for a choice on a card. */
      query: TrimmedText(MESSAGE_MAX).optional(),
      passages: z.array(PassageRef).max(DOCUMENT_PASSAGES_MAX).optional(),
      /** The teacher attached the passages; otherwise they were found for the text. */
      pinned: z.literal(true).optional(),
      /** The documents and the passages whose chips the teacher removed. */
      takenOff: ChipIds.optional(),
      /** The documents that the teacher added and means, the last one first. None: she added several to be searched. */
      files: z.array(Uuid).max(WHOLE_TEXT_MAX_DOCUMENTS).optional(),
      kieu: AssistantMode.optional(),
      route: ScreenRoute.optional(),
    }),
    output: z.strictObject({
      conversationId: PositiveInt,
      callId: JobId,
      userMessageId: PositiveInt,
      assistantMessageId: PositiveInt,
      /** How many items of the screen were kept; null: all of them. */
      contextTrimmedTo: Count.nullable(),
      /** Passages that did not fit, or changed since the teacher kept them. */
      passagesDropped: Count,
    }),
  },
  /** Stops the answer or deck edit that streams under the call. */
  stopMessage: { input: z.strictObject({ callId: JobId }), output: z.strictObject({ stopped: z.boolean() }) },
  /** `block` is the place of the card among the message's blocks, from 0. */
  markCardRun: {
    input: z.strictObject({ messageId: PositiveInt, block: Count }),
    output: z.strictObject({ at: Timestamp }),
  },
  /** Writes what the teacher started, and the progress of the job, into a conversation. */
  noteJobInChat: {
    input: z.strictObject({
      conversationId: PositiveInt.nullable(),
      projectId: Uuid,
      loai: WorkKind,
      artifactId: Uuid,
      jobId: JobId,
      text: TrimmedText(JOB_NOTE_MAX),
      route: ScreenRoute.optional(),
    }),
    output: z.strictObject({ conversationId: PositiveInt }),
  },
  deleteConversations: {
    input: z.strictObject({ projectId: Uuid.nullable() }),
    output: z.strictObject({ deleted: Count }),
  },
  deleteAllConversations: { input: EmptyRecord, output: z.strictObject({ deleted: Count }) },
  deleteConversation: { input: z.strictObject({ id: PositiveInt }), output: z.strictObject({ deleted: z.boolean() }) },
} satisfies Record<string, CommandEntry>;
