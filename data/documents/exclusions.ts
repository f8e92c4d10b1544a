/** The blocks and sections of documents that the teacher keeps from the AI. */
import type { DatabaseSync } from "node:sqlite";
import { BLOCK_ID_PATTERN, SECTION_ID_PATTERN } from "#core/documents/reading.ts";
import { sql, text, transaction } from "../base/database.ts";
import { checkFields, matches } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";

/** Marks a block or a section, or takes its mark away. Returns whether that changed anything. */
export function setDocumentExclusion(
  db: DatabaseSync,
  documentId: string,
  targetId: string,
  excluded: boolean,
  at: Date,
) {
  const isTarget = matches(BLOCK_ID_PATTERN, targetId) || matches(SECTION_ID_PATTERN, targetId);
  checkFields({ targetId: isTarget && targetId.startsWith(`${documentId}:`) });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const target = sql(
      db,
      `SELECT 1 FROM document_block WHERE id = ?1 AND document_id = ?2
       UNION ALL SELECT 1 FROM document_section WHERE id = ?1 AND document_id = ?2`,
    ).get(targetId, documentId);
    checkFields({ targetId: target !== undefined });
    const { changes } = excluded
      ? addExclusion(db, documentId, { targetId, createdAt: time })
      : sql(db, "DELETE FROM document_exclusion WHERE document_id = ? AND target_id = ?").run(documentId, targetId);
    return changes === 1;
  });
}

export type Exclusion = { targetId: string; createdAt: string };

/** In the order of marking. */
export const readExclusions = (db: DatabaseSync, documentId: string): Exclusion[] =>
  sql(db, "SELECT target_id, created_at FROM document_exclusion WHERE document_id = ? ORDER BY created_at, target_id")
    .all(documentId)
    .map((row) => ({ targetId: text(row.target_id), createdAt: text(row.created_at) }));

export const listDocumentExclusions = (db: DatabaseSync, documentId: string) =>
  readExclusions(db, documentId).map(({ targetId }) => targetId);

/** When the newest mark in these documents was made; empty without one. */
export const lastMarkIn = (db: DatabaseSync, documentIds: readonly string[]) =>
  text(
    sql(
      db,
      `SELECT coalesce(max(created_at), '') AS at FROM document_exclusion
       WHERE document_id IN (SELECT value FROM json_each(?))`,
    ).get(JSON.stringify(documentIds))?.at,
  );

/** Of two marks on one target the first stays. */
export function replaceExclusions(db: DatabaseSync, documentId: string, exclusions: readonly Exclusion[]) {
  sql(db, "DELETE FROM document_exclusion WHERE document_id = ?").run(documentId);
  for (const exclusion of exclusions) addExclusion(db, documentId, exclusion);
}

const addExclusion = (db: DatabaseSync, documentId: string, { targetId, createdAt }: Exclusion) =>
  sql(
    db,
    "INSERT INTO document_exclusion (document_id, target_id, created_at) VALUES (?, ?, ?) ON CONFLICT DO NOTHING",
  ).run(documentId, targetId, createdAt);
