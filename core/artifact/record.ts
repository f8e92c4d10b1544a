/**
 * What exams, lesson plans and decks have in common where the store keeps them and the interface lists them: kinds,
 * versions, the curriculum package they were made with, and their last AI job.
 */
import { z } from "zod";
import { MucDo, RowKey, STANDARDS_CODE_PATTERN, STANDARDS_VERSION_PATTERN } from "../base/subjects.ts";
import { Count, ErrorCodeText, JobId, MoneyAmount, Sha256Hex, SkillId } from "../base/values.ts";

/** The artifacts of a bundle are listed in this order. */
export const ARTIFACT_KINDS = ["exam", "lesson", "deck"] as const;
export const ArtifactKind = z.enum(ARTIFACT_KINDS);
export type ArtifactKind = z.infer<typeof ArtifactKind>;

export const VersionStatus = z.enum(["draft", "approved"]);
export type VersionStatus = z.infer<typeof VersionStatus>;

/**
 * How a version came to be. "setup" is the first version, which a first generation fills in place; "generated" and
 * "regenerated" were added by a job, "edited" by the teacher's change to an approved version.
 */
export const VersionSource = z.enum(["setup", "generated", "regenerated", "edited"]);
export type VersionSource = z.infer<typeof VersionSource>;

/** The curriculum package that a version was made with. */
export const StandardsStamp = z.strictObject({
  code: z.string().regex(STANDARDS_CODE_PATTERN),
  version: z.string().regex(STANDARDS_VERSION_PATTERN),
  checksum: Sha256Hex,
});
export type StandardsStamp = z.infer<typeof StandardsStamp>;

/** A matrix cell that a generated bank does not fill as asked. */
export const CellShortfall = z.strictObject({ row: RowKey, mucDo: MucDo, need: Count, have: Count });
export type CellShortfall = z.infer<typeof CellShortfall>;

/** Why a job ended without its result. */
export const JobIssue = z.discriminatedUnion("kind", [
  // A full matrix: 40 rows at 4 levels.
  z.strictObject({ kind: z.literal("cells"), cells: z.array(CellShortfall).max(160) }),
  z.strictObject({ kind: z.literal("error"), code: ErrorCodeText }),
]);
export type JobIssue = z.infer<typeof JobIssue>;

/** How long a call waits for its turn after the backend refused it with "IN_FLIGHT_LIMIT". */
export const WaitSeconds = z.int().min(1).max(600);

/** The last AI job of an artifact, as the store keeps it beside the artifact. */
export const LastJobRecord = z.strictObject({
  jobId: JobId,
  regenerate: z.boolean(),
  /** Null while the job runs and when it ended well. */
  issue: JobIssue.nullable(),
  /** What the job cost; null while nothing is booked. */
  amount: MoneyAmount.nullable(),
  waitSeconds: WaitSeconds.optional(),
  /** Present while a call that was stopped or lost may still be booked: `amount` is provisional. */
  costFinal: z.literal(false).optional(),
  /**
   * The cache nonce of the regeneration that this job continues, so that calls which already succeeded are answered
   * from the AI cache.
   */
  nonce: JobId.optional(),
  /** Lessons and decks: the skill whose call ran out of attempts. */
  failedSkill: SkillId.optional(),
});
export type LastJobRecord = z.infer<typeof LastJobRecord>;
