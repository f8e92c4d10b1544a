/** What the screens without a document tell the assistant about themselves: short sentences that it may quote. */
import type { MonthlyUsage } from "#core/ai/backend.ts";
import type { ActivityRow, ProjectList, ProjectRow } from "#core/app/project.ts";
import type { UsageView } from "#core/app/session.ts";
import type { SettingsView } from "#core/app/settings.ts";
import type { ContextFact, ContextItem } from "#core/assistant/context.ts";
import { truncateAtBreak, truncateText } from "#core/base/plain-text.ts";
import { LEVELS, type Level } from "#core/base/vocabularies.ts";
import type { CommandOutput } from "#core/commands.ts";
import { dateLabel, dateTimeLabel, monthLabel, parseInstant, weekdayDateLabel } from "../texts/dates.ts";
import { formatInteger, formatMoneyRounded, formatPercent, tokenTotal } from "../texts/formats.ts";
import {
  activityActionLabels,
  budgetLevelLabels,
  enforcementLabels,
  levelLabels,
  projectStatusLabels,
  retentionLabels,
  skillLabel,
} from "../texts/labels.ts";
import type { ScreenContext } from "./store.ts";

const FACT_MAX = 500;
const LABEL_MAX = 120;
/** A fact names so many projects or rows. */
const NAMED_MAX = 5;
const STALE_DAYS = 30;
const DAY_MS = 86_400_000;

/** Within `max` UTF-16 units, with "…" where something is left out. */
export const clipText = (text: string, max: number) => truncateText(text, max, "…");

/** Of a text that is spread over facts, each but the last holds at least so much. */
export const SPREAD_FACT_LEAST = 450;

/** A text that may be too long for one fact goes on, between two words, in "<id>.2", "<id>.3" and so on. */
export function spreadFact(id: string, text: string) {
  const facts: ContextFact[] = [];
  for (let rest = text; rest !== ""; rest = rest.slice(facts.at(-1)!.text.length).trimStart()) {
    const piece = truncateAtBreak(rest, FACT_MAX, ["\n", " "], SPREAD_FACT_LEAST);
    facts.push({ id: facts.length === 0 ? id : `${id}.${facts.length + 1}`, text: piece });
  }
  return facts;
}

const item = (id: string, label: string, facts: Record<string, string>): ContextItem => ({
  id,
  label: clipText(label, LABEL_MAX),
  facts: Object.entries(facts).map(([id, text]) => ({ id, text: clipText(text, FACT_MAX) })),
});

const listing = (head: string, entries: string[], none: string) =>
  entries.length > 0 ? `${head}: ${entries.join("; ")}.` : none;

/** A project whose AI is off is counted, but never named. */
const projectNames = (projects: ProjectRow[]) =>
  projects
    .filter(({ aiOff }) => !aiOff)
    .slice(0, NAMED_MAX)
    .map(({ name, level, updatedAt }) => `${name} (${levelLabels[level]}, sửa ${dateLabel(updatedAt)})`);

const recentFact = (projects: ProjectRow[]) =>
  listing("Dự án gần đây", projectNames(projects), "Chưa có dự án nào trên máy này.");

function staleFact(projects: ProjectRow[], now: Date) {
  const isStale = ({ status, updatedAt }: ProjectRow) =>
    status === "active" && now.getTime() - parseInstant(updatedAt) > STALE_DAYS * DAY_MS;
  return listing(
    `Dự án đang làm quá ${STALE_DAYS} ngày chưa sửa`,
    projectNames(projects.filter(isStale)),
    `Không có dự án đang làm nào được nêu tên quá ${STALE_DAYS} ngày chưa sửa.`,
  );
}

