/** How the teacher last wished an exam to be exported in several codes, and how it last was. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { ExamCodeOptions } from "#core/exam/setup.ts";
import { transaction } from "../base/database.ts";
import { accepts, checkFields, parseField } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { getProjectSetting, setProjectSetting } from "../base/settings.ts";
import { StoreId } from "../base/store-id.ts";

const StoredOptions = z.strictObject({ options: ExamCodeOptions, daXuat: ExamCodeOptions.nullable() });

function settingKey(artifactId: string) {
  checkFields({ artifactId: accepts(StoreId, artifactId) });
  return `exam.xuat.${artifactId.replaceAll("-", "")}`;
}

export function readExamExportOptions(db: DatabaseSync, projectId: string, artifactId: string) {
  const stored = getProjectSetting(db, projectId, settingKey(artifactId));
  const value = readJson(StoredOptions, stored ?? undefined, null);
  return { options: value?.options ?? null, exportedWith: value?.daXuat ?? null };
}

/** Records the teacher's choice. */
export function writeExamExportOptions(
  db: DatabaseSync,
  projectId: string,
  artifactId: string,
  options: ExamCodeOptions,
  at: Date,
) {
  const chosen = parseField(ExamCodeOptions, options, "options");
  update(db, projectId, artifactId, at, ({ exportedWith }) => ({ options: chosen, daXuat: exportedWith }));
}

/** Records the options of an export just made. */
export function writeExamExportedWith(
  db: DatabaseSync,
  projectId: string,
  artifactId: string,
  exportedWith: ExamCodeOptions,
  at: Date,
) {
  const daXuat = parseField(ExamCodeOptions, exportedWith, "options");
  update(db, projectId, artifactId, at, ({ options }) => ({ options: options ?? daXuat, daXuat }));
}

const update = (
  db: DatabaseSync,
  projectId: string,
  artifactId: string,
  at: Date,
  change: (stored: ReturnType<typeof readExamExportOptions>) => z.infer<typeof StoredOptions>,
) =>
  transaction(db, () => {
    const next = change(readExamExportOptions(db, projectId, artifactId));
    setProjectSetting(db, projectId, settingKey(artifactId), JSON.stringify(next), at);
  });
