/** What the main process tells the interface about projects: lists, counts, history, what a deletion removes. */
import { z } from "zod";
import { ProjectNameText } from "../base/text.ts";
import { Count, PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { AuditAction, AuditResult, Level, ProjectStatus } from "../base/vocabularies.ts";

export const ProjectRow = z.strictObject({
  id: Uuid,
  level: Level,
  name: ProjectNameText,
  status: ProjectStatus,
  aiOff: z.boolean(),
  createdAt: Timestamp,
  updatedAt: Timestamp,
  /** Null: never opened. */
  lastOpenedAt: Timestamp.nullable(),
  /** The project that the onboarding builds to show how things work. */
  isSample: z.boolean(),
});
export type ProjectRow = z.infer<typeof ProjectRow>;

/** How many projects each filter would show, whatever is searched now. Only `archived` counts archived ones. */
export const ProjectCounts = z.strictObject({
  all: Count,
  k12: Count,
  course: Count,
  program: Count,
  archived: Count,
  aiOff: Count,
});
export type ProjectCounts = z.infer<typeof ProjectCounts>;

export const ProjectList = z.strictObject({
  rows: z.array(ProjectRow),
  /** How many projects the filters select before the searched text narrows them. */
  searched: Count,
  counts: ProjectCounts,
});
export type ProjectList = z.infer<typeof ProjectList>;

/** What deleting a project removes. */
export const ProjectImpact = z.strictObject({ artifacts: Count, exportFiles: Count, activeJobs: Count });
export type ProjectImpact = z.infer<typeof ProjectImpact>;

/** A row of a project's audit trail. */
export const ActivityRow = z.strictObject({ id: PositiveInt, at: Timestamp, action: AuditAction, result: AuditResult });
export type ActivityRow = z.infer<typeof ActivityRow>;