function monthFact(view: UsageView | null) {
  if (!view?.usage) return "Chưa có số liệu sử dụng của tháng này từ máy chủ.";
  const { monthStart, totals } = view.usage;
  const month = monthLabel(monthStart).replace(/^./, (letter) => letter.toUpperCase());
  const used = `${formatMoneyRounded(totals.amount)} qua ${formatInteger(totals.calls)} lượt gọi AI`;
  const age =
    view.stale && view.fetchedAt ? ` Số liệu cập nhật lúc ${dateTimeLabel(view.fetchedAt)}, chưa làm mới được.` : "";
  return `${month} theo giờ Việt Nam: đơn vị đã dùng ${used}, ${formatInteger(tokenTotal(totals))} token.${age}`;
}

function budgetFact(usage: MonthlyUsage | null | undefined) {
  if (!usage) return "Chưa có số liệu ngân sách của tháng này từ máy chủ.";
  if (usage.budget === null) return "Đơn vị chưa đặt ngân sách tháng.";
  const parts = [
    `Ngân sách tháng ${formatMoneyRounded(usage.budget)}`,
    usage.ratio !== null && `đã dùng ${formatPercent(usage.ratio)}`,
    usage.remaining !== null && `còn ${formatMoneyRounded(usage.remaining)}`,
    `mức ${budgetLevelLabels[usage.level]}`,
    `chế độ ${enforcementLabels[usage.enforcement]}`,
  ];
  return `${parts.filter(Boolean).join(", ")}.`;
}

const usageItem = (view: UsageView | null, more: Record<string, string> = {}) =>
  item("usage", `Sử dụng ${view?.usage ? monthLabel(view.usage.monthStart) : "tháng này"}`, {
    "usage.month": monthFact(view),
    "usage.budget": budgetFact(view?.usage),
    ...more,
  });

type Curriculum = CommandOutput<"listExamSubjects">;

function packItem({ subjects, standards: { version } }: Curriculum) {
  const entries = subjects.map(({ code, name, grades }) =>
    grades.length > 0 ? `${code} ${name} (lớp ${Math.min(...grades)} đến ${Math.max(...grades)})` : `${code} ${name}`,
  );
  const head = `Môn soạn đề có trong gói gdpt2018${version ? ` ${version}` : ""}`;
  return item("pack", "Gói gdpt2018", { "pack.subjects": listing(head, entries, "") });
}

const withoutProject = { projectId: null, project: null };

export function homeScreenContext({
  level,
  recent,
  usage,
  curriculum,
  now,
}: {
  /** The one that the teacher has chosen, if any. */
  level?: Level;
  recent: ProjectRow[];
  usage: UsageView | null;
  /** Absent until it is read. */
  curriculum?: Curriculum;
  now: Date;
}): ScreenContext {
  const choice = level ? `đang chọn cấp ${levelLabels[level]}` : "chưa chọn cấp nào";
  const hasPack = curriculum?.standards.status === "valid" && curriculum.subjects.length > 0;
  return {
    ...withoutProject,
    screen: "home",
    level,
    items: [
      item("home", `Trang chủ · ${level ? levelLabels[level] : "Mọi cấp"}`, {
        "home.level": `Hôm nay là ${weekdayDateLabel(now.toISOString())}. Thầy cô ${choice} ở Trang chủ.`,
      }),
      item("projects", "Dự án gần đây", {
        "projects.recent": recentFact(recent),
        "projects.count": `Trang chủ đang liệt kê ${recent.length} dự án gần đây.`,
      }),
      usageItem(usage),
      ...(hasPack ? [packItem(curriculum)] : []),
    ],
    commands: hasPack ? ["open_screen", "create_project", "prefill_setup"] : ["open_screen", "create_project"],
  };
}

