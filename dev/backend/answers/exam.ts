/** Made-up questions that fill a part of the matrix exactly, and a check that finds nothing to mend. */
import { MUC_DO_LEVELS } from "#core/base/subjects.ts";
import { fairSplit } from "#core/exam/points.ts";
import type { OptionNumber } from "#core/exam/questions.ts";
import type { ExamItemsInput, ExamItemsOutput, ExamVerifyInput, ExamVerifyOutput } from "#core/exam/skills.ts";
import { DEMO_MARK, ProblemPoser } from "./problems/pose.ts";
import type { Problem } from "./problems/problem.ts";

/** Where the right option stands, question after question. */
const PLACES: OptionNumber[] = [2, 4, 1, 3, 3, 1, 4, 2, 1, 4, 3];
/** So many rounds of problems are left to each part, that two parts share none. */
const ROUNDS_PER_PART = 15;

export function examItems({ mon, lop, phan, rows, essays }: ExamItemsInput): ExamItemsOutput {
  const pose = ProblemPoser(1 + (phan.so - 1) * ROUNDS_PER_PART);
  const slots = rows.flatMap((row) =>
    MUC_DO_LEVELS.flatMap((mucDo) => {
      const planned = essays.filter((essay) => essay.row === row.id && essay.mucDo === mucDo);
      return Array.from({ length: row.cau[mucDo - 1]! }, (_, at) => ({ row, mucDo, essay: planned[at] }));
    }),
  );
  return {
    questions: slots.map(({ row, mucDo, essay }, at) => {
      const problem = pose({ mon, lop, ...row });
      const common = {
        row: row.id,
        mucDo,
        yccdMa: row.yccd[at % row.yccd.length]?.ma ?? null,
        deBai: `${DEMO_MARK} ${problem.question}`,
        ...(problem.figure && { hinh: problem.figure }),
      };
      if (essay) return { loai: "tl", ...common, huongDanCham: markingGuide(problem, essay.diem) };
      const dapAn = PLACES[at % PLACES.length]!;
      const [a, b, c, d] = problem.wrong.toSpliced(dapAn - 1, 0, problem.right);
      return { loai: "tn", ...common, phuongAn: [a!, b!, c!, d!], dapAn };
    }),
  };
}

/** `points` in hundredths. */
function markingGuide({ steps }: Problem, points: number) {
  const shares = fairSplit(points, steps.length);
  return steps.map((step, at) => `${step} (${String(shares[at]! / 100).replace(".", ",")} điểm)`).join("\n");
}

export const examVerify = ({ questions }: ExamVerifyInput): ExamVerifyOutput => ({
  checked: questions.length,
  changes: [],
});
