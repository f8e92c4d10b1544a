/** Conversations with the assistant, each of one project or of the home screen. Their messages are in `messages.ts`. */
import type { DatabaseSync } from "node:sqlite";
import type { ConversationRow } from "#core/assistant/conversation.ts";
import { codePointLength } from "#core/base/text.ts";
import { count, integer, type Row, sql, text, textOrNull, transaction } from "../base/database.ts";
import { checkFields, isPositiveInteger } from "../base/input.ts";
import { foldText, toIsoTimestamp } from "../base/stored-text.ts";
import { findProjectOrThrow } from "../projects/records.ts";

const TITLE_MAX = 200;

const SELECT = `
  SELECT conversation.*,
    (SELECT count(*) FROM conversation_message WHERE conversation_id = conversation.id) AS message_count
  FROM conversation`;
const NEWEST_FIRST = "ORDER BY conversation.updated_at DESC, conversation.id DESC";

/** Without a project it belongs to the home screen. Until it has a title, its first message will name it. */
export function insertConversation(
  db: DatabaseSync,
  { projectId, title = "" }: { projectId: string | null; title?: string },
  at: Date,
) {
  checkFields({ title: typeof title === "string" && codePointLength(title.trim()) <= TITLE_MAX });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    if (projectId !== null) findProjectOrThrow(db, projectId);
    const { lastInsertRowid } = sql(
      db,
      "INSERT INTO conversation (project_id, title, created_at, updated_at) VALUES (?1, ?2, ?3, ?3)",
    ).run(projectId, title.trim(), time);
    return findConversation(db, Number(lastInsertRowid))!;
  });
}

export function findConversation(db: DatabaseSync, id: number) {
  const row = sql(db, `${SELECT} WHERE id = ?`).get(id);
  return row ? toConversation(row) : null;
}

/** The one last written to. */
export function findLatestConversation(db: DatabaseSync, projectId: string | null) {
  const row = sql(db, `${SELECT} WHERE project_id IS ? ${NEWEST_FIRST} LIMIT 1`).get(projectId);
  return row ? toConversation(row) : null;
}

/** Last written to first; with a query, those whose title or messages hold it, accents and capitals aside. */
export function queryConversations(
  db: DatabaseSync,
  { projectId, query = "", limit = 100 }: { projectId: string | null; query?: string; limit?: number },
) {
  checkFields({ limit: isPositiveInteger(limit) });
  const wanted = foldText(query.trim());
  const rows = sql(db, `${SELECT} WHERE project_id IS ? ${NEWEST_FIRST} LIMIT ?`).all(
    projectId,
    wanted === "" ? limit : -1,
  );
  const found: ConversationRow[] = [];
  for (const row of rows) {
    if (found.length === limit) break;
    if (wanted === "" || holdsText(db, row, wanted)) found.push(toConversation(row));
  }
  return found;
}

function holdsText(db: DatabaseSync, conversation: Row, folded: string) {
  if (foldText(text(conversation.title)).includes(folded)) return true;
  return sql(db, "SELECT text FROM conversation_message WHERE conversation_id = ?")
    .all(integer(conversation.id))
    .some((message) => foldText(text(message.text)).includes(folded));
}

/** Of every project that is not archived and of the home screen; empty ones are left out. */
export function queryRecentConversations(db: DatabaseSync, limit: number) {
  checkFields({ limit: isPositiveInteger(limit) });
  const rows = sql(
    db,
    `${SELECT} LEFT JOIN project ON project.id = conversation.project_id
     WHERE project.status IS NOT 'archived'
       AND EXISTS (SELECT 1 FROM conversation_message WHERE conversation_id = conversation.id)
     ${NEWEST_FIRST} LIMIT ?`,
  ).all(limit);
  return rows.map(toConversation);
}

export const removeConversation = (db: DatabaseSync, id: number) =>
  sql(db, "DELETE FROM conversation WHERE id = ?").run(id).changes > 0;

/** Returns how many there were; null stands for the home screen. */
export const removeProjectConversations = (db: DatabaseSync, projectId: string | null) =>
  Number(sql(db, "DELETE FROM conversation WHERE project_id IS ?").run(projectId).changes);

export const removeAllConversations = (db: DatabaseSync) => Number(sql(db, "DELETE FROM conversation").run().changes);

export const countConversations = (db: DatabaseSync) => count(db, "SELECT count(*) FROM conversation");

/** Deletes the messages older than `before`, then the old conversations left without any. */
export function purgeChatBefore(db: DatabaseSync, before: Date) {
  const time = toIsoTimestamp(before);
  return transaction(db, () => {
    const messages = sql(db, "DELETE FROM conversation_message WHERE created_at < ?").run(time).changes;
    const conversations = sql(
      db,
      `DELETE FROM conversation WHERE updated_at < ?
         AND NOT EXISTS (SELECT 1 FROM conversation_message WHERE conversation_id = conversation.id)`,
    ).run(time).changes;
    return { messages: Number(messages), conversations: Number(conversations) };
  });
}

const toConversation = (row: Row): ConversationRow => ({
  id: integer(row.id),
  projectId: textOrNull(row.project_id),
  title: text(row.title),
  createdAt: text(row.created_at),
  updatedAt: text(row.updated_at),
  messageCount: integer(row.message_count),
  route: textOrNull(row.route),
});
