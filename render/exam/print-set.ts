/** All documents of an exam, built together: what is previewed, checked and printed is the same set. */
import type { PrintDocument } from "#core/artifact/print-document.ts";
import type { ExamExportDocument, ExamExportPart } from "#core/exam/export.ts";
import { type ExamLayout, examLayout } from "#core/exam/layout.ts";
import type { ExamModel } from "#core/exam/model.ts";
import { defaultCodeOptions, examCodes } from "#core/exam/shuffle.ts";
import { boxedCodeDocument, examCodeDocument } from "./papers.ts";
import { examAnswersDocument, examAppendixDocument, examMatrixDocument } from "./teacher-documents.ts";

export interface ExamPrintSet {
  layout: ExamLayout;
  /** One paper for each code, in order. */
  codes: PrintDocument[];
  teacher: PrintDocument[];
}

export function examDocuments(model: ExamModel, options = defaultCodeOptions(model.setup)): ExamPrintSet {
  const layout = examLayout(model);
  const paper = layout === 1 ? examCodeDocument : boxedCodeDocument;
  return {
    layout,
    codes: examCodes(options.soMaDe).map((code) => paper(model, code, options)),
    teacher:
      layout === 1
        ? [examAppendixDocument(model, options)]
        : [examAnswersDocument(model, options), examMatrixDocument(model)],
  };
}

export const findExamDocument = ({ codes, teacher }: ExamPrintSet, part: ExamExportPart) =>
  codes.find(({ code }) => code === part) ?? teacher.find(({ kind }) => kind === part) ?? null;

/** The documents of one exported file; null for a choice that the layout does not offer. */
export function documentsFor(set: ExamPrintSet, choice: ExamExportDocument) {
  if (choice === "codes") return set.codes;
  if (choice === "combined") return set.layout === 1 ? [...set.codes, ...set.teacher] : null;
  const document = findExamDocument(set, choice);
  return document && [document];
}
