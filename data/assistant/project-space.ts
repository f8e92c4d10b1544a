/** What the assistant keeps for a project, among its settings. What is absent or cannot be read counts as empty. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { ProjectSchedule } from "#core/assistant/project-space.ts";
import { Timestamp } from "#core/base/values.ts";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";

const Memory = z.object({
  text: z.string(),
  updatedAt: Timestamp.nullable().catch(null),
  /** When the newest conversation that the last rewrite read had been written to. */
  through: Timestamp.nullable().catch(null),
});

type Space = { instructions: string; memory: z.infer<typeof Memory>; pinned: string[]; schedules: ProjectSchedule[] };

export function readProjectSpace(db: DatabaseSync, projectId: string): Space {
  const stored = (part: keyof Space) => getProjectSetting(db, projectId, `space.${part}`);
  // One entry that cannot be read does not take the others with it.
  const entries = <Entry>(part: keyof Space, schema: z.ZodType<Entry>) =>
    readJson(z.array(z.unknown()), stored(part), []).flatMap((entry) => schema.safeParse(entry).data ?? []);
  return {
    instructions: stored("instructions") ?? "",
    memory: readJson(Memory, stored("memory"), { text: "", updatedAt: null, through: null }),
    pinned: entries("pinned", z.string()),
    schedules: entries("schedules", ProjectSchedule),
  };
}

/** Replaces the given parts. */
export function writeProjectSpace(db: DatabaseSync, projectId: string, parts: Partial<Space>, at: Date) {
  for (const [part, value] of Object.entries(parts)) {
    const text = typeof value === "string" ? value : JSON.stringify(value);
    setProjectSetting(db, projectId, `space.${part}`, text || null, at);
  }
}
