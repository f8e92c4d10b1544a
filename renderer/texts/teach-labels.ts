/** What lesson plans and decks, their gates, slides and states are called. */
import type { VersionStatus } from "#core/artifact/record.ts";
import { ACTIVE_JOB_STATUSES, type JobStatus } from "#core/base/vocabularies.ts";
import type { GateResult } from "#core/exam/gates.ts";
import type { TeachGateCode } from "#core/teach/gates.ts";
import type { TeachKind } from "#core/teach/kinds.ts";
import type { LessonReview } from "#core/teach/lesson-model.ts";
import { lessonSubjectName, type TeachSetup } from "#core/teach/setup.ts";
import type { SlideKind } from "#core/teach/slide.ts";
import { gateResultLabel, versionStatusLabels } from "./exam-labels.ts";

export const teachKindLabels: Record<TeachKind, { label: string; screen: string; steps: string }> = {
  lesson: { label: "Giáo án", screen: "Soạn giáo án", steps: "Các bước soạn giáo án" },
  deck: { label: "Slide", screen: "Soạn slide", steps: "Các bước soạn slide" },
};

export const teachGateNames: Record<TeachGateCode, string> = {
  P1: "Biên dịch ra PDF",
  P2: "Không phải bản rút gọn chữ thuần",
  P6: "Giáo án đủ cấu trúc CV5512",
  P7: "Tổng phút bằng số tiết × 45",
  P8: "Slide đủ câu luyện tập theo mức",
  P9: "Slide chạy đúng, không tràn khung",
  P10: "Giáo viên đã duyệt",
  P11: "Hoạt động neo YCCĐ",
  P12: "Đóng dấu kho chuẩn",
};

export const slideKindLabels: Record<SlideKind, string> = {
  bia: "Bìa",
  muc_tieu: "Mục tiêu",
  khoi_dong: "Khởi động",
  kien_thuc: "Kiến thức",
  vi_du: "Ví dụ",
  quiz: "Luyện tập nhanh",
  luyen_tap: "Luyện tập ở lớp",
  btvn: "Bài tập về nhà",
  tom_tat: "Tóm tắt",
  tong_ket: "Tổng kết",
};

export const teachSubjectLabel = (setup: TeachSetup) => `${lessonSubjectName(setup)} · Lớp ${setup.lop}`;

export const teachGateResultLabel = (gate: TeachGateCode, result: GateResult) => gateResultLabel(gate, result);

/** An artifact's state in one word: that of its job while it matters, else that of its version. */
export function teachStatusBadge({ job, status }: { job: JobStatus | null; status: VersionStatus }) {
  if (ACTIVE_JOB_STATUSES.some((active) => active === job)) return { label: "Đang sinh", failed: false };
  if (job === "error") return { label: "Lỗi", failed: true };
  return { label: versionStatusLabels[status], failed: false };
}

export const reviewFailureText = (reason: NonNullable<LessonReview["reason"]>) =>
  reason === "contract" ? "kết quả thẩm định sai định dạng" : "lời gọi thẩm định không thành công";
