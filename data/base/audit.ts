/** The audit trail: who changed what, and when. Rows are only ever added, inside the transaction of the change. */
import type { DatabaseSync } from "node:sqlite";
import {
  AUDIT_ACTIONS,
  AUDIT_RESULTS,
  type AuditAction,
  type AuditResult,
  splitWorkProfiles,
  type WorkProfile,
} from "#core/base/vocabularies.ts";
import { integer, type Row, sql, text, textOrNull, where, word } from "./database.ts";
import { checkFields, isLimit, matches } from "./input.ts";
import { joinProfiles, toIsoTimestamp } from "./stored-text.ts";

/** Who writes, in which roles, and when. */
export type AuditActor = { at: Date; profiles: readonly WorkProfile[] };

type AuditEntry = {
  id: number;
  at: string;
  action: AuditAction;
  subjectId: string;
  projectId: string | null;
  profiles: WorkProfile[];
  result: AuditResult;
  /**
   * Absent, not null, when the row has no detail.
   */
  detail?: string;
};

type NewAuditEntry = {
  action: AuditAction;
  subjectId: string;
  projectId: string | null;
  result?: AuditResult;
  detail?: string | null;
};

/** Returns the id of the new row. */
export function appendAuditEntry(db: DatabaseSync, entry: NewAuditEntry, actor: AuditActor) {
  // An entry without a result counts as a success.
  const { action, subjectId, projectId, result = "success", detail = null } = entry;
  // The patterns let in ids and short codes only. A detail such as "from=a,to=b" passes, while
  // blanks, capitals or accented letters are refused, which keeps free text out of the trail.
  checkFields({
    action: AUDIT_ACTIONS.includes(action),
    subjectId: matches(/^[A-Za-z0-9._:-]{1,100}$/, subjectId),
    projectId: projectId === null || matches(/^[0-9a-f-]{36}$/, projectId),
    result: AUDIT_RESULTS.includes(result),
    detail: detail === null || matches(/^[a-z0-9_:,=-]{1,200}$/, detail),
  });
  const { lastInsertRowid } = sql(
    db,
    `INSERT INTO audit_trail (at, action, subject_id, project_id, profiles, result, detail)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(toIsoTimestamp(actor.at), action, subjectId, projectId, joinProfiles(actor.profiles), result, detail);
  // The driver types the row id as a number or a bigint; callers get a plain number.
  return Number(lastInsertRowid);
}

/** Newest first. */
export function listAuditEntries(
  db: DatabaseSync,
  { projectId, actions, limit }: { projectId?: string; actions?: readonly AuditAction[]; limit?: number } = {},
): AuditEntry[] {
  checkFields({
    actions: actions === undefined || actions.every((action) => AUDIT_ACTIONS.includes(action)),
    limit: isLimit(limit),
  });
  // An empty list asks for no action and gets no rows, whereas leaving `actions` out means no
  // filter. The checks come first, so a bad limit is refused even here.
  if (actions?.length === 0) return [];
  // The actions are bound as one JSON text that json_each unfolds. The SQL therefore stays the
  // same for one action or ten, and `sql` can reuse its prepared statement.
  const { clause, values } = where({
    "project_id = ?": projectId,
    "action IN (SELECT value FROM json_each(?))": actions && JSON.stringify(actions),
  });
  // The id settles the order of entries with the same time. In SQLite a negative LIMIT means no
  // limit, and the limit is bound last because its placeholder comes last.
  const rows = sql(db, `SELECT * FROM audit_trail ${clause} ORDER BY at DESC, id DESC LIMIT ?`).all(
    ...values,
    limit ?? -1,
  );
  return rows.map(toEntry);
}

/**
 * An action or result outside the known words throws, so one such row stops the whole listing.
 */
function toEntry(row: Row): AuditEntry {
  const detail = textOrNull(row.detail);
  return {
    id: integer(row.id),
    at: text(row.at),
    action: word(AUDIT_ACTIONS, row.action),
    subjectId: text(row.subject_id),
    projectId: textOrNull(row.project_id),
    profiles: splitWorkProfiles(text(row.profiles)),
    result: word(AUDIT_RESULTS, row.result),
    ...(detail !== null && { detail }),
  };
}
