/** Which of a project's documents are new to the assistant: those that could not be read yet at the last question. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";
import { listSearchableDocuments } from "../documents/chunks.ts";

const KEY = "chat.known_documents";
const DocumentIds = z.array(z.string());

export const noteKnownDocuments = (db: DatabaseSync, projectId: string, at: Date) =>
  setProjectSetting(db, projectId, KEY, JSON.stringify(listSearchableDocuments(db, projectId)), at);

/** Newest first. Before the first question only the newest counts: the others are what the project was set up with. */
export function listAddedDocuments(db: DatabaseSync, projectId: string) {
  const readable = listSearchableDocuments(db, projectId);
  const known = readJson(DocumentIds, getProjectSetting(db, projectId, KEY), null);
  return known ? readable.filter((id) => !known.includes(id)) : readable.slice(0, 1);
}
