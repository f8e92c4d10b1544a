/** Settings kept in the store by key: those of the whole application, and those of one project. */
import type { DatabaseSync } from "node:sqlite";
import { sql, text, transaction } from "./database.ts";
import { checkFields, matches } from "./input.ts";
import { checkProjectWritable } from "./project-access.ts";
import { toIsoTimestamp } from "./stored-text.ts";

/**
 * Keys have 1 to 100 characters out of lower-case letters, digits, dots and underscores. The
 * setters alone check this; a getter given any other key finds no row and returns null.
 */
const checkKey = (key: string) => checkFields({ key: matches(/^[a-z0-9._]{1,100}$/, key) });

export function getAppSetting(db: DatabaseSync, key: string) {
  const row = sql(db, "SELECT value FROM app_setting WHERE key = ?").get(key);
  // Tests the row and not its value, so that a stored empty text is not mistaken for a missing
  // setting.
  return row ? text(row.value) : null;
}

/** Null deletes the setting. */
export function setAppSetting(db: DatabaseSync, key: string, value: string | null, at: Date) {
  // Key and time are both checked before any statement runs, so a refused call leaves the old
  // value in place.
  checkKey(key);
  const time = toIsoTimestamp(at);
  if (value === null) sql(db, "DELETE FROM app_setting WHERE key = ?").run(key);
  else {
    // Writing a key again replaces value and time in the same row: after "one" and then "two", one
    // row holds "two".
    sql(
      db,
      `INSERT INTO app_setting (key, value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    ).run(key, value, time);
  }
}

export function getProjectSetting(db: DatabaseSync, projectId: string, key: string) {
  const row = sql(db, "SELECT value FROM project_setting WHERE project_id = ? AND key = ?").get(projectId, key);
  return row ? text(row.value) : null;
}

/** Null deletes the setting. Archived projects may be written. */
export function setProjectSetting(db: DatabaseSync, projectId: string, key: string, value: string | null, at: Date) {
  checkKey(key);
  const time = toIsoTimestamp(at);
  // The project check and the write share one transaction, so the project cannot disappear between
  // them.
  transaction(db, () => {
    // Throws for an unknown project before either statement runs, so even deleting a setting needs
    // an existing project.
    checkProjectWritable(db, projectId, { writable: false });
    if (value === null) {
      sql(db, "DELETE FROM project_setting WHERE project_id = ? AND key = ?").run(projectId, key);
    } else {
      sql(
        db,
        `INSERT INTO project_setting (project_id, key, value, updated_at) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
      ).run(projectId, key, value, time);
    }
  });
}
