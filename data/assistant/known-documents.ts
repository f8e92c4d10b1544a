/** The documents that had been read at the last answered question of a project. The others are new to the assistant. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { sql, text } from "../base/database.ts";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";

const KEY = "chat.known_documents";
const DocumentIds = z.array(z.string());

/** Newest first. One that `waits` has no text yet, since it is still being read, cut or recognised. */
export const listDocumentReadiness = (db: DatabaseSync, projectId: string) =>
  sql(
    db,
    `SELECT id, name, EXISTS (SELECT 1 FROM document_chunk WHERE document_id = document.id) AS has_text,
            status = 'reading' OR genre IS NULL OR (read_error IS NULL AND EXISTS (
              SELECT 1 FROM document_page AS page WHERE document_id = document.id AND page.status = 'pending')) AS busy
     FROM document WHERE project_id = ? ORDER BY created_at DESC, id`,
  )
    .all(projectId)
    .map((row) => ({
      id: text(row.id),
      name: text(row.name),
      hasText: row.has_text === 1,
      waits: row.has_text === 0 && row.busy === 1,
    }));

export const noteKnownDocuments = (db: DatabaseSync, projectId: string, ids: readonly string[], at: Date) =>
  setProjectSetting(db, projectId, KEY, JSON.stringify(ids), at);

/** Null before the first question. */
export const readKnownDocuments = (db: DatabaseSync, projectId: string) =>
  readJson(DocumentIds, getProjectSetting(db, projectId, KEY), null);
