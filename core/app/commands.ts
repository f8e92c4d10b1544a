/** What the interface asks of the main process about the session, projects, settings and the onboarding. */
import { z } from "zod";
import { type CommandEntry, EmptyRecord, RowLimit, SearchText } from "../base/command.ts";
import { ProjectName, ProjectNameText } from "../base/text.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, Uuid } from "../base/values.ts";
import { AUDIT_ACTIONS, AuditAction, Level, ProjectStatus } from "../base/vocabularies.ts";
import { LevelProfileList, OnboardingStatus, OnboardingStopPoint, OnboardingView } from "./onboarding.ts";
import { ActivityRow, ProjectImpact, ProjectList, ProjectRow } from "./project.ts";
import { AvatarDataUrl, Honorific, PROFILE_NAME_MAX, Session, StoreSummary, UsageView } from "./session.ts";
import { SettingsView } from "./settings.ts";

/** The teacher types it to confirm a sign-out. */
export const SIGN_OUT_PHRASE = "XOÁ KHO";
/** Input methods set the tone of the word on either vowel. */
export const isSignOutPhrase = (text: string) => text.normalize("NFC").replace("XÓA", "XOÁ") === SIGN_OUT_PHRASE;

export const BASE_COMMANDS = {
  ping: { input: z.strictObject({ text: Utf16Text(0, 100) }), output: z.strictObject({ echo: z.string() }) },
  copyText: { input: z.strictObject({ text: Utf16Text(1, 100_000) }), output: EmptyRecord },
  /** At a point of the window, in CSS pixels. */
  showAppMenu: { input: z.strictObject({ x: Count, y: Count }), output: EmptyRecord },

  getSession: { input: EmptyRecord, output: Session },
  /** With an empty name the account's is shown. */
  saveProfile: {
    input: z.strictObject({
      name: TrimmedText(PROFILE_NAME_MAX, 0),
      honorific: Honorific.nullable(),
      avatar: AvatarDataUrl.nullable(),
    }),
    output: EmptyRecord,
  },
  /** Reads usage and costs from the backend now. */
  refreshServerState: { input: EmptyRecord, output: z.strictObject({ refreshed: z.boolean() }) },
  /** Wipes all data and secrets of this machine. */
  signOut: {
    input: z.strictObject({ confirmation: z.string().refine(isSignOutPhrase) }),
    output: z.strictObject({ done: z.literal(true) }),
  },
  getStoreSummary: { input: EmptyRecord, output: StoreSummary },
  getUsage: { input: EmptyRecord, output: UsageView },

  listProjects: {
    input: z.strictObject({
      query: SearchText.optional(),
      level: Level.optional(),
      status: ProjectStatus.optional(),
      aiOff: z.boolean().optional(),
    }),
    output: ProjectList,
  },
  listRecentProjects: {
    input: z.strictObject({ limit: RowLimit.optional() }),
    output: z.strictObject({ rows: z.array(ProjectRow) }),
  },
  getProject: {
    input: z.strictObject({ id: Uuid }),
    output: z.strictObject({ project: ProjectRow, impact: ProjectImpact }),
  },
  createProject: { input: z.strictObject({ level: Level, name: ProjectName }), output: ProjectRow },
  /** Marks the project as opened now. */
  openProject: { input: z.strictObject({ id: Uuid }), output: ProjectRow },
  setProjectArchived: {
    input: z.strictObject({ id: Uuid, archived: z.boolean() }),
    output: z.strictObject({ changed: z.boolean(), project: ProjectRow }),
  },
  deleteProject: {
    input: z.strictObject({ id: Uuid, confirmName: ProjectNameText }),
    output: z.strictObject({ removedFiles: Count }),
  },
  listProjectActivity: {
    input: z.strictObject({ id: Uuid, actions: z.array(AuditAction).max(AUDIT_ACTIONS.length).optional() }),
    output: z.strictObject({ rows: z.array(ActivityRow) }),
  },

  getSettings: { input: EmptyRecord, output: SettingsView },
  /** Saves what is given and answers all settings. */
  saveSettings: { input: SettingsView.partial(), output: SettingsView },
  /** Which AI tools this machine has. */
  detectLocalAi: { input: EmptyRecord, output: z.strictObject({ claude: z.boolean(), codex: z.boolean() }) },

  getOnboarding: { input: EmptyRecord, output: OnboardingView },
  /** Saves what is given. */
  saveOnboarding: {
    input: z
      .strictObject({
        profiles: LevelProfileList.optional(),
        status: OnboardingStatus.exclude(["new"]).optional(),
        stoppedAt: OnboardingStopPoint.nullish(),
        quickStartHidden: z.boolean().optional(),
      })
      .refine((input) => !input.stoppedAt || input.status === "stopped", {
        path: ["stoppedAt"],
        message: "bước dừng chỉ đi với trạng thái stopped",
      }),
    output: OnboardingView,
  },
  /** Needs no AI and no network. A sample that exists already is answered as it is. */
  createSampleProject: {
    input: EmptyRecord,
    output: z.strictObject({ projectId: Uuid, examId: Uuid.nullable(), created: z.boolean() }),
  },
} satisfies Record<string, CommandEntry>;
