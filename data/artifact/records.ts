/** Exams, lesson plans and decks: their rows in a project. What they hold lives in their versions. */
import type { DatabaseSync } from "node:sqlite";
import { ARTIFACT_KINDS, type ArtifactKind, LastJobRecord } from "#core/artifact/record.ts";
import { ProjectName } from "#core/base/text.ts";
import { count, flag, type Row, sql, text, textOrNull, transaction, word } from "../base/database.ts";
import { ArtifactNotFoundError } from "../base/errors.ts";
import { checkFields, isPositiveInteger, parseField } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { checkProjectWritable } from "../base/project-access.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";

export type Artifact = {
  id: string;
  projectId: string;
  kind: ArtifactKind;
  title: string;
  lastJob: LastJobRecord | null;
  /** Shared by the artifacts that were created together. */
  bundleId: string | null;
  isSample: boolean;
  createdAt: string;
  updatedAt: string;
};

export function findArtifact(db: DatabaseSync, artifactId: string): Artifact | null {
  const row = sql(db, "SELECT * FROM artifact WHERE id = ?").get(artifactId);
  return row ? toArtifact(row) : null;
}

export function findArtifactOrThrow(db: DatabaseSync, artifactId: string) {
  const artifact = findArtifact(db, artifactId);
  if (!artifact) throw new ArtifactNotFoundError(artifactId);
  return artifact;
}

/** Last changed first. */
export function listProjectArtifacts(db: DatabaseSync, projectId: string, kind?: ArtifactKind) {
  const rows = sql(
    db,
    "SELECT * FROM artifact WHERE project_id = ?1 AND (?2 IS NULL OR kind = ?2) ORDER BY updated_at DESC, id",
  ).all(projectId, kind ?? null);
  return rows.map(toArtifact);
}

/** The exam first, then the lesson plan, then the deck. */
export function listBundleArtifacts(db: DatabaseSync, bundleId: string) {
  const rows = sql(
    db,
    `SELECT * FROM artifact WHERE bundle_id = ?
     ORDER BY CASE kind WHEN 'exam' THEN 1 WHEN 'lesson' THEN 2 ELSE 3 END, id`,
  ).all(bundleId);
  return rows.map(toArtifact);
}

/** Those whose last job may still be booked another amount, the longest unchanged first. */
export function listArtifactsAwaitingCost(db: DatabaseSync, limit: number) {
  checkFields({ limit: isPositiveInteger(limit) });
  const rows = sql(
    db,
    `SELECT * FROM artifact
     WHERE CASE WHEN json_valid(last_job_json) THEN json_type(last_job_json, '$.costFinal') = 'false' END
     ORDER BY updated_at, id LIMIT ?`,
  ).all(limit);
  return rows.map(toArtifact);
}

export const countArtifacts = (db: DatabaseSync, projectId?: string) =>
  projectId === undefined
    ? count(db, "SELECT count(*) FROM artifact")
    : count(db, "SELECT count(*) FROM artifact WHERE project_id = ?", projectId);

/** Also answers for a database that has no tables yet. */
export const countArtifactsSafe = (db: DatabaseSync) =>
  sql(db, "SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = 'artifact'").get() ? countArtifacts(db) : 0;

export function renameArtifact(db: DatabaseSync, artifactId: string, title: string, at: Date) {
  const name = parseField(ProjectName, title, "title");
  const time = toIsoTimestamp(at);
  transaction(db, () => {
    const artifact = findArtifactOrThrow(db, artifactId);
    checkProjectWritable(db, artifact.projectId, { writable: true });
    sql(db, "UPDATE artifact SET title = ? WHERE id = ?").run(name, artifactId);
    touchArtifact(db, artifact, time);
  });
}

/** Neither the project nor its archiving matters: a job's end is recorded wherever the artifact lies by then. */
export function setArtifactLastJob(db: DatabaseSync, artifactId: string, lastJob: LastJobRecord | null, at: Date) {
  const record = parseField(LastJobRecord.nullable(), lastJob, "lastJob");
  const { changes } = sql(db, "UPDATE artifact SET last_job_json = ?, updated_at = ? WHERE id = ?").run(
    record && JSON.stringify(record),
    toIsoTimestamp(at),
    artifactId,
  );
  if (changes === 0) throw new ArtifactNotFoundError(artifactId);
}

/** Moves the artifact and its project to the top of their lists, as part of the change that calls it. */
export function touchArtifact(db: DatabaseSync, artifact: { id: string; projectId: string }, time: string) {
  sql(db, "UPDATE artifact SET updated_at = ? WHERE id = ?").run(time, artifact.id);
  touchProject(db, artifact.projectId, time);
}

export function touchProject(db: DatabaseSync, projectId: string, time: string) {
  sql(db, "UPDATE project SET updated_at = ? WHERE id = ?").run(time, projectId);
}

const toArtifact = (row: Row): Artifact => ({
  id: text(row.id),
  projectId: text(row.project_id),
  kind: word(ARTIFACT_KINDS, row.kind),
  title: text(row.title),
  lastJob: readJson(LastJobRecord, row.last_job_json, null),
  bundleId: textOrNull(row.bundle_id),
  isSample: flag(row.is_sample),
  createdAt: text(row.created_at),
  updatedAt: text(row.updated_at),
});
