/** Projects: everything a teacher makes or imports belongs to one. */
import { randomUUID } from "node:crypto";
import type { DatabaseSync } from "node:sqlite";
import { ProjectCounts, type ProjectRow } from "#core/app/project.ts";
import { ProjectName } from "#core/base/text.ts";
import { LEVELS, type Level, ProjectStatus } from "#core/base/vocabularies.ts";
import { type AuditActor, appendAuditEntry } from "../base/audit.ts";
import { count, flag, type Row, sql, text, textOrNull, transaction, where, word } from "../base/database.ts";
import { ProjectNotFoundError } from "../base/errors.ts";
import { accepts, checkFields, checkLimit } from "../base/input.ts";
import { foldText, toIsoTimestamp } from "../base/stored-text.ts";

/**
 * Keeps the rows of the project table: it creates, finds, filters, counts, archives and switches
 * AI on for them. Rows read whole pass through toProject, which reads each column with a typed
 * reader instead of casting the row. Changes that take an AuditActor write their audit entry in
 * the same transaction as the row, and take their time from the actor, so both carry one moment.
 * Recording that a project was opened is a plain update without an audit entry. Lookups by id come
 * in two forms: one gives null for an unknown id, the other throws.
 */
const toProject = (row: Row): ProjectRow => ({
  id: text(row.id),
  level: word(LEVELS, row.level),
  name: text(row.name),
  status: word(ProjectStatus.options, row.status),
  aiOff: flag(row.ai_off),
  createdAt: text(row.created_at),
  updatedAt: text(row.updated_at),
  lastOpenedAt: textOrNull(row.last_opened_at),
  isSample: flag(row.is_sample),
});

export function insertProject(
  db: DatabaseSync,
  { level, name, isSample }: { level: Level; name: string; isSample?: boolean },
  actor: AuditActor,
) {
  // Both values are checked at run time, before an id is made or a transaction begins, because the
  // types alone do not hold for data from outside.
  checkFields({ level: LEVELS.includes(level), name: accepts(ProjectName, name) });
  const id = randomUUID();
  // The folded name is made from the trimmed one, so that both columns describe the same text: "
  // Toán " is stored as "Toán".
  const stored = name.trim();
  const time = toIsoTimestamp(actor.at);
  transaction(db, () => {
    // The parameter ?5 fills created_at and updated_at alike, so a new project has equal times.
    // The comparison with true turns a missing isSample into 0, and Number is needed because
    // node:sqlite binds no booleans.
    sql(
      db,
      `INSERT INTO project (id, level, name, name_norm, status, ai_off, created_at, updated_at, is_sample)
       VALUES (?1, ?2, ?3, ?4, 'active', 0, ?5, ?5, ?6)`,
    ).run(id, level, stored, foldText(stored), time, Number(isSample === true));
    appendAuditEntry(db, { action: "project_create", subjectId: id, projectId: id }, actor);
  });
  // Reading the row back gives the caller the values that only the statement sets, such as the
  // status 'active'.
  return findProjectOrThrow(db, id);
}

export function findProject(db: DatabaseSync, id: string) {
  const row = sql(db, "SELECT * FROM project WHERE id = ?").get(id);
  return row ? toProject(row) : null;
}

export function findProjectOrThrow(db: DatabaseSync, id: string) {
  const project = findProject(db, id);
  if (!project) throw new ProjectNotFoundError(id);
  return project;
}

/** The project that the onboarding built, active or archived. */
export function findSampleProject(db: DatabaseSync) {
  const row = sql(db, "SELECT * FROM project WHERE is_sample = 1").get();
  return row ? toProject(row) : null;
}

/**
 * The projects that pass the filters and whose names hold a word for each word of `query`, last changed first;
 * `searched` counts what passes the filters alone. Only active projects unless `status` says otherwise.
 */
export function queryProjects(
  db: DatabaseSync,
  filters: { status?: ProjectStatus; level?: Level; aiOff?: boolean; limit?: number; query?: string } = {},
) {
  const { status = "active", level, aiOff, limit, query = "" } = filters;
  checkLimit(limit);
  // A filter left out stays undefined, which differs from false: aiOff false becomes 0 and asks
  // for the projects whose AI is on.
  const conditions = {
    "status = ?": status,
    "level = ?": level,
    "ai_off = ?": aiOff === undefined ? undefined : Number(aiOff),
  };
  const all = where(conditions);
  const searched = count(db, `SELECT count(*) FROM project ${all.clause}`, ...all.values);
  // Three outcomes are kept apart: undefined for a blank query adds no condition, null for a query
  // of signs alone such as "?!" finds nothing, and a string goes to the full-text table.
  const match = query.trim() === "" ? undefined : projectSearchQuery(query);
  if (match === null) return { rows: [], searched };
  const found = where({
    ...conditions,
    "id IN (SELECT project_id FROM project_search WHERE project_search MATCH ?)": match,
  });
  // The id settles the order of projects changed at the same moment. SQLite takes a negative LIMIT
  // as no limit, hence the -1.
  const rows = sql(db, `SELECT * FROM project ${found.clause} ORDER BY updated_at DESC, id LIMIT ?`).all(
    ...found.values,
    limit ?? -1,
  );
  return { rows: rows.map(toProject), searched };
}

