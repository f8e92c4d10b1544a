/** What an exam is called: in lists, on its paper, as a project and as a file. */
import { exportFileName, type FileNameFacts } from "../artifact/file-name.ts";
import { type Subject, subjectName } from "../base/subjects.ts";
import type { ExamExportDocument } from "./export.ts";
import { EXAM_KINDS, type ExamSetup } from "./setup.ts";

const FILE_PREFIXES: Record<ExamExportDocument, string> = {
  codes: "de",
  appendix: "phu-luc",
  combined: "de-va-phu-luc",
  answers: "dap-an",
  matrix: "ma-tran",
};

/** A test that is named after its length may have been given another one. */
const withTrueLength = (title: string, { thoiGian }: ExamSetup) => title.replace(/\d+/, String(thoiGian));

export const examShortTitle = (setup: ExamSetup) =>
  `${withTrueLength(EXAM_KINDS[setup.loaiDe].label, setup)} · ${subjectName(setup.mon, setup.lop)} ${setup.lop}`;

export function examPaperTitle(setup: ExamSetup) {
  const {
    loaiDe,
    header: { hocKy },
  } = setup;
  const { paperTitle, ofTerm } = EXAM_KINDS[loaiDe];
  const title = withTrueLength(paperTitle, setup);
  return ofTerm && hocKy ? `${title} ${hocKy === 1 ? "I" : "II"}` : title;
}

/** For a project that is created together with its exam. */
export const examProjectName = (mon: Subject, lop: number) => `${subjectName(mon, lop)} ${lop} · Đề kiểm tra`;

export const examExportFileName = (facts: FileNameFacts & { document?: ExamExportDocument }) =>
  exportFileName(FILE_PREFIXES[facts.document ?? "codes"], facts);
