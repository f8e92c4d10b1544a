/** The ids of the documents and the chunks whose chips the teacher has removed in a project, and not let back since. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";

const KEY = "chat.taken_off";
const Ids = z.array(z.string());

export const readTakenOff = (db: DatabaseSync, projectId: string) =>
  readJson(Ids, getProjectSetting(db, projectId, KEY), null) ?? [];

export const writeTakenOff = (db: DatabaseSync, projectId: string, ids: readonly string[], at: Date) =>
  setProjectSetting(db, projectId, KEY, JSON.stringify(ids), at);
