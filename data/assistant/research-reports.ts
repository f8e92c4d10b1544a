/** Answers of the assistant that the teacher saved as reports of a project. */
import { randomUUID } from "node:crypto";
import type { DatabaseSync } from "node:sqlite";
import { AssistantMode } from "#core/assistant/mode.ts";
import { type ResearchReport, ResearchReportBody, ResearchTitle } from "#core/assistant/research.ts";
import { integerOrNull, type Row, sql, text } from "../base/database.ts";
import { InvalidInputError } from "../base/errors.ts";
import { parseField } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";

/**
 * Stands in for a kieu that an insert leaves out, and for a stored word that AssistantMode does
 * not accept.
 */
const DEFAULT_MODE: AssistantMode = "nghien_cuu";

/** The message that the report was saved from may be deleted by now. */
export type ResearchReportRecord = ResearchReport & { sourceMessageId: number | null };

/**
 * Only kieu has a fallback. A report_json that does not parse or does not fit the schema throws,
 * and listProjectResearch then fails as a whole, because it maps each row through here.
 */
const toReport = (row: Row): ResearchReportRecord => ({
  id: text(row.id),
  projectId: text(row.project_id),
  title: text(row.title),
  report: ResearchReportBody.parse(JSON.parse(text(row.report_json))),
  kieu: AssistantMode.safeParse(row.kieu).data ?? DEFAULT_MODE,
  sourceMessageId: integerOrNull(row.source_message_id),
  createdAt: text(row.created_at),
  updatedAt: text(row.updated_at),
});

type NewReport = {
  /** The caller has checked that it exists and is not archived. */
  projectId: string;
  title: string;
  report: ResearchReportBody;
  kieu?: AssistantMode;
  sourceMessageId: number;
};

/**
 * Tests the fields one after the other, so the first bad one stops the insert and is the only one
 * named. The project is not looked up here: an unknown id fails on the foreign key.
 */
export function insertResearchReport(db: DatabaseSync, input: NewReport, at: Date) {
  // What is stored is the parsed value, not the given one: " Hàm số " is kept as "Hàm số".
  const title = parseField(ResearchTitle, input.title, "title");
  const report = parseField(ResearchReportBody, input.report, "report");
  const kieu = parseField(AssistantMode, input.kieu ?? DEFAULT_MODE, "kieu");
  // ?7 is bound once and fills both times, so a new report starts with updated_at equal to
  // created_at.
  const row = sql(
    db,
    `INSERT INTO research_report (id, project_id, title, report_json, kieu, source_message_id, created_at, updated_at)
     VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7) RETURNING *`,
  ).get(randomUUID(), input.projectId, title, JSON.stringify(report), kieu, input.sourceMessageId, toIsoTimestamp(at));
  // An insert of one row with RETURNING either throws or answers that row, so the row is there.
  return toReport(row!);
}

export function findResearchReport(db: DatabaseSync, id: string) {
  const row = sql(db, "SELECT * FROM research_report WHERE id = ?").get(id);
  return row ? toReport(row) : null;
}

/** The newest one that was saved from the message. */
export function findReportOfMessage(db: DatabaseSync, messageId: number) {
  // `get` takes just the first row, so the descending order is what picks the newest.
  const row = sql(db, "SELECT * FROM research_report WHERE source_message_id = ? ORDER BY created_at DESC").get(
    messageId,
  );
  return row ? toReport(row) : null;
}

/** Last changed first. */
export const listProjectResearch = (db: DatabaseSync, projectId: string) =>
  sql(db, "SELECT * FROM research_report WHERE project_id = ? ORDER BY updated_at DESC, id")
    .all(projectId)
    .map(toReport);

/** Changes the name in lists; the title inside the report stays. */
export function renameResearchReport(db: DatabaseSync, id: string, title: string, at: Date) {
  const name = parseField(ResearchTitle, title, "title");
  // Needs no read beforehand: RETURNING answers the changed row, or nothing when no report has the
  // id.
  const row = sql(db, "UPDATE research_report SET title = ?, updated_at = ? WHERE id = ? RETURNING *").get(
    name,
    toIsoTimestamp(at),
    id,
  );
  if (!row) throw new InvalidInputError(["id"]);
  return toReport(row);
}

/**
 * True when a row was deleted; a second call with the same id answers false instead of throwing.
 */
export const removeResearchReport = (db: DatabaseSync, id: string) =>
  sql(db, "DELETE FROM research_report WHERE id = ?").run(id).changes === 1;
