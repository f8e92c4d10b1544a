/** What the exam editor tells the assistant about the exam that it shows. */

import type { Figure } from "#core/artifact/figure.ts";
import { describeFigure } from "#core/artifact/figures/render.ts";
import type { ContextFact } from "#core/assistant/context.ts";
import { MUC_DO_LEVELS, MUC_DO_NAMES, MUC_DO_SHORT, subjectName } from "#core/base/subjects.ts";
import { matrixTotals } from "#core/exam/matrix.ts";
import type { ExamModel, VerificationRecord, VerifyState } from "#core/exam/model.ts";
import { formatPoints } from "#core/exam/points.ts";
import type { ExamQuestion } from "#core/exam/questions.ts";
import { EXAM_KINDS, type ExamSetup } from "#core/exam/setup.ts";
import { OPTION_LETTERS } from "#core/exam/shuffle.ts";
import type { ExamView } from "#core/exam/view.ts";
import {
  clipText,
  projectLoadingScreenContext,
  SPREAD_FACT_LEAST,
  spreadFact,
} from "../../assistant/screen-contexts.ts";
import type { ScreenContext } from "../../assistant/store.ts";
import {
  examFormLabels,
  examGateNames,
  gateResultLabel,
  questionLabel,
  versionStatusLabels,
} from "../../texts/exam-labels.ts";
import { examViolationText } from "../../texts/exam-violations.ts";

const MAX = { fact: 500, label: 120, figure: 500, rows: 20, violations: 10 };
/** What the facts hold that an item has left beside those of the largest exam. The longest stem fits. */
const QUESTION_MAX = 14 * SPREAD_FACT_LEAST;

const examFact = (id: string, text: string): ContextFact => ({ id, text: clipText(text, MAX.fact) });

const levelCountsText = (counts: readonly number[]) =>
  MUC_DO_LEVELS.map((level) => `${MUC_DO_SHORT[level]} ${counts[level - 1]}`).join(", ");

export const examLoadingScreenContext = (projectId: string): ScreenContext => ({
  ...projectLoadingScreenContext(projectId),
  screen: "exam",
});

export function examScreenFacts(exam: ExamView, selected: ExamQuestion | undefined): ScreenContext {
  const { artifact, project, version, model } = exam;
  const place = { screen: "exam", projectId: project.id, project } as const;
  if (project.aiOff) return { ...place, items: [], commands: [] };
  const label = clipText(`${artifact.title} · v${version.seq}`, MAX.label);
  const facts = [
    ...setupFacts(model.setup),
    ...stateFacts(exam),
    ...(selected ? examQuestionFacts(model, selected) : []),
  ];
  return { ...place, items: [{ id: `project.${project.id}`, label, facts }], commands: ["open_screen"] };
}

function setupFacts(setup: ExamSetup) {
  const { loaiDe, mon, lop, thoiGian, hinhThuc, thangDiem, chuong, matrix } = setup;
  const essays = hinhThuc === "tn_tl" ? `, ${setup.soBaiTuLuan} bài tự luận` : "";
  const points = `trắc nghiệm ${formatPoints(setup.diemTN)} điểm, tự luận ${formatPoints(setup.diemTL)} điểm`;
  const { total, levels } = matrixTotals(matrix);
  return [
    examFact(
      "exam.setup",
      `${EXAM_KINDS[loaiDe].label} môn ${subjectName(mon, lop)} lớp ${lop}, ${thoiGian} phút, hình thức ${examFormLabels[hinhThuc]}${essays}, thang ${thangDiem}, ${points}.`,
    ),
    examFact(
      "exam.chapters",
      chuong.length === 0 ? "Chưa chọn chương nào." : `Chương: ${chuong.map(({ name }) => name).join("; ")}.`,
    ),
    examFact("exam.matrix", `Ma trận ${total} câu: ${levelCountsText(levels)}.`),
    ...matrix
      .slice(0, MAX.rows)
      .map(({ chuDe, cau }, index) =>
        examFact(`exam.row.r${index + 1}`, `[R${index + 1}] ${chuDe}: ${levelCountsText(cau)}`),
      ),
  ];
}

const verifyPhrases: Partial<Record<VerifyState, string>> = {
  not_needed: "không cần kiểm chứng đáp án",
  partial: "chưa kiểm chứng đủ đáp án",
  verified: "đã kiểm chứng đáp án",
};
const verifyPhrase = (verify: VerificationRecord | null) =>
  verify ? (verifyPhrases[verify.state] ?? "chưa kiểm chứng đáp án") : "chưa sinh câu hỏi";

function stateFacts({ version, model, gates }: ExamView) {
  const results = gates.rows.map(
    ({ code, result }) => `${code} ${examGateNames[code]}: ${gateResultLabel(code, result)}`,
  );
  const open = gates.violations.filter(({ acked }) => !acked);
  const texts = open.slice(0, MAX.violations).map((violation) => examViolationText(model, violation));
  return [
    examFact(
      "exam.status",
      `Phiên bản v${version.seq}, ${versionStatusLabels[version.status]}, ${model.questions.length} câu, ${verifyPhrase(model.verify)}.`,
    ),
    examFact("exam.gates", `Cổng: ${results.join("; ")}.`),
    examFact(
      "exam.warnings",
      open.length === 0
        ? "Không còn vi phạm hay cảnh báo nào chưa xác nhận."
        : `${open.length} vi phạm chưa xác nhận: ${texts.join("; ")}.`,
    ),
  ];
}

function examQuestionFacts(model: ExamModel, question: ExamQuestion) {
  const { matrix } = model.setup;
  const index = matrix.findIndex(({ key }) => key === question.row);
  const row = index < 0 ? question.row : `[R${index + 1}] ${matrix[index]!.chuDe}`;
  const kind = question.loai === "tn" ? "trắc nghiệm" : "tự luận";
  const head = `${questionLabel(model, question.id)} (${kind}, ${MUC_DO_NAMES[question.mucDo]}, ${row})`;
  const asked = `${head}: ${question.deBai}${figureText(question.hinh)} `;
  return spreadFact("exam.question", asked + answerText(question, QUESTION_MAX - asked.length));
}

function figureText(figure: Figure | null) {
  if (!figure) return "";
  const text = clipText(describeFigure(figure).replace(/\s+/g, " ").trim(), MAX.figure);
  return ` Hình: ${text}${text.endsWith("…") ? "" : "."}`;
}

/** Long options share the room, so that the key always arrives. */
function answerText(question: ExamQuestion, room: number) {
  if (question.loai === "tl") return clipText(`Hướng dẫn chấm: ${question.huongDanCham}`, room);
  const share = Math.floor(room / (question.phuongAn.length + 1));
  const options = question.phuongAn.map((text, index) => `${OPTION_LETTERS[index]}. ${clipText(text, share)}`);
  return `Phương án: ${options.join("; ")}. Đáp án: ${question.dapAn ? OPTION_LETTERS[question.dapAn - 1] : "?"}.`;
}
