/** What happens to versions without changing them: the audit trail is the only record of it. */
import type { DatabaseSync } from "node:sqlite";
import { Sha256Hex } from "#core/base/values.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { type AuditActor, appendAuditEntry } from "../base/audit.ts";
import { transaction } from "../base/database.ts";
import { accepts, checkFields } from "../base/input.ts";
import { checkProjectWritable } from "../base/project-access.ts";
import { findVersionHead } from "./versions.ts";

/** A run of the quality gates, archived projects included. */
export function recordGateRun(
  db: DatabaseSync,
  { projectId, reportId }: { projectId: string; reportId: string },
  actor: AuditActor,
) {
  checkFields({ reportId: accepts(Sha256Hex, reportId) });
  transaction(db, () => {
    checkProjectWritable(db, projectId, { writable: false });
    appendAuditEntry(db, { action: "gate_run", subjectId: reportId, projectId }, actor);
  });
}

type FileExport = {
  projectId: string;
  versionId: string;
  /** Lower-case words, as are the reasons for the watermark and the name of the document. */
  format: string;
  watermark: boolean;
  reasons: readonly string[];
  /** Which of an exam's documents it is, and how its papers were shuffled. */
  variant?: ExamCodeOptions & { document: string };
};

/** A file made of a version, archived projects included. */
export function recordFileExport(db: DatabaseSync, file: FileExport, actor: AuditActor) {
  const { projectId, versionId } = file;
  transaction(db, () => {
    checkProjectWritable(db, projectId, { writable: false });
    checkFields({ versionId: findVersionHead(db, versionId).artifact.projectId === projectId });
    appendAuditEntry(db, { action: "file_export", subjectId: versionId, projectId, detail: exportDetail(file) }, actor);
  });
}

function exportDetail({ format, watermark, reasons, variant }: FileExport) {
  const detail = `format=${format},watermark=${watermark ? "yes" : "no"},reasons=${reasons.join(":") || "none"}`;
  if (!variant) return detail;
  const shuffle = `${variant.xaoCau ? "q" : ""}${variant.xaoDapAn ? "a" : ""}` || "none";
  return `${detail},doc=${variant.document},codes=${variant.soMaDe},shuffle=${shuffle}`;
}
