/** What exams, their versions, documents, gates and checks are called. */

import { FIRST_EXAM_CODE } from "#core/artifact/exam-code.ts";
import type { VersionSource, VersionStatus } from "#core/artifact/record.ts";
import type { ExportReason } from "#core/artifact/view.ts";
import type {
  ExamExportDocument,
  ExamExportPart,
  ExportCheckCode,
  ExportCheckResult,
  MISSING_HEADER_FIELDS,
} from "#core/exam/export.ts";
import type { ExamGateCode, GateResult } from "#core/exam/gates.ts";
import type { ExamModel, VerifyReason } from "#core/exam/model.ts";
import type { ExamCodeOptions, ExamForm } from "#core/exam/setup.ts";
import type { GateCode } from "#core/teach/gates.ts";

export const examFormLabels: Record<ExamForm, string> = {
  tn: "Trắc nghiệm",
  tn_tl: "Kết hợp trắc nghiệm và tự luận",
};

export const versionStatusLabels: Record<VersionStatus, string> = {
  draft: "Đề xuất",
  approved: "Đã duyệt",
};

export const versionSourceLabels: Record<VersionSource, string> = {
  setup: "Thiết lập",
  generated: "Sinh bằng AI",
  regenerated: "Sinh lại",
  edited: "Sửa tay",
};

export const examGateNames: Record<ExamGateCode, string> = {
  P1: "Biên dịch ra PDF",
  P2: "Không phải bản rút gọn chữ thuần",
  P3: "Số câu từng ô đúng ma trận",
  P4: "Ít nhất 40% câu có hình",
  P5: "Đúng 4 phương án, 1 đáp án; cảnh báo đáp án đã xác nhận",
  P10: "Đã được giáo viên duyệt",
  P11: "Có neo YCCĐ",
  P12: "Mang mã, phiên bản, checksum kho chuẩn",
};

const gateResultLabels: Record<GateResult, string> = {
  pass: "Đạt",
  warn: "Cảnh báo",
  acked: "Đã xác nhận",
  block: "Vi phạm chặn",
  broken: "Lỗi cổng",
  na: "Không áp dụng",
  off: "Tắt",
  pending: "Chờ",
};

export const examExportDocumentLabels: Record<ExamExportDocument, string> = {
  codes: "Đề thi",
  appendix: "Phụ lục",
  combined: "Đề và phụ lục",
  answers: "Đáp án và hướng dẫn chấm",
  matrix: "Ma trận và bản đặc tả",
};

export const exportCheckLabels: Record<ExportCheckCode, string> = {
  codes_complete: "Mỗi mã đề đủ câu",
  answers_match: "Đáp án khớp từng mã đề",
  no_answers: "Đề không chứa đáp án",
  points_total: "Tổng điểm khớp thang điểm",
  distinct_codes: "Không có mã đề trùng nhau",
  header_fields: "Đầu đề đủ thông tin",
};

export const checkResultLabels: Record<ExportCheckResult, string> = {
  pass: "Đạt",
  warn: "Cảnh báo",
  info: "Cần xem",
  block: "Lỗi",
  broken: "Lỗi kiểm",
  na: "Không áp dụng",
};

export const headerFieldLabels: Record<(typeof MISSING_HEADER_FIELDS)[number], string> = {
  truong: "Trường",
  namHoc: "Năm học",
  hocKy: "Học kỳ",
};

/** Why an export carries the draft mark; `count` is the number of blocking violations. */
export const watermarkReasonTexts: Record<ExportReason, (count: number) => string> = {
  not_approved: () => "phiên bản chưa được duyệt",
  blocking: (count) => `còn ${count} vi phạm mức chặn`,
  sample: () => "hiện vật mẫu, không do thầy cô soạn hay duyệt",
};

const verifyFailureTexts: Record<Exclude<VerifyReason, "ai_off">, string> = {
  structure: "bản kiểm chứng không giữ đúng cấu trúc đề",
  contract: "kết quả kiểm chứng sai định dạng",
  call_failed: "lời gọi kiểm chứng gặp lỗi",
  count: "số câu giám khảo báo không khớp với đề",
  dropped: "có thay đổi của giám khảo không dùng được nên đã bỏ",
  cancelled: "thầy cô đã huỷ khi đang kiểm chứng",
};

/** AI that is switched off reads like a call that failed. */
export const verifyFailureText = (reason: VerifyReason) =>
  verifyFailureTexts[reason === "ai_off" ? "call_failed" : reason];

/** A draft that only waits for the teacher's approval says so. */
export const gateResultLabel = (code: GateCode, result: GateResult) =>
  code === "P10" && result === "pending" ? "Chờ duyệt" : gateResultLabels[result];

export const examPartLabel = (part: ExamExportPart) =>
  typeof part === "number" ? `Mã ${part}` : examExportDocumentLabels[part];

/** 4 mã đề (101 đến 104), xáo câu hỏi, giữ thứ tự phương án */
export function codeOptionsSummary({ soMaDe, xaoCau, xaoDapAn }: ExamCodeOptions) {
  const last = FIRST_EXAM_CODE + soMaDe - 1;
  return [
    soMaDe === 1 ? `1 mã đề (${FIRST_EXAM_CODE})` : `${soMaDe} mã đề (${FIRST_EXAM_CODE} đến ${last})`,
    xaoCau ? "xáo câu hỏi" : "giữ thứ tự câu",
    xaoDapAn ? "xáo đáp án" : "giữ thứ tự phương án",
  ].join(", ");
}

/** Multiple-choice questions and essays are counted apart: "Câu 2", "Bài 1". */
export function questionLabel({ questions }: Pick<ExamModel, "questions">, id: string) {
  const question = questions.find((known) => known.id === id);
  if (!question) return id;
  const position = questions.filter(({ loai }) => loai === question.loai).indexOf(question) + 1;
  return `${question.loai === "tn" ? "Câu" : "Bài"} ${position}`;
}
