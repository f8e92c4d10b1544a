/** What an exam is called: in lists, on its paper, as a project and as a file. */
import { exportFileName, type FileNameFacts } from "../artifact/file-name.ts";
import { type Subject, subjectName } from "../base/subjects.ts";
import type { ExamExportDocument } from "./export.ts";
import type { ExamSetup, ExamType } from "./setup.ts";

export const examTypeLabels: Record<ExamType, string> = {
  kt15: "Kiểm tra 15 phút",
  kt45: "Kiểm tra 45 phút",
  giua_ky: "Giữa học kỳ",
  cuoi_ky: "Cuối học kỳ",
};

const PAPER_TITLES: Record<ExamType, string> = {
  kt15: "ĐỀ KIỂM TRA 15 PHÚT",
  kt45: "ĐỀ KIỂM TRA 45 PHÚT",
  giua_ky: "ĐỀ KIỂM TRA GIỮA HỌC KỲ",
  cuoi_ky: "ĐỀ KIỂM TRA CUỐI HỌC KỲ",
};

const FILE_PREFIXES: Record<ExamExportDocument, string> = {
  codes: "de",
  appendix: "phu-luc",
  combined: "de-va-phu-luc",
  answers: "dap-an",
  matrix: "ma-tran",
};

/** Only these exams belong to a term, and name it. */
export const isTermExam = (type: ExamType) => type === "giua_ky" || type === "cuoi_ky";

/** A test that is named after its length may have been given another one. */
const withTrueLength = (title: string, { thoiGian }: ExamSetup) => title.replace(/\d+/, String(thoiGian));

export const examShortTitle = (setup: ExamSetup) =>
  `${withTrueLength(examTypeLabels[setup.loaiDe], setup)} · ${subjectName(setup.mon, setup.lop)} ${setup.lop}`;

export function examPaperTitle(setup: ExamSetup) {
  const {
    loaiDe,
    header: { hocKy },
  } = setup;
  const title = withTrueLength(PAPER_TITLES[loaiDe], setup);
  return isTermExam(loaiDe) && hocKy ? `${title} ${hocKy === 1 ? "I" : "II"}` : title;
}

/** For a project that is created together with its exam. */
export const examProjectName = (mon: Subject, lop: number) => `${subjectName(mon, lop)} ${lop} · Đề kiểm tra`;

export const examExportFileName = (facts: FileNameFacts & { document?: ExamExportDocument }) =>
  exportFileName(FILE_PREFIXES[facts.document ?? "codes"], facts);
