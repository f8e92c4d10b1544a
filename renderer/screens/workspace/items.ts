/** The things that a project's workspace lists, and what it says when there are none. */

import type { ConversationRow } from "#core/assistant/conversation.ts";
import { ASSISTANT_MODE_LABELS, type AssistantMode } from "#core/assistant/mode.ts";
import type { ResearchRow } from "#core/assistant/research.ts";
import { AUDIT_ACTIONS, type AuditResult } from "#core/base/vocabularies.ts";
import type { ExamListRow } from "#core/exam/view.ts";
import type { TeachListRow } from "#core/teach/view.ts";
import { artifactRoute, projectRoute, type Route } from "../../shell/routes.ts";

/** Answers that are kept as reports of their own kind. */
const RESEARCH_KINDS = ["de_cuong", "chuyen_de", "phieu_hoc_tap"] as const;
type ResearchKind = (typeof RESEARCH_KINDS)[number];

const researchKind = (mode: AssistantMode): ResearchKind | null => RESEARCH_KINDS.find((kind) => kind === mode) ?? null;

export function researchKindName(mode: AssistantMode) {
  const kind = researchKind(mode);
  return kind ? ASSISTANT_MODE_LABELS[kind] : "Báo cáo nghiên cứu";
}

type WorkspaceItemKind = "exam" | "lesson" | "deck" | ResearchKind | "research" | "chat";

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

export type WorkspaceItem = {
  /** Also the key by which it is pinned. */
  key: string;
  kind: WorkspaceItemKind;
  title: string;
  draft: boolean;
  updatedAt: string;
  /** Where it opens. */
  route: Route;
  chatId?: number;
};

type Held = { exams?: ExamListRow[]; teach?: TeachListRow[]; reports?: ResearchRow[]; chats?: ConversationRow[] };

/** The newest first; of the same instant, in the order of `Held`. A conversation in which nothing was said is left out. */
export function workspaceItems(projectId: string, { exams = [], teach = [], reports = [], chats = [] }: Held) {
  const artifacts = [...exams.map((row) => ({ ...row, kind: "exam" as const })), ...teach];
  const items: WorkspaceItem[] = [
    ...artifacts.map(({ kind, artifactId, title, status, updatedAt }) => ({
      key: `${kind}:${artifactId}`,
      kind,
      title,
      draft: status !== "approved",
      updatedAt,
      route: artifactRoute(kind, projectId, artifactId),
    })),
    ...reports.map(
      ({ id, kieu, title, updatedAt }): WorkspaceItem => ({
        key: `research:${id}`,
        kind: researchKind(kieu) ?? "research",
        title,
        draft: false,
        updatedAt,
        route: { screen: "research", params: { id: projectId, researchId: id } },
      }),
    ),
    ...chats
      .filter(({ messageCount }) => messageCount > 0)
      .map(
        ({ id, title, updatedAt }): WorkspaceItem => ({
          key: `chat:${id}`,
          kind: "chat",
          title: title.trim() || workspaceItemLabels.chat,
          draft: false,
          updatedAt,
          route: projectRoute(projectId, { chat: true }),
          chatId: id,
        }),
      ),
  ];
  return items.sort((a, b) => Number(a.updatedAt < b.updatedAt) - Number(a.updatedAt > b.updatedAt));
}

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
