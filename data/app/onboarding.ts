/** How far the teacher has come with the first steps, and the kinds of work chosen in the welcome. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import {
  LevelProfileList,
  OnboardingState,
  OnboardingStatus,
  OnboardingStopPoint,
  QUICK_START_TASKS,
} from "#core/app/onboarding.ts";
import { Count, Uuid } from "#core/base/values.ts";
import type { Level } from "#core/base/vocabularies.ts";
import { sql } from "../base/database.ts";
import { parseField } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { getAppSetting, setAppSetting } from "../base/settings.ts";

const ONBOARDING_KEY = "onboarding";
const WORK_PROFILES_KEY = "work_profiles";

const untouched = (): OnboardingState => ({
  version: 0,
  status: "new",
  stoppedAt: null,
  quickStart: { hidden: false, done: [] },
  sampleProjectId: null,
});

/** Takes what can still be understood of a state that another release wrote. */
const SalvagedState = z.object({
  version: Count.catch(0),
  status: z.union([OnboardingStatus, z.string().transform(() => "done" as const)]).catch("new"),
  stoppedAt: OnboardingStopPoint.nullable().catch(null),
  quickStart: z
    .object({
      hidden: z.boolean().catch(false),
      done: z
        .array(z.unknown())
        .transform((steps) => QUICK_START_TASKS.filter((task) => steps.includes(task)))
        .catch([]),
    })
    .catch({ hidden: false, done: [] }),
  sampleProjectId: Uuid.nullable().catch(null),
});

/** `generationKinds`: the kinds of job that count as a first generation. */
export function readOnboardingState(db: DatabaseSync, generationKinds: readonly string[]): OnboardingState {
  const stored = getAppSetting(db, ONBOARDING_KEY);
  if (stored !== null) {
    return readJson(OnboardingState, stored, null) ?? readJson(SalvagedState, stored, untouched());
  }
  // Someone who worked before there was an onboarding is not asked to begin.
  const madeProject = sql(db, "SELECT 1 FROM project WHERE is_sample = 0 LIMIT 1").get();
  const generated = sql(
    db,
    `SELECT 1 FROM job JOIN project ON project.id = job.project_id
     WHERE job.status = 'done' AND project.is_sample = 0 AND job.kind IN (SELECT value FROM json_each(?)) LIMIT 1`,
  ).get(JSON.stringify(generationKinds));
  const state = untouched();
  if (madeProject) state.quickStart.done.push("create_project");
  if (generated) state.quickStart.done.push("first_generation");
  return state;
}

export function writeOnboardingState(db: DatabaseSync, state: OnboardingState, at: Date) {
  setAppSetting(db, ONBOARDING_KEY, JSON.stringify(parseField(OnboardingState, state, "onboarding")), at);
}

/** Null until chosen. */
export const readWorkProfiles = (db: DatabaseSync) =>
  readJson(LevelProfileList, getAppSetting(db, WORK_PROFILES_KEY) ?? undefined, null);

export function writeWorkProfiles(db: DatabaseSync, levels: readonly Level[], at: Date) {
  setAppSetting(db, WORK_PROFILES_KEY, JSON.stringify(parseField(LevelProfileList, levels, "profiles")), at);
}