export function projectsScreenContext({
  list: { rows, counts },
  now,
}: {
  list: ProjectList;
  now: Date;
}): ScreenContext {
  const byLevel = LEVELS.map((level) => `${levelLabels[level]} ${counts[level]}`);
  const facts = {
    "projects.count": `Kho trên máy này có ${counts.all} dự án đang làm và ${counts.archived} dự án lưu trữ.`,
    "projects.levels": `Dự án đang làm theo cấp: ${byLevel.join(", ")}.`,
    "projects.stale": staleFact(rows, now),
    "projects.recent": recentFact(rows),
  };
  return {
    ...withoutProject,
    screen: "projects",
    items: [item("projects", "Danh sách dự án", facts)],
    commands: ["open_screen", "create_project"],
  };
}

/** Until the project has loaded. */
export const projectLoadingScreenContext = (projectId: string): ScreenContext => ({
  screen: "project",
  projectId,
  project: null,
  items: [],
  commands: ["open_screen"],
});

function projectItem({ id, name, level, status, createdAt, updatedAt, lastOpenedAt }: ProjectRow, log: ActivityRow[]) {
  const dates = `tạo ${dateLabel(createdAt)}, sửa lần cuối ${dateLabel(updatedAt)}`;
  const opened = lastOpenedAt ? `, mở gần nhất ${dateTimeLabel(lastOpenedAt)}` : "";
  const rows = log
    .filter(({ action }) => action !== "project_ai_disable" && action !== "project_ai_enable")
    .slice(0, NAMED_MAX)
    .map(({ action, at, result }) => {
      const failed = result === "success" ? "" : " (không thành công)";
      return `${activityActionLabels[action]} lúc ${dateTimeLabel(at)}${failed}`;
    });
  return item(`project.${id}`, name, {
    "project.info": `Dự án ${name}, cấp ${levelLabels[level]}, ${projectStatusLabels[status]}, ${dates}${opened}.`,
    "project.activity": listing("Nhật ký gần nhất", rows, "Nhật ký của dự án chưa có dòng nào."),
  });
}

export const projectScreenContext = ({
  project,
  activity,
  documents,
}: {
  project: ProjectRow;
  activity: ActivityRow[];
  /** At least one of its documents has been read; absent until that is known. */
  documents?: boolean;
}): ScreenContext => ({
  ...projectLoadingScreenContext(project.id),
  project: {
    id: project.id,
    name: project.name,
    aiOff: project.aiOff,
    archived: project.status === "archived",
    level: project.level,
    documents,
  },
  items: project.aiOff ? [] : [projectItem(project, activity)],
});

export function usageScreenContext({ usage: view }: { usage: UsageView | null }): ScreenContext {
  const spent = (name: string, { calls, amount }: MonthlyUsage["totals"]) =>
    `${name} ${formatInteger(calls)} lượt, ${formatMoneyRounded(amount)}`;
  const skills = view?.usage?.bySkill.map((row) => spent(skillLabel(row.skillId), row)) ?? [];
  const devices = view?.usage?.byDevice.map((row) => spent(row.deviceName, row)) ?? [];
  const shares = {
    "usage.by_skill": listing("Theo skill", skills, "Tháng này chưa có lượt gọi skill nào."),
    "usage.by_device": listing("Theo thiết bị", devices, "Tháng này chưa có thiết bị nào gọi AI."),
  };
  return { ...withoutProject, screen: "usage", items: [usageItem(view, shares)], commands: ["open_screen"] };
}

export function settingsScreenContext({ settings }: { settings: SettingsView }): ScreenContext {
  const state = (isOn: boolean) => (isOn ? "bật" : "tắt");
  const text = [
    `Mở sẵn trợ lý trong dự án: ${state(settings.assistantPanelOpen)}.`,
    `Tự đính ngữ cảnh màn: ${state(settings.assistantAutoContext)}.`,
    `Giữ lịch sử trò chuyện tại máy: ${retentionLabels[settings.chatRetentionDays ?? "none"]}.`,
  ].join(" ");
  return {
    ...withoutProject,
    screen: "settings",
    items: [item("settings", "Cài đặt · Trợ lý AI", { "assistant.settings": text })],
    commands: ["open_screen"],
  };
}
