/** Deletes a project with all it owns, and tells beforehand what that would be. */
import type { DatabaseSync } from "node:sqlite";
import { countActiveJobs } from "./ai/jobs.ts";
import { type AuditActor, appendAuditEntry } from "./base/audit.ts";
import { count, sql, text, transaction } from "./base/database.ts";
import { InTransactionError, JobsRunningError } from "./base/errors.ts";
import { collectUnreferencedFiles, type FileObject, unlinkStoredFiles } from "./base/files.ts";
import { findProjectOrThrow } from "./projects/records.ts";

export function countProjectFiles(db: DatabaseSync, id: string) {
  findProjectOrThrow(db, id);
  const files = (kind: string) =>
    count(db, "SELECT count(DISTINCT sha256) FROM file_ref WHERE project_id = ? AND kind = ?", id, kind);
  return { renderFiles: files("render"), sourceFiles: files("source"), activeJobs: countActiveJobs(db, id) };
}

/**
 * Files that other projects use too are kept. Refused inside a transaction of the caller: undoing that one would bring
 * back rows whose files are gone.
 */
export function removeProject(db: DatabaseSync, id: string, actor: AuditActor) {
  if (db.isTransaction) throw new InTransactionError("deleteProject");
  const { hashes, orphans } = transaction(db, () => {
    findProjectOrThrow(db, id);
    const activeJobs = countActiveJobs(db, id);
    if (activeJobs > 0) throw new JobsRunningError(activeJobs);
    const hashes = sql(db, "SELECT DISTINCT sha256 FROM file_ref WHERE project_id = ?")
      .all(id)
      .map((row) => text(row.sha256));
    sql(db, "DELETE FROM project WHERE id = ?").run(id);
    const orphans = collectUnreferencedFiles(db, hashes);
    appendAuditEntry(db, { action: "project_delete", subjectId: id, projectId: id }, actor);
    return { hashes, orphans };
  });
  return {
    removedFiles: orphans.filter((file) => isRemoved(db, file)).length,
    keptSharedFiles: hashes.length - orphans.length,
  };
}

function isRemoved(db: DatabaseSync, file: FileObject) {
  try {
    return unlinkStoredFiles(db, [file]) === 1;
  } catch {
    return false; // It stays on the disk without a row: the project is deleted all the same.
  }
}
