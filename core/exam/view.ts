/** What the main process tells the interface about exams: their list, one version with all its screen needs, and costs. */
import { z } from "zod";
import { CostEstimate } from "../ai/backend.ts";
import { ModelTier } from "../ai/skills.ts";
import { StandardsStamp, VersionStatus } from "../artifact/record.ts";
import {
  ArtifactHead,
  ArtifactProject,
  ArtifactTitle,
  ExportState,
  JobView,
  ShownVersion,
  StandardsStatus,
  VersionSummary,
} from "../artifact/view.ts";
import { QuestionId } from "../base/subjects.ts";
import { Count, Hex8, PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { GateReport } from "./gates.ts";
import { ExamModel } from "./model.ts";

/** An exam in the list of its project, told by its newest version. */
export const ExamListRow = z.strictObject({
  artifactId: Uuid,
  title: ArtifactTitle,
  status: VersionStatus,
  seq: PositiveInt,
  /** 0 when the exam cannot be read. */
  questions: Count,
  updatedAt: Timestamp,
});
export type ExamListRow = z.infer<typeof ExamListRow>;

export const VersionRow = z.strictObject({
  ...VersionSummary.shape,
  /** 0 when the version cannot be read. */
  questions: Count,
});
export type VersionRow = z.infer<typeof VersionRow>;

/** One version of an exam. */
export const ExamView = z.strictObject({
  artifact: ArtifactHead,
  project: ArtifactProject,
  /** Newest first. */
  versions: z.array(VersionRow).min(1),
  version: ShownVersion,
  model: ExamModel,
  stamp: z.array(StandardsStamp),
  /** An older version, or an archived project: nothing can be edited, exports still work. */
  readOnly: z.boolean(),
  gates: GateReport,
  /** What an acknowledgement of a warning about each question must carry to count. */
  fingerprints: z.record(QuestionId, Hex8),
  job: JobView.nullable(),
  standards: StandardsStatus,
  export: ExportState,
});
export type ExamView = z.infer<typeof ExamView>;

/** What a run would cost: writing the questions part by part, checking them, or the check alone. */
export const ExamEstimate = z.strictObject({
  steps: z
    .array(
      z.strictObject({
        skillId: z.enum(["k12.exam.items", "k12.exam.verify"]),
        calls: z.int().min(1).max(40),
        tier: ModelTier,
      }),
    )
    .min(1)
    .max(2),
  ...CostEstimate.shape,
});
export type ExamEstimate = z.infer<typeof ExamEstimate>;
