/** An exam as the store keeps it in each version, and as the main process hands it to the exam editor. */
import { z } from "zod";
import { QuestionId } from "../base/subjects.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { ExamQuestion } from "./questions.ts";
import { ExamSetup, MAX_QUESTIONS, prefillFields } from "./setup.ts";

export const MAX_CHANGE_REASON = 500;

/** A question that the AI changed when it solved the exam again. */
export const VerificationChange = z.strictObject({
  id: QuestionId,
  /** Another answer is right now. */
  answer: z.boolean(),
  /** The stem, the options or the marking guide read differently. */
  content: z.boolean(),
  lyDo: Utf16Text(0, MAX_CHANGE_REASON),
});
export type VerificationChange = z.infer<typeof VerificationChange>;

/**
 * How the check of a generated exam ended. "rejected": its answer broke the contract; "failed": its call failed;
 * "partial": it went through another number of questions than there are, or some of its changes could not be applied;
 * "stopped": the teacher cancelled the job or turned AI off.
 */
export const VERIFY_STATES = ["not_needed", "verified", "rejected", "failed", "partial", "stopped"] as const;
export const VerifyState = z.enum(VERIFY_STATES);
export type VerifyState = z.infer<typeof VerifyState>;

/** "structure" only stands in older records. */
export const VERIFY_REASONS = [
  "structure",
  "contract",
  "call_failed",
  "count",
  "dropped",
  "cancelled",
  "ai_off",
] as const;
export const VerifyReason = z.enum(VERIFY_REASONS);
export type VerifyReason = z.infer<typeof VerifyReason>;

export const VerificationRecord = z.strictObject({
  state: VerifyState,
  /** Null for "not_needed" and "verified". */
  reason: VerifyReason.nullable(),
  /** In the order of the questions. */
  changes: z.array(VerificationChange).max(MAX_QUESTIONS),
  /**
   * Only with "partial": questions whose answers stay in doubt, besides the multiple-choice questions at levels 3 and
   * 4, which always do.
   */
  unsettled: z.union([z.literal("all"), z.array(QuestionId).min(1).max(MAX_QUESTIONS)]).optional(),
});
export type VerificationRecord = z.infer<typeof VerificationRecord>;

export const EXAM_MODEL_FORMAT = 1;

export const ExamModel = z
  .strictObject({
    format: z.literal(EXAM_MODEL_FORMAT),
    setup: ExamSetup,
    /** Multiple-choice questions first. */
    questions: z.array(ExamQuestion).max(MAX_QUESTIONS),
    /** Null until a job has stored how the verification ended. */
    verify: VerificationRecord.nullable(),
    /** The setup fields that the assistant filled, for the screens to mark until the setup is saved. */
    prefilled: z.array(z.enum(prefillFields)).max(prefillFields.length),
    /** 2 prints answers and matrix as two documents; without it, as in older exams, they are one appendix. */
    layout: z.literal(2).optional(),
  })
  .refine(({ questions }) => new Set(questions.map((question) => question.id)).size === questions.length, {
    path: ["questions"],
    error: "mã câu bị lặp",
  })
  .refine(
    ({ questions, setup }) => {
      const rows = new Set(setup.matrix.map((row) => row.key));
      return questions.every((question) => rows.has(question.row));
    },
    { path: ["questions"], error: "câu thuộc dòng không có trong ma trận" },
  );
export type ExamModel = z.infer<typeof ExamModel>;
