/** The skills that write the questions of an exam, and solve them again to check their answers. */

import { z } from "zod";
import { sum } from "#core/base/lists.ts";
import { MUC_DO_NAMES } from "#core/base/subjects.ts";
import { isRecord } from "#core/base/values.ts";
import { formatPoints } from "#core/exam/points.ts";
import type { ExamForm } from "#core/exam/setup.ts";
import {
  EXAM_ITEMS_HEADER,
  EXAM_PLAN_PREFIX,
  EXAM_STRUCTURE_PREFIX,
  EXAM_VERIFY_HEADER,
  ExamItemsInput,
  ExamItemsOutput,
  ExamItemsOutputG1,
  type ExamItemsPlan,
  ExamVerifyInput,
  ExamVerifyOutput,
  type ExamVerifyStructure,
} from "#core/exam/skills.ts";
import { ifList, someFields } from "./field-repairs.ts";
import type { SkillSpec } from "./skill-spec.ts";
import { problemList, textGuard, withoutPictures } from "./text-guard.ts";
import { levelCounts, lineOr, machineLine, oneLine, turnText } from "./turn-lines.ts";

/**
 * Typed as a full record, so a new exam form does not compile until it has a name here.
 */
const FORM_NAMES: Record<ExamForm, string> = { tn: "Trắc nghiệm", tn_tl: "Kết hợp trắc nghiệm và tự luận" };

/**
 * `cau` holds the number of questions per level: [2, 0, 1, 0] gives "Nhận biết 2, Vận dụng 1 (3
 * câu)". A row of zeros has an empty level text, hence the fallback.
 */
const matrixRowLines = ({ id, chuDe, cau, yccd }: ExamItemsInput["rows"][number]) => [
  `[${id}] ${oneLine(chuDe)}: ${levelCounts(cau) || "không có câu"} (${sum(cau)} câu)`,
  `Yêu cầu cần đạt của [${id}]:${yccd.length === 0 ? " không có trong khung." : ""}`,
  ...yccd.map(({ ma, text }) => `- ${oneLine(ma)}: ${oneLine(text)}`),
];

/**
 * `diem` is in hundredths of a point, so 250 is printed as 2,5. The index comes from `map`, so
 * essays are numbered from 1.
 */
const essayText = ({ row, mucDo, diem }: ExamItemsInput["essays"][number], index: number) =>
  `Bài ${index + 1} thuộc [${row}] mức ${MUC_DO_NAMES[mucDo]}, ${formatPoints(diem)} điểm`;

function renderExamItemsTurn({ monTen, lop, chuong, hinhThuc, thangDiem, phan, rows, essays, ghiChu }: ExamItemsInput) {
  // The plan repeats the matrix for machine reading. It is built field by field, so topics and the
  // wording of the outcomes stay in the prose above and just the codes go into the JSON.
  const plan: ExamItemsPlan = {
    rows: rows.map(({ id, cau, yccd }) => ({ id, cau, yccd: yccd.map(({ ma }) => ma) })),
    essays: essays.map(({ row, mucDo, diem }) => ({ row, mucDo, diem })),
  };
  return turnText(
    EXAM_ITEMS_HEADER,
    `Môn: ${monTen}. Lớp ${lop}. Chương: ${chuong.map(oneLine).join("; ") || "không ghi"}.`,
    `Hình thức: ${FORM_NAMES[hinhThuc]}. Thang điểm ${thangDiem}.`,
    `Phần ${phan.so} trên ${phan.tren} của đề.`,
    `Ma trận phần này (${sum(rows.flatMap(({ cau }) => cau))} câu):`,
    ...rows.flatMap(matrixRowLines),
    `Tự luận: ${essays.map(essayText).join("; ") || "không có"}.`,
    `Ghi chú của giáo viên: ${lineOr(ghiChu, "không có")}`,
    machineLine(plan, EXAM_PLAN_PREFIX),
  );
}

/**
 * Generations before 4 get the g1 prompt and contract, later ones the edition. The edition names
 * no check of its own, so `checkOutput` below applies to both.
 */
