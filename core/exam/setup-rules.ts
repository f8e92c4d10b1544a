/** How a setup begins, how it changes its form, and what keeps it from being generated. Both processes judge alike. */
import { truncateText } from "../base/plain-text.ts";
import type { Subject } from "../base/subjects.ts";
import { matrixTotals } from "./matrix.ts";
import { defaultPointsSplit } from "./points.ts";
import { type ExamSetup, MAX_HEADER_FIELD, MAX_QUESTIONS } from "./setup.ts";
import { MAX_ITEMS_PER_CALL } from "./skills.ts";

/** The school's name as a new heading takes it. */
export const headerSchool = (truong: string) => truncateText(truong.trim(), MAX_HEADER_FIELD);

export const defaultExamSetup = ({ mon, lop, truong }: { mon: Subject; lop: number; truong: string }): ExamSetup => ({
  mon,
  lop,
  chuong: [],
  loaiDe: "kt45",
  thoiGian: 45,
  hinhThuc: "tn",
  soBaiTuLuan: 0,
  thangDiem: 10,
  ...defaultPointsSplit(10, "tn"),
  soMaDe: 4,
  header: { so: "", truong: headerSchool(truong), to: "", giaoVien: "", namHoc: "", hocKy: null },
  ghiChu: "",
  matrix: [],
});

/** Another form or scale splits the points anew. */
export function changeExamForm(
  setup: ExamSetup,
  change: Partial<Pick<ExamSetup, "hinhThuc" | "thangDiem">>,
): ExamSetup {
  const { hinhThuc = setup.hinhThuc, thangDiem = setup.thangDiem } = change;
  const soBaiTuLuan = hinhThuc === "tn" ? 0 : setup.soBaiTuLuan || 1;
  return { ...setup, hinhThuc, thangDiem, ...defaultPointsSplit(thangDiem, hinhThuc), soBaiTuLuan };
}

/** Every problem in the order in which they are told, with the field that a refusal names for it. */
const PROBLEM_FIELDS = {
  no_topics: "matrix",
  matrix_empty: "matrix",
  too_many: "matrix",
  points_sum: "diem",
  essays_range: "soBaiTuLuan",
  essay_points: "diem",
} as const;
export type SetupProblem = keyof typeof PROBLEM_FIELDS;

export const setupProblemField = (problem: SetupProblem) => PROBLEM_FIELDS[problem];

export function examSetupProblems({ matrix, hinhThuc, soBaiTuLuan, thangDiem, diemTN, diemTL }: ExamSetup) {
  const { rows, total } = matrixTotals(matrix);
  const hasEssays = hinhThuc === "tn_tl";
  const holds: Record<SetupProblem, boolean> = {
    no_topics: matrix.length === 0,
    matrix_empty: total === 0,
    // A row is never split between calls of the AI.
    too_many: total > MAX_QUESTIONS || rows.some((count) => count > MAX_ITEMS_PER_CALL),
    points_sum: diemTN + diemTL !== thangDiem * 100 || (!hasEssays && diemTL !== 0),
    // One multiple-choice question must remain, and every essay be worth a hundredth.
    essays_range: hasEssays && (soBaiTuLuan < 1 || soBaiTuLuan > total - 1),
    essay_points: hasEssays && diemTL < soBaiTuLuan,
  };
  return (Object.keys(PROBLEM_FIELDS) as SetupProblem[]).filter((problem) => holds[problem]);
}
