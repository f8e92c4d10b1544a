/** The things that a project's workspace lists, and what it says when there are none. */
import { ASSISTANT_MODE_LABELS, type AssistantMode } from "#core/assistant/mode.ts";
import { AUDIT_ACTIONS, type AuditResult } from "#core/base/vocabularies.ts";

/** Answers that are kept as reports of their own kind. */
const RESEARCH_KINDS = ["de_cuong", "chuyen_de", "phieu_hoc_tap"] as const;
export type ResearchKind = (typeof RESEARCH_KINDS)[number];

export const researchKind = (mode: AssistantMode): ResearchKind | null =>
  RESEARCH_KINDS.find((kind) => kind === mode) ?? null;

export function researchKindName(mode: AssistantMode) {
  const kind = researchKind(mode);
  return kind ? ASSISTANT_MODE_LABELS[kind] : "Báo cáo nghiên cứu";
}

export type WorkspaceItemKind = "exam" | "lesson" | "deck" | ResearchKind | "research" | "chat";

export const workspaceItemLabels: Record<WorkspaceItemKind, string> = {
  exam: "Đề",
  lesson: "Giáo án",
  deck: "Slide",
  de_cuong: ASSISTANT_MODE_LABELS.de_cuong,
  chuyen_de: ASSISTANT_MODE_LABELS.chuyen_de,
  phieu_hoc_tap: ASSISTANT_MODE_LABELS.phieu_hoc_tap,
  research: "Nghiên cứu",
  chat: "Đoạn chat",
};

export const workspaceItemIcons = {
  exam: "exam",
  lesson: "lesson",
  deck: "slides",
  de_cuong: "exam",
  chuyen_de: "research",
  phieu_hoc_tap: "lesson",
  research: "research",
  chat: "assistant",
} as const satisfies Record<WorkspaceItemKind, string>;

export const workspaceEmptyTexts = {
  start: "Chưa có đề, giáo án hay đoạn chat nào. Hỏi trợ lý ở ô trên, hoặc bấm Soạn đề, Soạn bài dạy.",
  ask: "Chưa có đoạn chat nào. Hỏi trợ lý ở ô trên để bắt đầu.",
  none: "Dự án chưa có nội dung nào.",
};

export const activityResultLabels: Record<AuditResult, string> = {
  success: "Thành công",
  failure: "Không thành công",
};

/** No command turns the AI of a project off or on. */
export const activityFilterActions = AUDIT_ACTIONS.filter(
  (action) => action !== "project_ai_disable" && action !== "project_ai_enable",
);
