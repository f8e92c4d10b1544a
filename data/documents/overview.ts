/** What the AI wrote of a whole document. It is kept among the settings of the document's project. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { Utf16Text } from "#core/base/utf16-text.ts";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting } from "../base/settings.ts";

const Overview = z.object({ text: Utf16Text(0, 1200) });

const overviewKey = (documentId: string) => `doc.${documentId.replaceAll("-", "")}.overview`;

export const readDocumentOverview = (db: DatabaseSync, projectId: string, documentId: string) =>
  readJson(Overview, getProjectSetting(db, projectId, overviewKey(documentId)), null)?.text ?? null;
