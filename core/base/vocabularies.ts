/** The words for states, roles and audited actions that the store, the main process and the interface share. */
import { z } from "zod";

export const LEVELS = ["k12", "course", "program"] as const;
export const Level = z.enum(LEVELS);
export type Level = z.infer<typeof Level>;

export const LEVEL_LABELS: Record<Level, string> = { k12: "Phổ thông", course: "Học phần", program: "Chương trình" };

export const ProjectStatus = z.enum(["active", "archived"]);
export type ProjectStatus = z.infer<typeof ProjectStatus>;

/** The roles in which a store write is made. */
export const WORK_PROFILES = ["GVPT", "GVDH", "TBM", "DBCL", "HDCT", "BGH"] as const;
export const WorkProfile = z.enum(WORK_PROFILES);
export type WorkProfile = z.infer<typeof WorkProfile>;

export const WorkProfileList = z
  .array(WorkProfile)
  .min(1)
  .refine((profiles) => new Set(profiles).size === profiles.length, "hồ sơ bị lặp");
export type WorkProfileList = z.infer<typeof WorkProfileList>;

/** One text of the profiles, in the order of `WORK_PROFILES`, whatever the order of the list. */
export const joinWorkProfiles = (profiles: readonly WorkProfile[]) =>
  WORK_PROFILES.filter((profile) => profiles.includes(profile)).join(",");

/** Reads what `joinWorkProfiles` made; unknown codes are left out. */
export const splitWorkProfiles = (text: string) =>
  text.split(",").filter((code): code is WorkProfile => WORK_PROFILES.includes(code as WorkProfile));

export const JOB_STATUSES = [
  "queued",
  "waiting_network",
  "waiting_turn",
  "running",
  "done",
  "error",
  "cancelled",
  "expired",
] as const;
export const JobStatus = z.enum(JOB_STATUSES);
export type JobStatus = z.infer<typeof JobStatus>;

/** A job in one of these holds its artifact: no second job may start on it. */
export const ACTIVE_JOB_STATUSES = ["queued", "waiting_network", "waiting_turn", "running"] as const;

/** Kept for good once reached; "error" and "expired" are not final. */
export const FINAL_JOB_STATUSES = ["done", "cancelled"] as const;

export const STEP_STATUSES = ["pending", "running", "done", "error", "interrupted", "cancelled"] as const;
export const StepStatus = z.enum(STEP_STATUSES);
export type StepStatus = z.infer<typeof StepStatus>;

/** Why a job waits; it carries a reason only while it is "queued". */
export const QUEUE_REASONS = ["project_ai_off", "estimate_raised"] as const;
export const QueueReason = z.enum(QUEUE_REASONS);
export type QueueReason = z.infer<typeof QueueReason>;

export const AUDIT_ACTIONS = [
  "project_create",
  "artifact_edit",
  "ai_job_run",
  "gate_run",
  "warning_ack",
  "artifact_approve",
  "artifact_sign",
  "artifact_notarize",
  "file_export",
  "package_export",
  "package_import",
  "project_ai_disable",
  "project_ai_enable",
  "project_archive",
  "project_unarchive",
  "project_delete",
  "store_backup",
  "store_restore",
  "store_relocate",
] as const;
export const AuditAction = z.enum(AUDIT_ACTIONS);
export type AuditAction = z.infer<typeof AuditAction>;

export const AUDIT_RESULTS = ["success", "failure"] as const;
export const AuditResult = z.enum(AUDIT_RESULTS);
export type AuditResult = z.infer<typeof AuditResult>;

/** The name of the database file inside the store folder. */
export const STORE_DB_FILE = "lessora.db";
