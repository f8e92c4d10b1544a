/** The documents that could be read at the teacher's last question in a project. The others are new to the assistant. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";
import { listSearchableDocuments } from "../documents/chunks.ts";

const KEY = "chat.known_documents";
const DocumentIds = z.array(z.string());

export const noteKnownDocuments = (db: DatabaseSync, projectId: string, at: Date) =>
  setProjectSetting(db, projectId, KEY, JSON.stringify(listSearchableDocuments(db, projectId)), at);

/** Null before the first question. */
export const readKnownDocuments = (db: DatabaseSync, projectId: string) =>
  readJson(DocumentIds, getProjectSetting(db, projectId, KEY), null);
