/** What the main process tells the export screen of an exam: its documents, the checks on them, and what was written. */
import { z } from "zod";
import { ExamCode, MAX_EXAM_CODES } from "../artifact/exam-code.ts";
import { SavedExport, UnsavedExport } from "../artifact/view.ts";
import { Count } from "../base/values.ts";
import { ExamCodeOptions } from "./setup.ts";

/**
 * The papers; then, in the older print layout, the appendix and everything in one file; in the newer one, the answers
 * with their marking guide, and the matrix with its specification.
 */
export const EXAM_EXPORT_DOCUMENTS = ["codes", "appendix", "combined", "answers", "matrix"] as const;
export const ExamExportDocument = z.enum(EXAM_EXPORT_DOCUMENTS);
export type ExamExportDocument = z.infer<typeof ExamExportDocument>;

/** What can be previewed: the paper of one code, or another document. */
export const ExamExportPart = z.union([ExamCode, z.enum(["appendix", "answers", "matrix"])]);
export type ExamExportPart = z.infer<typeof ExamExportPart>;

/** Only the first three stop an export. */
export const EXPORT_CHECK_CODES = [
  "codes_complete", // every paper holds all questions and their options
  "answers_match", // the answer table is right for the option order of every paper
  "no_answers", // no paper gives away answers, matrix or marking guide
  "points_total", // the printed points add up to the scale
  "distinct_codes", // no two papers are the same
  "header_fields", // the heading names school, school year and, where it matters, term
] as const;
export const ExportCheckCode = z.enum(EXPORT_CHECK_CODES);
export type ExportCheckCode = z.infer<typeof ExportCheckCode>;

/** "broken": there was nothing to check; "na": the check does not apply to this exam. */
export const ExportCheckResult = z.enum(["pass", "warn", "info", "block", "broken", "na"]);
export type ExportCheckResult = z.infer<typeof ExportCheckResult>;

export const MISSING_HEADER_FIELDS = ["truong", "namHoc", "hocKy"] as const;

export const ExportCheck = z.strictObject({
  code: ExportCheckCode,
  result: ExportCheckResult,
  /** How many things were checked. */
  units: Count,
  /** Groups of identical codes for "distinct_codes", else the codes that fail in one group. */
  codes: z.array(z.array(ExamCode).max(MAX_EXAM_CODES)).max(MAX_EXAM_CODES),
  /** The empty ones, for "header_fields". */
  fields: z.array(z.enum(MISSING_HEADER_FIELDS)).max(MISSING_HEADER_FIELDS.length),
  /** For "points_total": the printed total minus the scale, in hundredths of a point. */
  diff: z.int(),
});
export type ExportCheck = z.infer<typeof ExportCheck>;

export const ExamExportView = z.strictObject({
  /** The stored ones, or those that follow from the setup. */
  options: ExamCodeOptions,
  /** Options are stored for the exam. */
  saved: z.boolean(),
  /** The options of the last export. */
  exportedWith: ExamCodeOptions.nullable(),
  layout: z.literal([1, 2]),
  documents: z.array(ExamExportDocument).min(1).max(3),
  /** The papers by code, then the other documents. */
  parts: z
    .array(ExamExportPart)
    .min(2)
    .max(MAX_EXAM_CODES + 2),
  /** In the order of `EXPORT_CHECK_CODES`. */
  checks: z.array(ExportCheck).length(EXPORT_CHECK_CODES.length),
});
export type ExamExportView = z.infer<typeof ExamExportView>;

export const ExamExportOutcome = z.discriminatedUnion("saved", [
  UnsavedExport,
  z.strictObject({
    ...SavedExport.shape,
    document: ExamExportDocument,
    /** Of a PDF: the printed pages of each document in the file. */
    pages: z
      .array(z.int().min(1).max(999))
      .min(1)
      .max(MAX_EXAM_CODES + 2)
      .optional(),
  }),
]);
export type ExamExportOutcome = z.infer<typeof ExamExportOutcome>;