export const examItemsSkill: SkillSpec<ExamItemsInput, ExamItemsOutput> = {
  skillId: "k12.exam.items",
  promptFile: "k12.exam.items.g1.md",
  inputContract: ExamItemsInput,
  outputContract: ExamItemsOutputG1,
  editions: [{ fromGeneration: 4, promptFile: "k12.exam.items.md", outputContract: ExamItemsOutput }],
  renderUserTurn: (input) => ({ text: renderExamItemsTurn(input) }),
  // A question may name only a row that was asked for; one from "R9" when the matrix has R1 and R2
  // reports "questions.row". Pictures are taken out before the text guard, so a tab inside a
  // figure is not reported.
  checkOutput: ({ rows }, output) =>
    problemList(
      output.questions.some(({ row }) => !rows.some(({ id }) => id === row)) && "questions.row",
      ...textGuard(withoutPictures(output)),
    ),
};

/**
 * The question text is not folded to one line, so its line breaks reach the model. Options are
 * numbered from 1 to agree with `dapAn`: an answer of 2 means the option printed as "2)".
 */
function questionLines(question: ExamVerifyInput["questions"][number]) {
  const { i, row, mucDo, deBai, hinh } = question;
  const form = question.loai === "tn" ? "trắc nghiệm" : `tự luận, ${formatPoints(question.diem)} điểm`;
  return [
    `Câu ${i} [${row}, ${MUC_DO_NAMES[mucDo]}, ${form}]: ${deBai}`,
    ...(hinh ? [`Hình kèm câu ${i}: ${JSON.stringify(hinh)}`] : []),
    ...(question.loai === "tn"
      ? [...question.phuongAn.map((option, index) => `${index + 1}) ${option}`), `Đáp án đang ghi: ${question.dapAn}`]
      : [`Hướng dẫn chấm: ${question.huongDanCham}`]),
  ];
}

/**
 * `tn` and `dapAn` come from the same filtered list, so equal positions belong to the same
 * question. A choice question 1 with answer 2 and an essay 2 give n 2, tn [1] and dapAn [2].
 */
function renderExamVerifyTurn({ monTen, lop, rows, questions }: ExamVerifyInput) {
  const choices = questions.filter((question) => question.loai === "tn");
  const structure: ExamVerifyStructure = {
    n: questions.length,
    tn: choices.map(({ i }) => i),
    dapAn: choices.map(({ dapAn }) => dapAn),
  };
  return turnText(
    EXAM_VERIFY_HEADER,
    `Môn: ${monTen}. Lớp ${lop}. Số câu: ${questions.length}.`,
    `Chủ đề: ${rows.map(({ id, chuDe }) => `[${id}] ${oneLine(chuDe)}`).join("; ")}`,
    ...questions.flatMap(questionLines),
    machineLine(structure, EXAM_STRUCTURE_PREFIX),
  );
}

/**
 * Goes by the keys present, not by their values, so an empty object counts too. A misspelt key
 * such as "dap" makes this false: the change stays and the contract rejects it instead of its
 * being lost silently.
 */
const changesNothing = (change: unknown) =>
  isRecord(change) && Object.keys(change).every((key) => key === "i" || key === "lyDo");

/** Models like to report that a question is right as a change without a field. */
const dropEmptyChanges = someFields({
  changes: ifList((changes) => changes.filter((change) => !changesNothing(change))),
});

/**
 * The empty changes are dropped in `preprocess`, before the contract sees them. If `changes` is
 * not a list it passes through as it is, for the contract to report.
 */
export const examVerifySkill: SkillSpec<ExamVerifyInput, ExamVerifyOutput> = {
  skillId: "k12.exam.verify",
  promptFile: "k12.exam.verify.md",
  inputContract: ExamVerifyInput,
  outputContract: z.preprocess(dropEmptyChanges, ExamVerifyOutput),
  renderUserTurn: (input) => ({ text: renderExamVerifyTurn(input) }),
  checkOutput: (_, output) => textGuard(output),
};
