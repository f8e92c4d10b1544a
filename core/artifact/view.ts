/**
 * What the main process tells the screens of exams, lesson plans and decks alike: the artifact and its versions, its
 * last AI job, the curriculum package, and whether an export would be clean.
 */
import { z } from "zod";
import { CURRICULUM_PACKAGE_CODE } from "../base/subjects.ts";
import { BoundedText, ProjectNameText } from "../base/text.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, ErrorCodeText, JobId, MoneyAmount, PositiveInt, Revision, Timestamp, Uuid } from "../base/values.ts";
import { JobStatus, StepStatus } from "../base/vocabularies.ts";
import { JobIssue, VersionSource, VersionStatus, WaitSeconds } from "./record.ts";

/** Counted like a project's name: the store cuts and checks titles in code points. */
export const ArtifactTitle = BoundedText(1, 200);

export const ArtifactHead = z.strictObject({
  id: Uuid,
  projectId: Uuid,
  title: ArtifactTitle,
  createdAt: Timestamp,
  updatedAt: Timestamp,
});
export type ArtifactHead = z.infer<typeof ArtifactHead>;

/** The project that an artifact belongs to. */
export const ArtifactProject = z.strictObject({
  id: Uuid,
  name: ProjectNameText,
  aiOff: z.boolean(),
  archived: z.boolean(),
});
export type ArtifactProject = z.infer<typeof ArtifactProject>;

/** A line of the list of versions. */
export const VersionSummary = z.strictObject({
  id: Uuid,
  seq: PositiveInt,
  status: VersionStatus,
  source: VersionSource,
  createdAt: Timestamp,
});
export type VersionSummary = z.infer<typeof VersionSummary>;

/** The version that a screen shows. */
export const ShownVersion = z.strictObject({
  id: Uuid,
  seq: PositiveInt,
  status: VersionStatus,
  source: VersionSource,
  revision: Revision,
  createdAt: Timestamp,
  updatedAt: Timestamp,
  approvedAt: Timestamp.nullable(),
  /** What the job that made the version cost, once booked. */
  jobAmount: MoneyAmount.nullable(),
  /** It is the artifact's newest. */
  current: z.boolean(),
});
export type ShownVersion = z.infer<typeof ShownVersion>;

/** One call of a job. */
export const JobStepView = z.strictObject({
  seq: PositiveInt,
  attempt: PositiveInt,
  skillId: Utf16Text(1, 50),
  status: StepStatus,
  /** The answer came from the AI cache. */
  cacheUsed: z.boolean(),
  amount: MoneyAmount.nullable(),
  billed: z.boolean(),
  errorCode: ErrorCodeText.nullable(),
});
export type JobStepView = z.infer<typeof JobStepView>;

/** The most steps a screen is told of; of a longer job, the main process sends the newest attempts. */
export const MAX_JOB_STEPS = 200;

/** The last AI job of an artifact. */
export const JobView = z.strictObject({
  id: JobId,
  status: JobStatus,
  /** It replaces what the version held. */
  regenerate: z.boolean(),
  createdAt: Timestamp,
  updatedAt: Timestamp,
  steps: z.array(JobStepView).max(MAX_JOB_STEPS),
  issue: JobIssue.nullable(),
  amount: MoneyAmount.nullable(),
  /** Only while `status` is "waiting_turn". */
  waitSeconds: WaitSeconds.optional(),
  /** Present while `amount` is provisional: the backend has not booked every call yet. */
  costFinal: z.literal(false).optional(),
  /** Present when an exam's answers are checked without generating anything. */
  verifyOnly: z.literal(true).optional(),
  /** Present when a lesson plan is reviewed without generating anything. */
  reviewOnly: z.literal(true).optional(),
});
export type JobView = z.infer<typeof JobView>;

/** The installed curriculum package, as last checked. Version and checksum are null when its manifest cannot be read. */
export const StandardsStatus = z.strictObject({
  code: z.literal(CURRICULUM_PACKAGE_CODE),
  status: z.enum(["valid", "broken", "missing"]),
  version: z.string().nullable(),
  checksum: z.string().nullable(),
  filesChecked: Count,
  checkedAt: Timestamp.nullable(),
});
export type StandardsStatus = z.infer<typeof StandardsStatus>;

/** Why an export carries the draft mark; "sample" is an artifact of the sample project. */
export const EXPORT_REASONS = ["not_approved", "blocking", "sample"] as const;
export const ExportReason = z.enum(EXPORT_REASONS);
export type ExportReason = z.infer<typeof ExportReason>;

/** Whether an export of the version would be clean. */
export const ExportState = z.strictObject({
  clean: z.boolean(),
  reasons: z.array(ExportReason),
  /** `blockingOutsideP10` of the version's gate report. */
  blocking: Count,
});
export type ExportState = z.infer<typeof ExportState>;

/** The teacher closed the save dialog; nothing was written. */
export const UnsavedExport = z.strictObject({ saved: z.literal(false) });

export const SavedExport = z.strictObject({
  saved: z.literal(true),
  /** Without its folder. */
  fileName: Utf16Text(1, 255),
  /** Names the file for `revealExport` until the application closes. */
  exportId: Uuid,
  /** The file carries the draft mark. */
  watermark: z.boolean(),
  reasons: z.array(ExportReason),
});

/** What became of an export through a save dialog. */
export const ExportOutcome = z.discriminatedUnion("saved", [UnsavedExport, SavedExport]);
export type ExportOutcome = z.infer<typeof ExportOutcome>;
