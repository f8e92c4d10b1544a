/**
 * What the assistant keeps for each project: instructions, a memory, pinned items and schedules. The main process holds
 * them and runs the schedules, the interface shows and edits them.
 */
import { z } from "zod";
import type { CommandEntry } from "../base/command.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { MESSAGE_MAX } from "./input.ts";

export const INSTRUCTIONS_MAX = 4000;
export const MEMORY_MAX = 3000;
export const PINS_MAX = 50;
export const SCHEDULES_MAX = 10;
export const SCHEDULE_NAME_MAX = 80;

/** The kind of an item of the project, a colon and its id: "exam:…", "chat:12". */
export const PIN_KEY_PATTERN = /^[a-z_]{1,20}:[0-9A-Za-z-]{1,64}$/;
const PinKey = z.string().regex(PIN_KEY_PATTERN);

export const SCHEDULE_FREQUENCIES = ["manual", "hourly", "daily", "weekdays", "weekly"] as const;
export const ScheduleFrequency = z.enum(SCHEDULE_FREQUENCIES);
export type ScheduleFrequency = z.infer<typeof ScheduleFrequency>;

export const SCHEDULE_FREQUENCY_LABELS: Record<ScheduleFrequency, string> = {
  manual: "Chỉ khi bấm chạy",
  hourly: "Mỗi giờ",
  daily: "Hằng ngày",
  weekdays: "Thứ Hai đến Thứ Sáu",
  weekly: "Hằng tuần",
};

export const SCHEDULE_TIME_PATTERN = /^([01]\d|2[0-3]):[0-5]\d$/;

/** The boxes for which the AI can suggest a text. */
export const PROJECT_TEXT_KINDS = ["instructions", "schedule", "memory"] as const;
export const ProjectTextKind = z.enum(PROJECT_TEXT_KINDS);
export type ProjectTextKind = z.infer<typeof ProjectTextKind>;

/** A request that is sent to the assistant at set times, as a new conversation. */
export const ProjectScheduleInput = z.strictObject({
  /** Absent for a new schedule. */
  id: Uuid.optional(),
  name: TrimmedText(SCHEDULE_NAME_MAX),
  prompt: TrimmedText(MESSAGE_MAX),
  every: ScheduleFrequency,
  /** In the machine's own time. "hourly" uses only the minutes. */
  time: z.string().regex(SCHEDULE_TIME_PATTERN),
  /** 0 is Sunday. Only "weekly" uses it. */
  weekday: z.int().min(0).max(6),
  enabled: z.boolean(),
});
export type ProjectScheduleInput = z.infer<typeof ProjectScheduleInput>;

export const ProjectSchedule = ProjectScheduleInput.extend({
  id: Uuid,
  lastRunAt: Timestamp.nullable(),
  /** Null when it does not run on its own. */
  nextRunAt: Timestamp.nullable(),
  /** The conversation of the last run, while it exists. */
  lastConversationId: PositiveInt.nullable(),
});
export type ProjectSchedule = z.infer<typeof ProjectSchedule>;

export const ProjectSpaceView = z.strictObject({
  instructions: Utf16Text(0, INSTRUCTIONS_MAX),
  memory: z.strictObject({
    text: Utf16Text(0, MEMORY_MAX),
    updatedAt: Timestamp.nullable(),
    /** The assistant is writing it now. */
    refreshing: z.boolean(),
  }),
  /** The newest first. */
  pinned: z.array(PinKey).max(PINS_MAX),
  schedules: z.array(ProjectSchedule).max(SCHEDULES_MAX),
});
export type ProjectSpaceView = z.infer<typeof ProjectSpaceView>;

/** `id` is the project's. */
export const PROJECT_SPACE_COMMANDS = {
  getProjectSpace: { input: z.strictObject({ id: Uuid }), output: ProjectSpaceView },
  setProjectInstructions: {
    input: z.strictObject({ id: Uuid, text: Utf16Text(0, INSTRUCTIONS_MAX) }),
    output: ProjectSpaceView,
  },
  setProjectMemory: { input: z.strictObject({ id: Uuid, text: Utf16Text(0, MEMORY_MAX) }), output: ProjectSpaceView },
  /** Has the assistant write the memory again from the project's conversations. */
  refreshProjectMemory: { input: z.strictObject({ id: Uuid }), output: ProjectSpaceView },
  setProjectPinned: { input: z.strictObject({ id: Uuid, key: PinKey, pinned: z.boolean() }), output: ProjectSpaceView },
  saveProjectSchedule: {
    input: z.strictObject({ id: Uuid, schedule: ProjectScheduleInput }),
    output: ProjectSpaceView,
  },
  deleteProjectSchedule: { input: z.strictObject({ id: Uuid, scheduleId: Uuid }), output: ProjectSpaceView },
  /** Writes a text for an empty box, or makes clearer what the teacher began. `title` names the schedule. */
  suggestProjectText: {
    input: z.strictObject({
      id: Uuid,
      kind: ProjectTextKind,
      text: Utf16Text(0, INSTRUCTIONS_MAX),
      title: Utf16Text(0, SCHEDULE_NAME_MAX).optional(),
    }),
    output: z.strictObject({ text: Utf16Text(1, INSTRUCTIONS_MAX) }),
  },
  runProjectSchedule: {
    input: z.strictObject({ id: Uuid, scheduleId: Uuid }),
    output: z.strictObject({ conversationId: PositiveInt }),
  },
} satisfies Record<string, CommandEntry>;