/** How many projects each filter of the list would show. One statement: the list waits for it. */
export const countProjects = (db: DatabaseSync) =>
  ProjectCounts.parse(
    sql(
      db,
      `SELECT count(*) FILTER (WHERE status = 'active') AS "all",
              count(*) FILTER (WHERE status = 'active' AND level = 'k12') AS k12,
              count(*) FILTER (WHERE status = 'active' AND level = 'course') AS course,
              count(*) FILTER (WHERE status = 'active' AND level = 'program') AS program,
              count(*) FILTER (WHERE status = 'archived') AS archived,
              count(*) FILTER (WHERE status = 'active' AND ai_off = 1) AS aiOff
       FROM project`,
    ).get(),
  );

/** Asks the full-text table for names with a word that starts with each word of the text; null when it has no word. */
export function projectSearchQuery(query: string) {
  // If folding leaves `so "10" -`, the terms are so and 10, and the result is `"so"* "10"*`.
  // Quotes are stripped because each term is put in quotes itself, which also turns search
  // operators such as OR into plain words. A term without a letter or digit is dropped.
  const terms = foldText(query)
    .split(/\s+/)
    .map((term) => term.replace(/["\p{Cc}]/gu, ""))
    .filter((term) => /[\p{L}\p{N}]/u.test(term));
  return terms.length === 0 ? null : terms.map((term) => `"${term}"*`).join(" ");
}

/** The active projects that were opened, last opened first. */
export function queryRecentProjects(db: DatabaseSync, limit = 10) {
  checkLimit(limit);
  return sql(
    db,
    `SELECT * FROM project WHERE status = 'active' AND last_opened_at IS NOT NULL
     ORDER BY last_opened_at DESC, id LIMIT ?`,
  )
    .all(limit)
    .map(toProject);
}

export function touchProjectOpened(db: DatabaseSync, id: string, at: Date) {
  // Leaves updated_at alone, so that opening a project does not move it up in the list of
  // queryProjects.
  const { changes } = sql(db, "UPDATE project SET last_opened_at = ? WHERE id = ?").run(toIsoTimestamp(at), id);
  // SQLite counts the rows that matched, even if the time was the same, so 0 means that no project
  // has this id.
  if (changes === 0) throw new ProjectNotFoundError(id);
}

/** Returns whether anything changed. */
export function updateProjectArchived(db: DatabaseSync, id: string, archived: boolean, actor: AuditActor) {
  const status = archived ? "archived" : "active";
  return transaction(db, () => {
    // Leaving before the first write keeps a repeated call from changing updated_at or adding a
    // second audit entry.
    if (findProjectOrThrow(db, id).status === status) return false;
    const time = toIsoTimestamp(actor.at);
    sql(db, "UPDATE project SET status = ?, updated_at = ? WHERE id = ?").run(status, time, id);
    const action = archived ? "project_archive" : "project_unarchive";
    appendAuditEntry(db, { action, subjectId: id, projectId: id }, actor);
    return true;
  });
}

/** Lets jobs run that waited for it. Returns whether anything changed. */
function enableProjectAi(
  db: DatabaseSync,
  id: string,
  actor: AuditActor,
  { keepUpdatedTime = false }: { keepUpdatedTime?: boolean } = {},
) {
  return transaction(db, () => {
    const project = findProjectOrThrow(db, id);
    if (!project.aiOff) return false;
    const time = toIsoTimestamp(actor.at);
    // The list is sorted by updated_at, so keeping the old time keeps the project's place in it.
    // The jobs below get the present time in either case.
    const updatedAt = keepUpdatedTime ? project.updatedAt : time;
    sql(db, "UPDATE project SET ai_off = 0, updated_at = ? WHERE id = ?").run(updatedAt, id);
    // Only jobs held back for this reason are released; a job that waits for another reason keeps
    // it.
    sql(
      db,
      `UPDATE job SET queue_reason = NULL, updated_at = ?
       WHERE project_id = ? AND queue_reason = 'project_ai_off'`,
    ).run(time, id);
    appendAuditEntry(db, { action: "project_ai_enable", subjectId: id, projectId: id }, actor);
    return true;
  });
}

/** Returns how many projects had it off. */
export function enableAiForAllProjects(db: DatabaseSync, actorOf: (level: Level) => AuditActor) {
  const projects = sql(db, "SELECT * FROM project WHERE ai_off = 1 ORDER BY created_at, id").all().map(toProject);
  // The filter does the work as it goes: each call switches one project on, under the actor for
  // its level, and the length counts the calls that returned true.
  return projects.filter(({ id, level }) => enableProjectAi(db, id, actorOf(level), { keepUpdatedTime: true })).length;
}
