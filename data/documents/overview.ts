/** What the AI wrote of a whole document. It is kept among the settings of the document's project. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { Utf16Text } from "#core/base/utf16-text.ts";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";

export const OVERVIEW_MAX = 1200;

/** `blockIds` are the blocks that it was made from; an overview of an earlier release does not name them. */
const Overview = z.object({ text: Utf16Text(0, OVERVIEW_MAX), blockIds: z.array(z.string()).optional() });
type Overview = z.infer<typeof Overview>;

const overviewKey = (documentId: string) => `doc.${documentId.replaceAll("-", "")}.overview`;

export const readDocumentOverview = (db: DatabaseSync, projectId: string, documentId: string) =>
  readJson(Overview, getProjectSetting(db, projectId, overviewKey(documentId)), null);

export const writeDocumentOverview = (
  db: DatabaseSync,
  projectId: string,
  documentId: string,
  overview: Overview,
  at: Date,
) => setProjectSetting(db, projectId, overviewKey(documentId), JSON.stringify(overview), at);
