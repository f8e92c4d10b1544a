/** Long AI work: what each job is doing, so that a screen or a restart can tell from the store alone. */
import { randomUUID } from "node:crypto";
import type { DatabaseSync } from "node:sqlite";
import { MoneyAmount } from "#core/base/values.ts";
import {
  ACTIVE_JOB_STATUSES,
  FINAL_JOB_STATUSES,
  JOB_STATUSES,
  type JobStatus,
  QueueReason,
} from "#core/base/vocabularies.ts";
import { type AuditActor, appendAuditEntry } from "../base/audit.ts";
import { count, type Row, sql, text, textOrNull, transaction, where, word, wordOrNull } from "../base/database.ts";
import { JobFinishedError, JobNotFoundError, ProjectAiOffError, ProjectArchivedError } from "../base/errors.ts";
import { accepts, checkFields, matches } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";
import { findProjectOrThrow } from "../projects/records.ts";

export type JobRecord = {
  id: string;
  projectId: string;
  kind: string;
  artifactKind: string;
  status: JobStatus;
  queueReason: QueueReason | null;
  /** The upper bound of the estimate that the teacher confirmed. */
  confirmedUpperBound: string | null;
  createdAt: string;
  updatedAt: string;
  progressAt: string;
};

/**
 * Reads each column through a helper for its type; status and queue reason are read against their
 * lists of known words.
 */
const toJob = (row: Row): JobRecord => ({
  id: text(row.id),
  projectId: text(row.project_id),
  kind: text(row.kind),
  artifactKind: text(row.artifact_kind),
  status: word(JOB_STATUSES, row.status),
  queueReason: wordOrNull(QueueReason.options, row.queue_reason),
  confirmedUpperBound: textOrNull(row.confirmed_upper_bound),
  createdAt: text(row.created_at),
  updatedAt: text(row.updated_at),
  progressAt: text(row.progress_at),
});

export const isFinalJobStatus = (status: JobStatus) => FINAL_JOB_STATUSES.some((final) => final === status);

type NewJob = {
  projectId: string;
  kind: string;
  artifactKind: string;
  status?: "queued" | "waiting_network";
  confirmedUpperBound?: string | null;
};

/**
 * Checks the fields first and the project second, then stores the job and reads it back, so the
 * caller gets the record as the store holds it. Throws when the project is unknown, archived or
 * has AI turned off.
 */
export function insertJob(db: DatabaseSync, job: NewJob, actor: AuditActor) {
  const { projectId, kind, artifactKind, status = "queued", confirmedUpperBound = null } = job;
  // Both kinds are 1 to 50 characters from a small set: k12.exam.generate passes, K fails for its
  // capital.
  const isKind = (value: string) => matches(/^[a-z0-9._-]{1,50}$/, value);
  checkFields({
    kind: isKind(kind),
    artifactKind: isKind(artifactKind),
    status: ["queued", "waiting_network"].includes(status),
    confirmedUpperBound: accepts(MoneyAmount.nullable(), confirmedUpperBound),
  });
  const id = randomUUID();
  const time = toIsoTimestamp(actor.at);
  // The project is read in the same transaction as the insert, so that it cannot be archived
  // between the check and the new row. The audit entry is in it too: a job and its entry are
  // stored together or not at all.
  transaction(db, () => {
    const project = findProjectOrThrow(db, projectId);
    if (project.status === "archived") throw new ProjectArchivedError(projectId);
    if (project.aiOff) throw new ProjectAiOffError(projectId);
    sql(
      db,
      `INSERT INTO job (id, project_id, kind, artifact_kind, status, confirmed_upper_bound,
                        created_at, updated_at, progress_at)
       VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7, ?7)`,
    ).run(id, projectId, kind, artifactKind, status, confirmedUpperBound, time);
    appendAuditEntry(db, { action: "ai_job_run", subjectId: id, projectId }, actor);
  });
  return findJobOrThrow(db, id);
}

export function findJob(db: DatabaseSync, id: string) {
  const row = sql(db, "SELECT * FROM job WHERE id = ?").get(id);
  return row ? toJob(row) : null;
}

export function findJobOrThrow(db: DatabaseSync, id: string) {
  const job = findJob(db, id);
  if (!job) throw new JobNotFoundError(id);
  return job;
}

/** A job that is done or cancelled stays so. Only a queued job has a reason to wait. */
export function setJobStatus(
  db: DatabaseSync,
  id: string,
  status: JobStatus,
  at: Date,
  reason: QueueReason | null = null,
) {
  // A reason with a status other than queued is refused here, before the job is looked up.
  checkFields({
    status: JOB_STATUSES.includes(status),
    reason: reason === null || (accepts(QueueReason, reason) && status === "queued"),
  });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const job = findJobOrThrow(db, id);
    // Repeating the final status is let through to the next line: done to done returns the stored
    // job, done to running throws.
    if (isFinalJobStatus(job.status) && job.status !== status) throw new JobFinishedError(id, job.status);
    // Nothing changed, so no time is written and a repeated call does not look like progress. A
    // queued job with a new reason does not stop here.
    if (job.status === status && job.queueReason === reason) return job;
    sql(db, "UPDATE job SET status = ?1, queue_reason = ?2, updated_at = ?3, progress_at = ?3 WHERE id = ?4").run(
      status,
      reason,
      time,
      id,
    );
    return findJobOrThrow(db, id);
  });
}

/** Newest first. */
export function listJobs(
  db: DatabaseSync,
  { projectId, statuses }: { projectId?: string; statuses?: readonly JobStatus[] } = {},
) {
  checkFields({ statuses: statuses === undefined || statuses.every((status) => JOB_STATUSES.includes(status)) });
  // An empty list asks for no status and gets no job; leaving statuses out sets no limit.
  if (statuses?.length === 0) return [];
  // json_each unpacks one bound JSON text, so a list of any length needs a single placeholder.
  const { clause, values } = where({
    "project_id = ?": projectId,
    "status IN (SELECT value FROM json_each(?))": statuses && JSON.stringify(statuses),
  });
  // ISO timestamps sort as text in order of time; the id settles equal times, so that the order
  // stays the same between calls.
  return sql(db, `SELECT * FROM job ${clause} ORDER BY created_at DESC, id`)
    .all(...values)
    .map(toJob);
}

/** Of one project, or of all. */
export function countActiveJobs(db: DatabaseSync, projectId?: string) {
  // An unknown project counts 0 instead of throwing, since the project itself is not looked up.
  const { clause, values } = where({
    "status IN (SELECT value FROM json_each(?))": JSON.stringify(ACTIVE_JOB_STATUSES),
    "project_id = ?": projectId,
  });
  return count(db, `SELECT count(*) FROM job ${clause}`, ...values);
}
