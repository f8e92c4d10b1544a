/** The smallest setups and questions, for tests to change what they are about. */
import type { ChoiceQuestion, EssayQuestion } from "../exam/questions.ts";
import type { CellCounts, ExamSetup, MatrixRow } from "../exam/setup.ts";
import { defaultExamSetup } from "../exam/setup-rules.ts";

/** Rows f1, f2, …, each with one learning outcome. */
export const matrixOf = (...rows: CellCounts[]): MatrixRow[] =>
  rows.map((cau, place) => ({
    key: `f${place + 1}`,
    chuDe: `Chủ đề ${place + 1}`,
    chuong: null,
    cau,
    yccd: [{ ma: `tudo.f${place + 1}.1`, text: "Nhận biết được khái niệm." }],
  }));

/**
 * The change is laid over the defaults at the top level only: a nested object given here replaces
 * the default one whole.
 */
export const examSetup = (change: Partial<ExamSetup> = {}): ExamSetup => ({
  ...defaultExamSetup({ mon: "toan", lop: 10, truong: "" }),
  ...change,
});

/**
 * The result is a change to hand to examSetup. `as const` keeps "tn_tl" a literal type, and the
 * two scores add up to 1000 whatever the number of essays.
 */
export const withEssays = (soBaiTuLuan: number) =>
  ({ hinhThuc: "tn_tl", soBaiTuLuan, diemTN: 700, diemTL: 300 }) as const;

/**
 * The outcome code is built from the row, so row "f2" gives "tudo.f2.1", the code that matrixOf
 * puts in its second row.
 */
const common = (id: string, row = "f1") => ({ id, row, mucDo: 1 as const, yccdMa: `tudo.${row}.1`, hinh: null });

/**
 * The row goes to common as well as through the final spread, so that the outcome code follows a
 * changed row instead of staying with f1.
 */
export const choice = (id: string, change: Partial<ChoiceQuestion> = {}): ChoiceQuestion => ({
  ...common(id, change.row),
  loai: "tn",
  deBai: "Tính $1 + 1$.",
  phuongAn: ["Một", "Hai", "Ba", "Bốn"],
  dapAn: 2,
  ...change,
});

export const essay = (id: string, change: Partial<EssayQuestion> = {}): EssayQuestion => ({
  ...common(id, change.row),
  loai: "tl",
  deBai: "Giải phương trình.",
  huongDanCham: "Tìm được nghiệm.",
  diem: 100,
  ...change,
});
