/**
 * How far the preparation of each scanned page is. It has no table: each page has at most one reference to a record
 * among the stored files, owned by the document's id, a colon, the letter of the page's state and the page number.
 */
import type { DatabaseSync } from "node:sqlite";
import { MAX_DOCUMENT_PAGES } from "#core/documents/vocabulary.ts";
import { sql, text } from "../base/database.ts";

/** "refused": the page cannot be drawn. "failed": to be tried again. "givenUp": it failed too often. */
export const PAGE_PREP_SLOTS = { prepared: "p", refused: "r", failed: "f", givenUp: "g" } as const;
export type PagePrepSlot = (typeof PAGE_PREP_SLOTS)[keyof typeof PAGE_PREP_SLOTS];

export const refOwner = (documentId: string, slot: PagePrepSlot, pageNo: number) => `${documentId}:${slot}${pageNo}`;

/** In page order. */
export function listPagePrepRefs(db: DatabaseSync, documentId: string, slot: PagePrepSlot) {
  const document = sql(db, "SELECT project_id FROM document WHERE id = ?").get(documentId);
  return document ? refsOf(db, text(document.project_id), documentId, slot) : [];
}

export const countPagePrepRefs = (db: DatabaseSync, projectId: string, documentId: string, slot: PagePrepSlot) =>
  refsOf(db, projectId, documentId, slot).length;

function refsOf(db: DatabaseSync, projectId: string, documentId: string, slot: PagePrepSlot) {
  const prefix = `${documentId}:${slot}`;
  const end = `${documentId}:${String.fromCharCode(slot.charCodeAt(0) + 1)}`;
  return sql(
    db,
    `SELECT owner_id, sha256 FROM file_ref
     WHERE project_id = ? AND kind = 'source' AND owner_id >= ? AND owner_id < ?`,
  )
    .all(projectId, prefix, end)
    .map((row) => ({ page: text(row.owner_id).slice(prefix.length), sha256: text(row.sha256) }))
    .filter(({ page }) => /^[1-9]\d{0,2}$/.test(page) && Number(page) <= MAX_DOCUMENT_PAGES)
    .map(({ page, sha256 }) => ({ pageNo: Number(page), sha256 }))
    .sort((a, b) => a.pageNo - b.pageNo);
}
