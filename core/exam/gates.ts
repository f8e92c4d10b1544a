/** The quality gates' report on an exam version, which the main process sends to the exam editor. */
import { z } from "zod";
import { MucDo, QuestionId, RowKey } from "../base/subjects.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, Timestamp } from "../base/values.ts";

/** The numbers between belong to the gates of lessons and decks. */
export const EXAM_GATE_CODES = ["P1", "P2", "P3", "P4", "P5", "P10", "P11", "P12"] as const;
export const ExamGateCode = z.enum(EXAM_GATE_CODES);
export type ExamGateCode = z.infer<typeof ExamGateCode>;

/**
 * "acked": there are violations, all acknowledged. "broken": the artifact has content, but none that the gate could
 * judge. "na" and "off": the gate does not apply; "pending": it has not run yet.
 */
export const GateResult = z.enum(["pass", "warn", "acked", "block", "broken", "na", "off", "pending"]);
export type GateResult = z.infer<typeof GateResult>;

export const GateLevel = z.enum(["block", "warn"]);
export type GateLevel = z.infer<typeof GateLevel>;

/** Why a gate does not apply: documents are rendered from HTML, or the gate for figures is switched off. */
export const ExamGateNote = z.enum(["html_renderer", "figures_off"]);
export type ExamGateNote = z.infer<typeof ExamGateNote>;

export const EXAM_VIOLATION_KINDS = [
  "cell_count",
  "options",
  "answer_range",
  "answer_flag",
  "unapproved",
  "anchor_missing",
  "anchor_wrong_topic",
  "topic_no_yccd",
  "stamp_missing",
  "stamp_mismatch",
  "essay_plan",
  "essay_points",
] as const;
export const ExamViolationKind = z.enum(EXAM_VIOLATION_KINDS);
export type ExamViolationKind = z.infer<typeof ExamViolationKind>;

/** The key under which a teacher acknowledges a violation of an exam: its kind and its question. */
export const EXAM_ACK_KEY_PATTERN =
  /^(?:answer_flag|anchor_missing|anchor_wrong_topic|topic_no_yccd|essay_plan):q[1-9]\d{0,2}$/;

export const GateViolation = z.strictObject({
  /** Unique within a report; the acknowledgement key when the violation is `ackable`. */
  key: Utf16Text(2, 80),
  gate: ExamGateCode,
  kind: ExamViolationKind,
  level: GateLevel,
  questionId: QuestionId.nullable(),
  row: RowKey.nullable(),
  mucDo: MucDo.nullable(),
  /** What the setup asks for and what the bank holds: questions, or hundredths of a point for "essay_points". */
  need: Count.nullable(),
  have: Count.nullable(),
  /** For "answer_flag": the verification changed the answer, or left the question unconfirmed. */
  detail: z.enum(["changed", "unverified"]).nullable(),
  ackable: z.boolean(),
  /** An acknowledgement counts only while the question is as it was when the teacher gave it. */
  acked: z.boolean(),
  ackedAt: Timestamp.nullable(),
});
export type GateViolation = z.infer<typeof GateViolation>;

export const GateRow = z.strictObject({
  code: ExamGateCode,
  result: GateResult,
  /** How many things the gate judged. */
  units: Count.nullable(),
  violations: Count,
  level: GateLevel,
  note: ExamGateNote.nullable(),
});
export type GateRow = z.infer<typeof GateRow>;

/** How a report adds up, for exams, lesson plans and decks alike. */
export const gateTotals = {
  /** Unacknowledged violations of level "block", and gates that are "broken". */
  blocking: Count,
  /** `blocking` without P10: a draft always lacks its approval. Approval needs 0 here. */
  blockingOutsideP10: Count,
  /** Approval needs 0 here too. */
  unackedWarnings: Count,
};

export const GateReport = z.strictObject({
  /** One for each gate, in the order of `EXAM_GATE_CODES`. */
  rows: z.array(GateRow).length(EXAM_GATE_CODES.length),
  violations: z.array(GateViolation).max(2000),
  ...gateTotals,
});
export type GateReport = z.infer<typeof GateReport>;
