/** The messages of a conversation. An answer is appended when its call starts and updated while it arrives. */
import type { DatabaseSync, SQLInputValue } from "node:sqlite";
import { z } from "zod";
import { MESSAGE_ROLES, MessageRole } from "#core/assistant/conversation.ts";
import { AssistantMode } from "#core/assistant/mode.ts";
import { ScreenRoute } from "#core/base/screen-route.ts";
import { codePointLength } from "#core/base/text.ts";
import { ErrorCodeText, JobId, MoneyAmount, TokenUsage } from "#core/base/values.ts";
import { BlockId } from "#core/documents/reading.ts";
import { count, flag, integer, type Row, sql, text, textOrNull, transaction, word } from "../base/database.ts";
import { InvalidInputError } from "../base/errors.ts";
import { checkFields, isPositiveInteger, parseRecord } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";

/** In code points, as is the length of a title made of a message. */
export const MESSAGE_TEXT_MAX = 100_000;
const TITLE_LENGTH = 80;

export type MessageRecord = {
  id: number;
  conversationId: number;
  /** The place in the conversation, from 1. */
  seq: number;
  role: MessageRole;
  text: string;
  /** These three are kept as they were given: whoever shows them checks them. */
  blocks: unknown[];
  actions: unknown[];
  context: unknown[];
  /** The call that an answer came from. */
  callId: string | null;
  usage: TokenUsage | null;
  /** Null until it is booked. */
  amount: string | null;
  stopped: boolean;
  errorCode: string | null;
  createdAt: string;
  /** The blocks of documents that the AI was sent with this message. */
  sentBlocks: string[] | null;
  kieu: AssistantMode | null;
};

const MessageText = z
  .string()
  .refine((value) => value.length <= MESSAGE_TEXT_MAX || codePointLength(value) <= MESSAGE_TEXT_MAX);
const List = z.array(z.unknown());
const SentBlocks = z.array(BlockId);

const NewMessage = z.object({
  role: MessageRole,
  text: MessageText.nullish(),
  blocks: List.optional(),
  actions: List.optional(),
  context: List.optional(),
  callId: JobId.nullish(),
  sentBlocks: SentBlocks.nullish(),
  kieu: AssistantMode.nullish(),
  /** The screen that a teacher's message was sent from; of other roles it is ignored. */
  route: ScreenRoute.nullish(),
});
type NewMessage = z.infer<typeof NewMessage>;

const MessagePatch = z
  .object({
    text: MessageText,
    blocks: List,
    actions: List,
    usage: TokenUsage.nullable(),
    amount: MoneyAmount.nullable(),
    stopped: z.boolean(),
    errorCode: ErrorCodeText.nullable(),
    sentBlocks: SentBlocks.nullable(),
  })
  .partial();
export type MessagePatch = z.infer<typeof MessagePatch>;

