/** What the values of the contract are called on the screen. */

import type { BUDGET_ENFORCEMENTS, BUDGET_LEVELS } from "#core/ai/backend.ts";
import type { CardCommand } from "#core/assistant/input.ts";
import { type AuditAction, LEVEL_LABELS, type ProjectStatus } from "#core/base/vocabularies.ts";
import type { ScreenName } from "../shell/routes.ts";

export const levelLabels = LEVEL_LABELS;

export const projectStatusLabels: Record<ProjectStatus, string> = {
  active: "Đang làm",
  archived: "Lưu trữ",
};

export const budgetLevelLabels: Record<(typeof BUDGET_LEVELS)[number], string> = {
  ok: "Bình thường",
  near: "Gần ngưỡng",
  over: "Vượt ngân sách",
};

export const enforcementLabels: Record<(typeof BUDGET_ENFORCEMENTS)[number], string> = {
  warn: "cảnh báo",
  block: "chặn",
};

/** Also the last crumb of the top bar. A report shows its own title. */
export const screenLabels: Record<Exclude<ScreenName, "research">, string> = {
  home: "Trang chủ",
  projects: "Dự án",
  project: "Chi tiết dự án",
  usage: "Sử dụng",
  settings: "Cài đặt",
  exam: "Soạn đề kiểm tra",
  lesson: "Soạn giáo án",
  deck: "Soạn slide",
};

export const cardCommandLabels: Record<Exclude<CardCommand, "set_project_ai_off">, string> = {
  open_screen: "Mở màn",
  create_project: "Tạo dự án",
  prefill_setup: "Mở soạn đề",
};

/** How long conversations are kept. */
export const retentionLabels = {
  "30": "30 ngày",
  "90": "90 ngày",
  none: "Không giới hạn",
};

export const activityActionLabels: Record<AuditAction, string> = {
  project_create: "Tạo dự án",
  artifact_edit: "Sửa hiện vật",
  ai_job_run: "Chạy tác vụ AI",
  gate_run: "Chạy cổng",
  warning_ack: "Xác nhận cảnh báo",
  artifact_approve: "Duyệt",
  artifact_sign: "Ký",
  artifact_notarize: "Công chứng",
  file_export: "Xuất tệp",
  package_export: "Xuất gói",
  package_import: "Nhập gói",
  project_ai_disable: "Tắt AI",
  project_ai_enable: "Bật lại AI",
  project_archive: "Lưu trữ",
  project_unarchive: "Bỏ lưu trữ",
  project_delete: "Xoá dự án",
  store_backup: "Sao lưu",
  store_restore: "Khôi phục",
  store_relocate: "Đổi thư mục kho",
};

const skillLabels: Record<string, string> = {
  "assistant.chat": "Trợ lý",
  "k12.exam.items": "Sinh câu hỏi",
  "k12.exam.verify": "Kiểm chứng đáp án",
  "k12.lesson.body": "Soạn thân giáo án",
  "k12.lesson.review": "Thẩm định giáo án",
  "k12.slide.knowledge": "Soạn phần kiến thức của slide",
  "k12.slide.practice": "Soạn phần luyện tập của slide",
  "k12.deck.outline": "Dàn bài slide",
  "k12.deck2.outline": "Dàn bài slide",
  "k12.deck.slide": "Viết slide",
  "k12.deck2.slide": "Viết slide",
  "k12.deck.edit": "Sửa slide",
  "k12.deck2.edit": "Sửa slide",
  "k12.teach.brief": "Đọc yêu cầu của thầy cô",
};

/** A skill without a name is shown by its id. */
export const skillLabel = (skillId: string) => (Object.hasOwn(skillLabels, skillId) ? skillLabels[skillId]! : skillId);
