/** What the settings screen offers, and how its choices stand for the stored values. */

import type { AiSource } from "#core/ai/source.ts";
import type { SettingsView } from "#core/app/settings.ts";
import { appTexts } from "../../texts/app-texts.ts";

/** In effect while the stored settings cannot be read. */
export const defaultSettings: SettingsView = {
  assistantPanelOpen: true,
  assistantAutoContext: true,
  chatRetentionDays: 90,
  aiSource: "server",
};

export const settingsTabs = [
  { id: "general", label: "Chung", icon: "user" },
  { id: "account", label: "Tài khoản", icon: "accounts" },
  { id: "ai", label: "Nguồn AI", icon: "sparkle" },
  { id: "usage", label: "Sử dụng", icon: "chart" },
] as const;

/** A choice in a control has a text as its value. */
export const retentionChoiceDays = { d30: 30, d90: 90, none: null } as const;
type RetentionChoice = keyof typeof retentionChoiceDays;

export const retentionChoice = (days: number | null): RetentionChoice =>
  days === 30 ? "d30" : days === 90 ? "d90" : "none";

export const aiSourceLabels: Record<AiSource, string> = {
  server: "Máy chủ Lessora",
  claude: "Claude Code trên máy",
  codex: "Codex trên máy",
};

export const aiSourceNotes: Record<AiSource, string> = {
  server: "Qua tài khoản Lessora",
  claude: "Chạy bằng tài khoản Claude của thầy cô",
  codex: "Chạy bằng tài khoản ChatGPT của thầy cô",
};

const aiToolNames = { claude: "Claude Code", codex: "Codex" };

/** The next step while the chosen source cannot answer. `found` tells which sources this machine has, as far as known. */
export function aiSourceHelp(chosen: AiSource, found: Partial<Record<AiSource, boolean>>) {
  if (found[chosen] !== false) return null;
  if (chosen !== "server") return appTexts.chosenAiToolMissing(aiToolNames[chosen]);
  return found.claude === false && found.codex === false ? appTexts.noAiToolHelp : appTexts.noAiSourceHelp;
}

const toolStates = { found: "Đã cài trên máy", missing: "Chưa cài" };
export const aiSourceStates: Record<AiSource, typeof toolStates> = {
  server: { found: "Sẵn sàng", missing: "Chưa có tài khoản" },
  claude: toolStates,
  codex: toolStates,
};

/** The side of the stored picture of the teacher in pixels, and the largest file that is read for it. */
export const avatarSize = 192;
export const avatarMaxBytes = 15 * 1024 * 1024;

/** For lists without repeats. */
export const sameMembers = <Member>(a: readonly Member[], b: readonly Member[]) =>
  a.length === b.length && a.every((member) => b.includes(member));