/** Also moves the conversation to the top of its lists and, while it has no title, names it after the message. */
export function appendMessage(
  db: DatabaseSync,
  { conversationId, ...input }: NewMessage & { conversationId: number },
  at: Date,
) {
  const fromTeacher = input.role === "user" || input.role === "command";
  const message = parseRecord(NewMessage, fromTeacher ? input : { ...input, route: null });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const exists = sql(db, "SELECT 1 FROM conversation WHERE id = ?").get(conversationId) !== undefined;
    checkFields({ conversationId: exists });
    const last = count(
      db,
      "SELECT coalesce(max(seq), 0) FROM conversation_message WHERE conversation_id = ?",
      conversationId,
    );
    const row = sql(
      db,
      `INSERT INTO conversation_message
         (conversation_id, seq, role, text, blocks_json, actions_json, context_json, call_id, created_at,
          sent_blocks_json, kieu)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    ).get(
      conversationId,
      last + 1,
      message.role,
      message.text ?? "",
      JSON.stringify(message.blocks ?? []),
      JSON.stringify(message.actions ?? []),
      JSON.stringify(message.context ?? []),
      message.callId ?? null,
      time,
      message.sentBlocks ? JSON.stringify(message.sentBlocks) : null,
      message.kieu ?? null,
    );
    sql(
      db,
      `UPDATE conversation
       SET updated_at = ?, route = coalesce(?, route), title = CASE title WHEN '' THEN ? ELSE title END
       WHERE id = ?`,
    ).run(time, message.route ?? null, fromTeacher ? titleFrom(message.text ?? "") : "", conversationId);
    return toMessage(row!);
  });
}

/** The beginning of a message, on one line. */
function titleFrom(message: string) {
  const line = message.replace(/\r\n|\r|\n/g, " ").trim();
  // So many code points lie within twice as many UTF-16 units.
  return [...line.slice(0, 2 * TITLE_LENGTH)].slice(0, TITLE_LENGTH).join("").trim();
}

/** Writes the given fields and returns the whole message; an empty patch only reads it. */
export function updateMessage(db: DatabaseSync, id: number, patch: MessagePatch) {
  const columns = Object.entries(patchedColumns(parseRecord(MessagePatch, patch)));
  const given = columns.filter((column): column is [string, SQLInputValue] => column[1] !== undefined);
  return transaction(db, () => {
    if (given.length > 0) {
      const assignments = given.map(([column]) => `${column} = ?`).join(", ");
      const values = given.map(([, value]) => value);
      sql(db, `UPDATE conversation_message SET ${assignments} WHERE id = ?`).run(...values, id);
    }
    const message = findMessage(db, id);
    if (!message) throw new InvalidInputError(["id"]);
    return message;
  });
}

/** The columns of a patch; those of fields that it does not have are undefined. */
function patchedColumns({ usage, ...patch }: MessagePatch): Record<string, SQLInputValue | undefined> {
  const tokens = (name: keyof TokenUsage) => (usage ? usage[name] : usage);
  return {
    text: patch.text,
    blocks_json: patch.blocks && JSON.stringify(patch.blocks),
    actions_json: patch.actions && JSON.stringify(patch.actions),
    input_tokens: tokens("inputTokens"),
    output_tokens: tokens("outputTokens"),
    cache_write_tokens: tokens("cacheWriteTokens"),
    cache_read_tokens: tokens("cacheReadTokens"),
    amount: patch.amount,
    stopped: patch.stopped === undefined ? undefined : Number(patch.stopped),
    error_code: patch.errorCode,
    sent_blocks_json: patch.sentBlocks && JSON.stringify(patch.sentBlocks),
  };
}

export function findMessage(db: DatabaseSync, id: number) {
  const row = sql(db, "SELECT * FROM conversation_message WHERE id = ?").get(id);
  return row ? toMessage(row) : null;
}

/** The newest one of that call. */
export function findMessageByCallId(db: DatabaseSync, callId: string) {
  const row = sql(db, "SELECT * FROM conversation_message WHERE call_id = ? ORDER BY id DESC LIMIT 1").get(callId);
  return row ? toMessage(row) : null;
}

export const listMessages = (db: DatabaseSync, conversationId: number) =>
  sql(db, "SELECT * FROM conversation_message WHERE conversation_id = ? ORDER BY seq")
    .all(conversationId)
    .map(toMessage);

/** Answers whose cost is not booked yet, newest first. */
export function listMessagesAwaitingCost(db: DatabaseSync, limit: number) {
  checkFields({ limit: isPositiveInteger(limit) });
  const rows = sql(
    db,
    `SELECT * FROM conversation_message WHERE role = 'assistant' AND call_id IS NOT NULL AND amount IS NULL
     ORDER BY created_at DESC, id DESC LIMIT ?`,
  ).all(limit);
  return rows.map(toMessage);
}

const toMessage = (row: Row): MessageRecord => ({
  id: integer(row.id),
  conversationId: integer(row.conversation_id),
  seq: integer(row.seq),
  role: word(MESSAGE_ROLES, row.role),
  text: text(row.text),
  blocks: JSON.parse(text(row.blocks_json)),
  actions: JSON.parse(text(row.actions_json)),
  context: JSON.parse(text(row.context_json)),
  callId: textOrNull(row.call_id),
  usage: toUsage(row),
  amount: textOrNull(row.amount),
  stopped: flag(row.stopped),
  errorCode: textOrNull(row.error_code),
  createdAt: text(row.created_at),
  sentBlocks: readJson(SentBlocks, row.sent_blocks_json, null),
  kieu: AssistantMode.safeParse(row.kieu).data ?? null,
});

/** The four counts are written together: without the first there is none. */
const toUsage = (row: Row): TokenUsage | null =>
  row.input_tokens === null
    ? null
    : {
        inputTokens: integer(row.input_tokens),
        outputTokens: integer(row.output_tokens ?? 0),
        cacheWriteTokens: integer(row.cache_write_tokens ?? 0),
        cacheReadTokens: integer(row.cache_read_tokens ?? 0),
      };
