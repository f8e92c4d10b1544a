/**
 * What the interface asks of the main process about the session, projects, settings, the onboarding and the
 * conversations with the assistant.
 */
import { z } from "zod";
import { JOB_NOTE_MAX, WorkKind } from "../assistant/blocks.ts";
import { ContextItem, DOCUMENT_PASSAGES_MAX, PassageRef } from "../assistant/context.ts";
import { ConversationRow, ConversationView } from "../assistant/conversation.ts";
import { CARD_COMMANDS, CardCommand, CONTEXT_MAX_ITEMS, MESSAGE_MAX } from "../assistant/input.ts";
import { AssistantMode } from "../assistant/mode.ts";
import { type CommandEntry, EmptyRecord } from "../base/command.ts";
import { AssistantScreen, ScreenRoute } from "../base/screen-route.ts";
import { ProjectName, ProjectNameText } from "../base/text.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, JobId, PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { AUDIT_ACTIONS, AuditAction, Level, ProjectStatus } from "../base/vocabularies.ts";
import { ChunkId } from "../documents/chunk.ts";
import { WHOLE_TEXT_MAX_DOCUMENTS } from "../documents/retrieval.ts";
import { LevelProfileList, OnboardingStatus, OnboardingStopPoint, OnboardingView } from "./onboarding.ts";
import { ActivityRow, ProjectImpact, ProjectList, ProjectRow } from "./project.ts";
import { AvatarDataUrl, Honorific, PROFILE_NAME_MAX, Session, StoreSummary, UsageView } from "./session.ts";
import { SettingsView } from "./settings.ts";

/** The teacher types it to confirm a sign-out. */
export const SIGN_OUT_PHRASE = "XOÁ KHO";
/** Input methods set the tone of the word on either vowel. */
export const isSignOutPhrase = (text: string) => text.normalize("NFC").replace("XÓA", "XOÁ") === SIGN_OUT_PHRASE;

const SearchText = Utf16Text(0, 200);
const RowLimit = z.int().min(1).max(20);

/** A project of null means the home screen. */
export const CONVERSATION_COMMANDS = {
  listConversations: {
    input: z.strictObject({ projectId: Uuid.nullable(), query: SearchText.optional() }),
    output: z.strictObject({ rows: z.array(ConversationRow) }),
  },
  /** Of all projects and the home screen, newest first. */
  listRecentConversations: {
    input: z.strictObject({ limit: RowLimit }),
    output: z.strictObject({ rows: z.array(ConversationRow) }),
  },
  latestConversation: {
    input: z.strictObject({ projectId: Uuid.nullable() }),
    output: z.strictObject({ conversation: ConversationRow.nullable() }),
  },
  getConversation: { input: z.strictObject({ id: PositiveInt }), output: ConversationView },
  /** The answer arrives on the stream channel, under `callId`. */
  sendMessage: {
    input: z.strictObject({
      /** Null starts a new conversation. */
      conversationId: PositiveInt.nullable(),
      projectId: Uuid.nullable(),
      screen: AssistantScreen,
      text: TrimmedText(MESSAGE_MAX),
      context: z.array(ContextItem).max(CONTEXT_MAX_ITEMS),
      commands: z.array(CardCommand).max(CARD_COMMANDS.length),
      passages: z.array(PassageRef).max(DOCUMENT_PASSAGES_MAX).optional(),
      /** The teacher attached the passages; otherwise they were found for the text. */
      pinned: z.literal(true).optional(),
      /** The documents and the passages whose chips the teacher removed. */
      takenOff: z
        .array(z.union([Uuid, ChunkId]))
        .max(DOCUMENT_PASSAGES_MAX)
        .optional(),
      /** The documents that the teacher added from the composer, the last one first. */
      files: z.array(Uuid).max(WHOLE_TEXT_MAX_DOCUMENTS).optional(),
      kieu: AssistantMode.optional(),
      route: ScreenRoute.optional(),
    }),
    output: z.strictObject({
      conversationId: PositiveInt,
      callId: JobId,
      userMessageId: PositiveInt,
      assistantMessageId: PositiveInt,
      /** How many items of the screen were kept; null: all of them. */
      contextTrimmedTo: Count.nullable(),
      /** Passages that did not fit, or changed since the teacher kept them. */
      passagesDropped: Count,
    }),
  },
  /** Stops the answer or deck edit that streams under the call. */
  stopMessage: { input: z.strictObject({ callId: JobId }), output: z.strictObject({ stopped: z.boolean() }) },
  /** `block` is the place of the card among the message's blocks, from 0. */
  markCardRun: {
    input: z.strictObject({ messageId: PositiveInt, block: Count }),
    output: z.strictObject({ at: Timestamp }),
  },
  /** Writes what the teacher started, and the progress of the job, into a conversation. */
  noteJobInChat: {
    input: z.strictObject({
      conversationId: PositiveInt.nullable(),
      projectId: Uuid,
      loai: WorkKind,
      artifactId: Uuid,
      jobId: JobId,
      text: TrimmedText(JOB_NOTE_MAX),
      route: ScreenRoute.optional(),
    }),
    output: z.strictObject({ conversationId: PositiveInt }),
  },
  deleteConversations: {
    input: z.strictObject({ projectId: Uuid.nullable() }),
    output: z.strictObject({ deleted: Count }),
  },
  deleteAllConversations: { input: EmptyRecord, output: z.strictObject({ deleted: Count }) },
  deleteConversation: { input: z.strictObject({ id: PositiveInt }), output: z.strictObject({ deleted: z.boolean() }) },
} satisfies Record<string, CommandEntry>;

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
  ...CONVERSATION_COMMANDS,
} satisfies Record<string, CommandEntry>;
