/**
 * The quality gates' report on a version of a lesson plan or deck, which the main process sends to its editor, and the
 * keys under which the teacher acknowledges its warnings.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, Hex8, Timestamp } from "../base/values.ts";
import { type ExamGateCode, GateLevel, GateResult, gateTotals } from "../exam/gates.ts";
import { SlidePosition } from "./deck-model.ts";
import { LessonUnitKey } from "./lesson-model.ts";

/**
 * A lesson plan has P1, P2, P6, P7, P10, P11 and P12, a deck P1, P2, P8, P9, P10 and P12:
 * - P1, P2: rendering of exam documents; do not apply here
 * - P6: every part of the plan is filled
 * - P7: the minutes of the activities add up to a lesson, and none has 0
 * - P8: the deck has slides, and as many quiz questions of each level as its setup asks for
 * - P9: every slide passed its check
 * - P10: the version is approved
 * - P11: every activity serves a learning outcome
 * - P12: the version was made with the installed curriculum package
 */
export const TEACH_GATE_CODES = ["P1", "P2", "P6", "P7", "P8", "P9", "P10", "P11", "P12"] as const;
export const TeachGateCode = z.enum(TEACH_GATE_CODES);
export type TeachGateCode = z.infer<typeof TeachGateCode>;

/** A gate of any kind of artifact. */
export type GateCode = ExamGateCode | TeachGateCode;

/** Why a gate does not apply: documents are rendered from HTML, or the topic has no learning outcomes. */
export const TEACH_GATE_NOTES = ["html_renderer", "no_yccd"] as const;
export const TeachGateNote = z.enum(TEACH_GATE_NOTES);
export type TeachGateNote = z.infer<typeof TeachGateNote>;

export const TEACH_VIOLATION_KINDS = [
  "lesson_unit", // P6, key "unit:muc_tieu.kien_thuc"
  "minutes_total", // P7, key "minutes_total"
  "minutes_zero", // P7, key "minutes_zero:hd1"
  "deck_count", // P8, key "deck_count"
  "deck_level", // P8, key "deck_level:l1", to acknowledge
  "slide_check", // P9, key "check:s0001", to acknowledge
  "anchor_missing", // P11, key "anchor_missing:hd1", to acknowledge
  "unapproved", // P10, key "unapproved"
  "stamp_missing", // P12, key "stamp"
  "stamp_mismatch", // P12, key "stamp"
] as const;
export const TeachViolationKind = z.enum(TEACH_VIOLATION_KINDS);
export type TeachViolationKind = z.infer<typeof TeachViolationKind>;

/** The keys under which a teacher acknowledges a warning: an activity without a learning outcome … */
export const LESSON_ACK_KEY = /^anchor_missing:hd[1-4]$/;
/** … a slide's check, or the quiz questions of a level. */
export const DECK_ACK_KEY = /^(?:check:s[0-9a-z]{4,12}|deck_level:l[1-4])$/;

export const TeachGateViolation = z.strictObject({
  /** The acknowledgement key when the violation is `ackable`. */
  key: Utf16Text(2, 80),
  gate: TeachGateCode,
  kind: TeachViolationKind,
  level: GateLevel,
  unit: LessonUnitKey.nullable(),
  activity: z.int().min(1).max(4).nullable(),
  slide: SlidePosition.nullable(),
  /** What the gate asks for and what it found: minutes, slides or questions. */
  need: Count.nullable(),
  have: Count.nullable(),
  /** Of what was judged; an acknowledgement repeats it and counts only while it is the same. */
  fingerprint: Hex8.nullable(),
  ackable: z.boolean(),
  acked: z.boolean(),
  /** The latest acknowledgement with the current fingerprint. */
  ackedAt: Timestamp.nullable(),
});
export type TeachGateViolation = z.infer<typeof TeachGateViolation>;

export const TeachGateRow = z.strictObject({
  code: TeachGateCode,
  result: GateResult,
  /** How many things the gate judged. */
  units: Count.nullable(),
  violations: Count,
  level: GateLevel,
  note: TeachGateNote.nullable(),
});
export type TeachGateRow = z.infer<typeof TeachGateRow>;

export const TeachGateReport = z.strictObject({
  rows: z.array(TeachGateRow).min(6).max(7),
  violations: z.array(TeachGateViolation).max(500),
  ...gateTotals,
});
export type TeachGateReport = z.infer<typeof TeachGateReport>;
