/** Exams to print, for tests and benchmarks. */
import type { Figure } from "#core/artifact/figure.ts";
import { range } from "#core/base/lists.ts";
import type { ExamModel } from "#core/exam/model.ts";
import type { ExamQuestion, OptionNumber } from "#core/exam/questions.ts";
import type { ExamSetup } from "#core/exam/setup.ts";
import { choice, essay, examSetup, matrixOf, withEssays } from "#core/testing/exam.ts";

/**
 * The whole count of questions goes into the first of the four numbers given to `matrixOf`.
 * `setup` is spread last, so a matrix of the caller's replaces that one. For layout 1 the field
 * `layout` is left out, not set to 1: spreading `false` adds nothing.
 */
export const examModel = (questions: ExamQuestion[], layout: 1 | 2 = 2, setup: Partial<ExamSetup> = {}): ExamModel => ({
  format: 1,
  setup: examSetup({ matrix: matrixOf([questions.length, 0, 0, 0]), ...setup }),
  questions,
  verify: null,
  prefilled: [],
  ...(layout === 2 && { layout }),
});

export const GRAPH: Figure = {
  kieu: "do_thi",
  ham: [{ f: "x^2", nhan: "" }],
  x: [-2, 2],
  y: [0, 4],
  diem: [],
  moTa: "",
};
export const SIGN_TABLE: Figure = {
  kieu: "bang",
  dong: [
    ["$x$", "0", "1"],
    ["$f'(x)$", "+"],
  ],
  moTa: "",
};

/** Question n names itself "(số n)", and its right option, alone, says "đúng n". */
function numberedChoice(n: number) {
  // The right place moves with n: question 1 has it at 2, question 3 at 4, question 4 at 1.
  const dapAn = ((n % 4) + 1) as OptionNumber;
  // All four options of a question share one tail, so only their heads differ: n = 3 gets the
  // blank, 4 the formula, 5 the words.
  const tail = [" ", String.raw` $\dfrac{a\sqrt{${n}}}{2}$`, " vì hàm số đồng biến trên khoảng đã cho"][n % 3];
  const option = (place: number) => (place === dapAn ? `đúng ${n}` : `sai ${n}.${place}`) + tail;
  // Of 40 questions, 1 and 21 get the graph, 2 and 22 the table. Other remainders find null or run
  // past the list, and `??` makes both null.
  return choice(`q${n}`, {
    deBai: String.raw`Cho hàm số $y = \frac{${n}x + 1}{x - 2}$ và tích phân $\int_0^{${n}} f(x)\,dx$. Khẳng định nào đúng (số ${n})?`,
    phuongAn: [option(1), option(2), option(3), option(4)],
    dapAn,
    hinh: [null, GRAPH, SIGN_TABLE][n % 20] ?? null,
  });
}

/** The largest that teachers print: 24 codes of 40 questions and an essay, with formulas and figures. */
export const fullExam = (layout: 1 | 2) =>
  examModel(
    [
      ...range(40).map((at) => numberedChoice(at + 1)),
      essay("q41", {
        diem: 300,
        deBai: String.raw`Giải hệ $$\begin{cases} x + y = 3 \\ x - y = 1 \end{cases}$$ rồi thử lại.`,
      }),
    ],
    layout,
    { ...withEssays(1), soMaDe: 24 },
  );
