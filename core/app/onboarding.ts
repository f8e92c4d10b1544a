/**
 * How far the teacher has come with the welcome, the tour and the first steps: kept by the main process, shown by the
 * interface.
 */
import { z } from "zod";
import { Count, Uuid } from "../base/values.ts";
import { Level } from "../base/vocabularies.ts";

/** The edition of the tour. A stored state with a lower version lets the interface offer what is new. */
export const ONBOARDING_VERSION = 1;

/** "new": never answered; "deferred": to be taken later. */
export const ONBOARDING_STATUSES = ["new", "deferred", "touring", "stopped", "done"] as const;
export const OnboardingStatus = z.enum(ONBOARDING_STATUSES);
export type OnboardingStatus = z.infer<typeof OnboardingStatus>;

/** The steps of the tour. */
export const ONBOARDING_STOP_POINTS = ["rail", "assistant", "create", "sample", "export", "budget", "help"] as const;
export const OnboardingStopPoint = z.enum(ONBOARDING_STOP_POINTS);
export type OnboardingStopPoint = z.infer<typeof OnboardingStopPoint>;

export const QUICK_START_TASKS = [
  "view_sample_exam",
  "ask_assistant",
  "create_project",
  "first_generation",
  "export_pdf",
] as const;
export const QuickStartTask = z.enum(QUICK_START_TASKS);
export type QuickStartTask = z.infer<typeof QuickStartTask>;

const isWithoutRepeats = (values: readonly unknown[]) => new Set(values).size === values.length;

export const OnboardingState = z.strictObject({
  /** The edition of the tour that `status` speaks of; 0 until the teacher answered. */
  version: Count,
  status: OnboardingStatus,
  /** Where the teacher stopped the tour. */
  stoppedAt: OnboardingStopPoint.nullable(),
  quickStart: z.strictObject({
    hidden: z.boolean(),
    done: z.array(QuickStartTask).max(QUICK_START_TASKS.length).refine(isWithoutRepeats, "việc bị lặp"),
  }),
  /** The sample project, while it exists and is active. */
  sampleProjectId: Uuid.nullable(),
});
export type OnboardingState = z.infer<typeof OnboardingState>;

/** The kinds of work that the teacher chose in the welcome. */
export const LevelProfileList = z.array(Level).min(1).max(3).refine(isWithoutRepeats, "hồ sơ bị lặp");
export type LevelProfileList = z.infer<typeof LevelProfileList>;

export const OnboardingView = z.strictObject({
  state: OnboardingState,
  /** Null until chosen. */
  profiles: LevelProfileList.nullable(),
  sample: z.strictObject({ projectId: Uuid, examId: Uuid.nullable() }).nullable(),
});
export type OnboardingView = z.infer<typeof OnboardingView>;
