/**
 * What the main process tells the interface about lesson plans and slide decks: their list, one version with all its
 * screen needs, and what a run of the AI would cost.
 */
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
import { PositiveInt, SkillId, Timestamp, Uuid } from "../base/values.ts";
import { JobStatus } from "../base/vocabularies.ts";
import { DeckModel, MAX_SLIDES, SlidePosition } from "./deck-model.ts";
import { OUTLINE_SLIDES_MAX } from "./deck-skills.ts";
import { TeachGateReport } from "./gates.ts";
import { TeachKind } from "./kinds.ts";
import { LessonModel } from "./lesson-model.ts";
import { TEACH_PART_SKILLS } from "./skill-base.ts";

/** A lesson plan or deck in the list of its project, told by its newest version. */
export const TeachListRow = z.strictObject({
  kind: TeachKind,
  artifactId: Uuid,
  title: ArtifactTitle,
  status: VersionStatus,
  seq: PositiveInt,
  updatedAt: Timestamp,
  /** Shared by a lesson plan and a deck that were created together. */
  bundleId: Uuid.nullable(),
});
export type TeachListRow = z.infer<typeof TeachListRow>;

/** The other artifact of the same bundle. */
export const SiblingRow = z.strictObject({
  kind: TeachKind,
  artifactId: Uuid,
  title: ArtifactTitle,
  status: VersionStatus,
  /** Of its last job. */
  job: JobStatus.nullable(),
});
export type SiblingRow = z.infer<typeof SiblingRow>;

export const TeachJobView = z.strictObject({
  ...JobView.shape,
  /** The skill whose call ended the job in failure. */
  failedSkill: SkillId.optional(),
});
export type TeachJobView = z.infer<typeof TeachJobView>;

const viewFields = {
  artifact: z.strictObject({ ...ArtifactHead.shape, bundleId: Uuid.nullable() }),
  project: ArtifactProject,
  /** Newest first. */
  versions: z.array(VersionSummary).min(1),
  version: ShownVersion,
  stamp: z.array(StandardsStamp),
  /** An older version, an archived project, a deck at work: nothing can be edited, exports still work. */
  readOnly: z.boolean(),
  gates: TeachGateReport,
  job: TeachJobView.nullable(),
  standards: StandardsStatus,
  export: ExportState,
  sibling: SiblingRow.nullable(),
};

/** One version of a lesson plan. */
export const LessonView = z.strictObject({ kind: z.literal("lesson"), ...viewFields, model: LessonModel });
export type LessonView = z.infer<typeof LessonView>;

/** One version of a slide deck. */
export const DeckView = z.strictObject({
  kind: z.literal("deck"),
  ...viewFields,
  /** The assistant's proposal that waits for this state of the version, and the slides that it writes anew. */
  deXuat: z.strictObject({ id: Uuid, viTri: z.array(SlidePosition).max(MAX_SLIDES) }).nullable(),
  model: DeckModel,
});
export type DeckView = z.infer<typeof DeckView>;

const PricedSkill = z.enum([
  ...TEACH_PART_SKILLS,
  "k12.deck.outline",
  "k12.deck.slide",
  "k12.deck.edit",
  "k12.deck2.outline",
  "k12.deck2.slide",
  "k12.deck2.edit",
]);

/** What one part of a run would cost. */
export const TeachEstimatePart = z.strictObject({
  /** The lesson body with its review; the review alone; the deck. */
  part: z.enum(["lesson", "review", "deck"]),
  steps: z
    .array(
      z.strictObject({
        skillId: PricedSkill,
        /** One for each slide that an outline may have. */
        calls: z.int().min(1).max(OUTLINE_SLIDES_MAX),
        tier: ModelTier,
      }),
    )
    .min(1)
    .max(2),
  lower: CostEstimate.shape.lower,
  upper: CostEstimate.shape.upper,
});
export type TeachEstimatePart = z.infer<typeof TeachEstimatePart>;

/** A bundle has two parts, lesson and deck. */
export const TeachEstimate = z.strictObject({
  parts: z.array(TeachEstimatePart).min(1).max(2),
  ...CostEstimate.shape,
});
export type TeachEstimate = z.infer<typeof TeachEstimate>;
