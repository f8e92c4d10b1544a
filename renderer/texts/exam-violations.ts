/** The sentence for each violation that the quality gates find in an exam. */

import { CURRICULUM_PACKAGE_CODE, MUC_DO_NAMES } from "#core/base/subjects.ts";
import type { ExamViolationKind, GateViolation } from "#core/exam/gates.ts";
import type { ExamModel } from "#core/exam/model.ts";
import { formatPoints } from "#core/exam/points.ts";
import { artifactTexts } from "./artifact-texts.ts";
import { questionLabel } from "./exam-labels.ts";

type Facts = {
  /** The question's; empty when the violation names none. */
  label: string;
  topic: string;
  level: string;
  need: number;
  have: number;
  /** The verification changed the answer. */
  changed: boolean;
  ackable: boolean;
  essay: boolean;
};

const examViolationTemplates: Record<ExamViolationKind, (facts: Facts) => string> = {
  cell_count: ({ topic, level, need, have }) => `${topic} · ${level}: cần ${need}, có ${have}`,
  options: ({ label }) => `${label}: chưa đủ 4 phương án`,
  answer_range: ({ label }) => `${label}: chưa có đáp án đúng hợp lệ`,
  answer_flag: ({ label, changed, essay }) =>
    changed
      ? `${label}: cần xác nhận đáp án vì giám khảo đổi đáp án`
      : essay
        ? `${label}: cần xác nhận hướng dẫn chấm vì chưa kiểm chứng được`
        : `${label}: cần xác nhận đáp án vì chưa kiểm chứng được`,
  unapproved: () => "Phiên bản chưa được duyệt",
  anchor_missing: ({ label }) => `${label}: chưa neo YCCĐ`,
  anchor_wrong_topic: ({ label }) => `${label}: mã neo không thuộc chủ đề`,
  topic_no_yccd: ({ label }) => `${label}: chủ đề chưa có YCCĐ`,
  stamp_missing: () => artifactTexts.stampMissing(CURRICULUM_PACKAGE_CODE),
  stamp_mismatch: () => artifactTexts.stampMissing(CURRICULUM_PACKAGE_CODE),
  essay_plan: ({ ackable, label, topic, level, need, have }) =>
    ackable
      ? `${label}: tự luận ở ${topic} · ${level}, ô mà thiết lập không lấy tự luận. Xác nhận nếu thầy cô cố ý đổi, sửa mức hoặc chủ đề của bài, hoặc bấm Sinh lại.`
      : `${topic} · ${level}: thiết lập cần ${need} bài tự luận, ngân hàng có ${have}. Sửa thiết lập hoặc câu cho khớp, hoặc bấm Sinh lại để sinh theo thiết lập.`,
  essay_points: ({ need, have }) =>
    `Các bài tự luận cộng lại ${formatPoints(have)} điểm, khác ${formatPoints(need)} điểm tự luận của thiết lập. Chỉnh ở Điểm tự luận hoặc ở bước Thiết lập, hoặc bấm Sinh lại.`,
};

export function examViolationText(model: Pick<ExamModel, "questions" | "setup">, violation: GateViolation) {
  const { questionId, row, mucDo } = violation;
  return examViolationTemplates[violation.kind]({
    label: questionId === null ? "" : questionLabel(model, questionId),
    // The row may have left the matrix since.
    topic: model.setup.matrix.find(({ key }) => key === row)?.chuDe ?? row ?? "",
    level: mucDo === null ? "" : MUC_DO_NAMES[mucDo],
    need: violation.need ?? 0,
    have: violation.have ?? 0,
    changed: violation.detail === "changed",
    ackable: violation.ackable,
    essay: model.questions.some(({ id, loai }) => id === questionId && loai === "tl"),
  });
}
