/** All documents of an exam: what is previewed, checked and printed comes from the same builders. */
import type { PrintDocument } from "#core/artifact/print-document.ts";
import type { ExamExportDocument, ExamExportPart } from "#core/exam/export.ts";
import { type ExamLayout, examLayout, exportParts } from "#core/exam/layout.ts";
import type { ExamModel } from "#core/exam/model.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { defaultCodeOptions } from "#core/exam/shuffle.ts";
import { boxedCodeDocument, examCodeDocument } from "./papers.ts";
import { examAnswersDocument, examAppendixDocument, examMatrixDocument } from "./teacher-documents.ts";

export interface ExamPrintSet {
  layout: ExamLayout;
  /** One paper for each code, in order. */
  codes: PrintDocument[];
  teacher: PrintDocument[];
}

function buildPart(model: ExamModel, options: ExamCodeOptions, part: ExamExportPart) {
  switch (part) {
    case "appendix":
      return examAppendixDocument(model, options);
    case "answers":
      return examAnswersDocument(model, options);
    case "matrix":
      return examMatrixDocument(model);
    default:
      return (examLayout(model) === 1 ? examCodeDocument : boxedCodeDocument)(model, part, options);
  }
}

export function examDocuments(model: ExamModel, options = defaultCodeOptions(model.setup)): ExamPrintSet {
  const layout = examLayout(model);
  const documents = exportParts(layout, options).map((part) => buildPart(model, options, part));
  return { layout, codes: documents.slice(0, options.soMaDe), teacher: documents.slice(options.soMaDe) };
}

/** One document of the set, without building the others; null for a part that the set does not have. */
export const examPartDocument = (model: ExamModel, options: ExamCodeOptions, part: ExamExportPart) =>
  exportParts(examLayout(model), options).includes(part) ? buildPart(model, options, part) : null;

export const findExamDocument = ({ codes, teacher }: ExamPrintSet, part: ExamExportPart) =>
  codes.find(({ code }) => code === part) ?? teacher.find(({ kind }) => kind === part) ?? null;

/** The documents of one exported file; null for a choice that the layout does not offer. */
export function documentsFor(set: ExamPrintSet, choice: ExamExportDocument) {
  if (choice === "codes") return set.codes;
  if (choice === "combined") return set.layout === 1 ? [...set.codes, ...set.teacher] : null;
  const document = findExamDocument(set, choice);
  return document && [document];
}
