/** A main process that keeps settings, a month's usage and an updater in memory. For tests and pictures. */
import type { MonthlyUsage } from "#core/ai/backend.ts";
import type { Session, UsageView } from "#core/app/session.ts";
import type { UpdateState } from "#core/app/update.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import { defaultSettings } from "../screens/settings/choices.ts";
import type { FakeHandlers } from "./fake-bridge.ts";
import { onboardingHandlers } from "./fake-onboarding.ts";
import { fakeSession } from "./fake-projects.ts";

const sums = (calls: number, amount: string, scale = calls) => ({
  calls,
  inputTokens: 18_420 * scale,
  outputTokens: 3_105 * scale,
  cacheWriteTokens: 2_210 * scale,
  cacheReadTokens: 9_874 * scale,
  amount,
});

export const fakeMonth: MonthlyUsage = {
  monthStart: "2026-08-31T17:00:00Z",
  totals: sums(214, "1312480.500000"),
  budget: "1500000.000000",
  enforcement: "warn",
  level: "near",
  ratio: "87.50",
  remaining: "187519.500000",
  bySkill: [
    { skillId: "k12.exam.items", ...sums(96, "702310.250000") },
    { skillId: "assistant.chat", ...sums(71, "214905.000000") },
    { skillId: "k12.lesson.body", ...sums(29, "268140.750000") },
    { skillId: "k12.figure.sketch", ...sums(18, "127124.500000") },
  ],
  byDevice: [
    {
      deviceId: "6f1f0c1e-58a4-4b0e-9d53-0f6f5c1d2a01",
      deviceName: "MAY-TINH-CO-THAO",
      ...sums(180, "1090210.000000"),
    },
    { deviceId: "6f1f0c1e-58a4-4b0e-9d53-0f6f5c1d2a02", deviceName: "Phòng Tin học 2", ...sums(34, "222270.500000") },
  ],
};

export const fakeUpdate: UpdateState = {
  appVersion: "0.1.0",
  enabled: true,
  status: "current",
  version: null,
  percent: null,
  failure: null,
};

/** `machine` is what it keeps: a test reads and changes it, and announces the topic itself. */
export function fakeMachine(announce: (topic: ChangeTopic) => void) {
  const machine = {
    session: { ...fakeSession } as Session,
    settings: { ...defaultSettings },
    usage: { usage: fakeMonth, fetchedAt: "2026-09-18T02:15:00Z", stale: false, perMessage: null } as UsageView,
    update: { ...fakeUpdate },
    summary: { projects: 12, artifacts: 38, packages: 0, exportFiles: 21, conversations: 46, aiOffProjects: 0 },
  };
  const handlers: FakeHandlers = {
    ...onboardingHandlers(),
    getSession: () => machine.session,
    saveProfile({ name, honorific, avatar }) {
      machine.session = { ...machine.session, profile: { name: name || null, honorific, avatar } };
      announce("session");
      return {};
    },
    refreshServerState: () => ({ refreshed: true }),
    signOut: () => ({ done: true }),
    getStoreSummary: () => machine.summary,
    getUsage: () => machine.usage,
    getSettings: () => machine.settings,
    saveSettings(change) {
      machine.settings = { ...machine.settings, ...change };
      announce("settings");
      return machine.settings;
    },
    detectLocalAi: () => ({ claude: true, codex: false }),
    deleteAllConversations() {
      const deleted = machine.summary.conversations;
      machine.summary = { ...machine.summary, conversations: 0 };
      announce("conversation");
      return { deleted };
    },
    getUpdateState: () => machine.update,
    checkForUpdate: () => ({}),
    downloadUpdate: () => ({}),
    installUpdate: () => ({}),
  };
  return { machine, handlers };
}
