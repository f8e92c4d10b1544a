/*
 * Checks how projects are created, searched, opened, archived and deleted, each test on a store of
 * its own. Times are passed in as minutes, so the expected order of lists follows from the numbers
 * and not from the clock. Many tests also read the audit log, which shows that a call without
 * effect leaves no entry and that the entries of a project outlast it.
 */
import type { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import type { Level } from "#core/base/vocabularies.ts";
import { findJobOrThrow, insertJob, setJobStatus } from "../ai/jobs.ts";
import { listAuditEntries } from "../base/audit.ts";
import { transaction } from "../base/database.ts";
import { addFileRef, findFileObject, putFile, readStoredFile } from "../base/files.ts";
import { countProjectFiles, removeProject } from "../project-removal.ts";
import { testStore } from "../testing/store.ts";
import {
  enableAiForAllProjects,
  findProject,
  findProjectOrThrow,
  findSampleProject,
  insertProject,
  projectSearchQuery,
  queryProjects,
  queryRecentProjects,
  touchProjectOpened,
  updateProjectArchived,
} from "./records.ts";

/**
 * A higher number is a later moment, whatever the order of the calls.
 */
const minute = (minutes: number) => new Date(Date.UTC(2026, 0, 5, 7, minutes));
const actor = (minutes = 0) => ({ at: minute(minutes), profiles: ["GVPT" as const] });
const make = (db: DatabaseSync, name: string, minutes = 0, level: Level = "k12") =>
  insertProject(db, { level, name }, actor(minutes));
const names = (rows: { name: string }[]) => rows.map(({ name }) => name);

test("a new project is trimmed, found and audited", () => {
  const db = testStore();
  const project = make(db, "  Lớp 10A  ");
  expect(project).toMatchObject({
    name: "Lớp 10A",
    status: "active",
    aiOff: false,
    isSample: false,
    lastOpenedAt: null,
  });
  expect(findProject(db, project.id)).toEqual(project);
  expect(findProject(db, "none")).toBeNull();
  expect(findSampleProject(db)).toBeNull();
  expect(listAuditEntries(db)).toMatchObject([{ action: "project_create", subjectId: project.id }]);

  // Both fields are named in one refusal; a name of blanks is empty once trimmed.
  expect(() => make(db, "  ", 0, "x" as Level)).toThrow("invalid input: level, name");
  expect(() => make(db, "a".repeat(201))).toThrow("invalid input: name");
  expect(() => insertProject(db, { level: "k12", name: "Toán" }, { at: minute(0), profiles: [] })).toThrow("profiles");
  // One project in the store: the three refused ones left no row behind.
  expect(queryProjects(db).searched).toBe(1);
});

test("lists and searches projects, last changed first", () => {
  const db = testStore();
  // Created out of order on purpose, at minutes 1, 3 and 2, so the order of insertion can't pass
  // for the order of change.
  const old = make(db, "Lớp 10A", 1);
  make(db, "Đại số lớp 10", 3);
  make(db, "Giáo trình", 2, "course");
  // Changed last, at minute 4, it would lead the list if archived projects weren't left out.
  updateProjectArchived(db, make(db, "Lớp cũ").id, true, actor(4));

  const search = (query: string) => {
    const { rows, searched } = queryProjects(db, { query });
    // Counts the projects that the filters let through, not the hits: 3 of the 4, even when no
    // name matches.
    expect(searched).toBe(3);
    return names(rows);
  };
  expect(search("   ")).toEqual(["Đại số lớp 10", "Giáo trình", "Lớp 10A"]);
  expect(search("lop")).toEqual(["Đại số lớp 10", "Lớp 10A"]);
  // Quotes and the star are taken as plain text, not as search syntax. Every word has to match, in
  // any order: "Lớp 10A" has the 10 but not the other word.
  expect(search('10 "ĐẠI" *')).toEqual(["Đại số lớp 10"]);
  // Without a letter or digit nothing is found, whereas a blank query above lists all.
  expect(search("!!")).toEqual([]);
  expect(search(old.id.slice(0, 8))).toEqual([]);
  expect(names(queryProjects(db, { level: "course" }).rows)).toEqual(["Giáo trình"]);
  expect(names(queryProjects(db, { status: "archived" }).rows)).toEqual(["Lớp cũ"]);
  expect(queryProjects(db, { aiOff: true, limit: 1 })).toEqual({ rows: [], searched: 0 });
  expect(() => queryProjects(db, { limit: 0 })).toThrow("invalid input: limit");
  // Marks are folded away, the double space yields no empty word, and the star makes each word a
  // prefix, so that "10" finds "10A".
  expect(projectSearchQuery("Toán  lớp 10")).toBe('"toan"* "lop"* "10"*');
});

test("opening a project changes only the list of recent ones", () => {
  const db = testStore();
  const [first, second] = [make(db, "Một"), make(db, "Hai")];
  touchProjectOpened(db, second.id, minute(1));
  touchProjectOpened(db, first.id, minute(2));
  expect(names(queryRecentProjects(db))).toEqual(["Một", "Hai"]);
  // Compared whole, so a changed updatedAt would fail here; otherwise opening a project would move
  // it up in the main list.
  expect(findProjectOrThrow(db, first.id)).toEqual({ ...first, lastOpenedAt: minute(2).toISOString() });
  expect(() => touchProjectOpened(db, "none", minute(1))).toThrow("project none not found");
});

test("archiving twice changes once", () => {
  const db = testStore();
  const { id } = make(db, "Toán");
  // The second call finds the project archived already and returns false. Three calls thus give
  // two audit entries besides the creation.
  expect([true, true, false].map((archived) => updateProjectArchived(db, id, archived, actor(1)))).toEqual([
    true,
    false,
    true,
  ]);
  const actions = listAuditEntries(db, { projectId: id }).map(({ action }) => action);
  expect(actions).toEqual(["project_unarchive", "project_archive", "project_create"]);
});

test("turning AI on everywhere lets waiting jobs go on", () => {
  const db = testStore();
  const { id, updatedAt } = make(db, "Toán");
  make(db, "Văn");
  const job = insertJob(db, { projectId: id, kind: "k12.exam.generate", artifactKind: "exam" }, actor());
  setJobStatus(db, job.id, "queued", minute(1), "project_ai_off");
  // Set directly in the table, which leaves updatedAt and the audit log as they were for the
  // checks below.
  db.exec(`UPDATE project SET ai_off = 1 WHERE id = '${id}'`);

  // Only the one project with AI off counts, not both; the second run finds none and adds no audit
  // entry.
  expect(enableAiForAllProjects(db, () => actor(2))).toBe(1);
  expect(enableAiForAllProjects(db, () => actor(3))).toBe(0);
  expect(findProjectOrThrow(db, id)).toMatchObject({ aiOff: false, updatedAt });
  expect(findJobOrThrow(db, job.id)).toMatchObject({ status: "queued", queueReason: null });
  expect(listAuditEntries(db, { actions: ["project_ai_enable"] })).toHaveLength(1);
});

test("deleting a project removes its files, but not those that others use", () => {
  const db = testStore();
  const [project, other] = [make(db, "Toán"), make(db, "Văn")];
  // Stores the content once and adds a reference for each owner; those references decide later
  // whether the file may go.
  const store = (content: string, ...owners: string[]) => {
    const { sha256 } = putFile(db, Buffer.from(content), "pdf", minute(0));
    for (const projectId of owners) addFileRef(db, { projectId, kind: "source", ownerId: "doc", sha256 }, minute(0));
    return sha256;
  };
  const own = store("own", project.id);
  const shared = store("shared", project.id, other.id);
  const job = insertJob(db, { projectId: project.id, kind: "k12.exam.generate", artifactKind: "exam" }, actor());
  // The shared file counts here as well, since the project refers to it: 2 files, though only 1
  // will be removed.
  expect(countProjectFiles(db, project.id)).toEqual({ renderFiles: 0, sourceFiles: 2, activeJobs: 1 });

  expect(() => removeProject(db, project.id, actor())).toThrow("1 jobs are queued or running");
  // A job that ended in an error is no longer active, so the next refusal can come only from the
  // open transaction.
  setJobStatus(db, job.id, "error", minute(1));
  expect(() => transaction(db, () => removeProject(db, project.id, actor()))).toThrow(
    "deleteProject must not run inside a transaction",
  );
  expect(readStoredFile(db, own).toString()).toBe("own");

  // Of the 2 files referred to, 1 has no other owner and is removed; 2 - 1 leaves 1 kept.
  expect(removeProject(db, project.id, actor())).toEqual({ removedFiles: 1, keptSharedFiles: 1 });
  expect(findProject(db, project.id)).toBeNull();
  expect(findFileObject(db, own)).toBeNull();
  expect(readStoredFile(db, shared).toString()).toBe("shared");
  const kept = listAuditEntries(db, { projectId: project.id }).map(({ action }) => action);
  expect(kept).toEqual(["project_delete", "ai_job_run", "project_create"]);
});
