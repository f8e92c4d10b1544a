/** Which documents an exam is printed as, and what its heading still lacks. */
import { isBlank } from "../base/plain-text.ts";
import { type ExamExportDocument, type ExamExportPart, MISSING_HEADER_FIELDS } from "./export.ts";
import type { ExamModel } from "./model.ts";
import { EXAM_KINDS, type ExamCodeOptions, type ExamSetup } from "./setup.ts";
import { examCodes } from "./shuffle.ts";

export type ExamLayout = 1 | 2;

export const examLayout = (model: Pick<ExamModel, "layout">): ExamLayout => model.layout ?? 1;

export const exportDocuments = (layout: ExamLayout): ExamExportDocument[] =>
  layout === 1 ? ["codes", "appendix", "combined"] : ["codes", "answers", "matrix"];

/** What the preview can show: each paper, then the other documents. */
export const exportParts = (layout: ExamLayout, { soMaDe }: ExamCodeOptions): ExamExportPart[] => [
  ...examCodes(soMaDe),
  ...(layout === 1 ? (["appendix"] as const) : (["answers", "matrix"] as const)),
];

export function missingHeaderFields({ header, loaiDe }: ExamSetup) {
  const missing = {
    truong: isBlank(header.truong),
    namHoc: isBlank(header.namHoc),
    hocKy: EXAM_KINDS[loaiDe].ofTerm && header.hocKy === null,
  };
  return MISSING_HEADER_FIELDS.filter((field) => missing[field]);
}
