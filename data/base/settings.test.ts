/*
 * Runs the stored settings, the audit trail and the features built on them against a fresh store
 * from `testStore` in each test, so that nothing carries over between tests. Each test writes
 * through a public function and reads back through its partner. Where a test stores raw text with
 * `setAppSetting` or `setProjectSetting`, it checks how the typed readers cope with content that
 * their own writers would not produce.
 */
import { expect, test } from "vitest";
import { insertJob, setJobStatus } from "../ai/jobs.ts";
import { readOnboardingState, readWorkProfiles, writeOnboardingState, writeWorkProfiles } from "../app/onboarding.ts";
import {
  readExamExportOptions,
  writeExamExportedWith,
  writeExamExportOptions,
} from "../artifact/exam-export-options.ts";
import { insertProject } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import { appendAuditEntry, listAuditEntries } from "./audit.ts";
import { getAppSetting, getProjectSetting, setAppSetting, setProjectSetting } from "./settings.ts";

const at = new Date("2026-01-05T07:08:09.500Z");
const actor = { at, profiles: ["GVPT" as const] };

test("audit rows: newest first, filtered, every bad field named", () => {
  const db = testStore();
  // Has the length of an id but belongs to no project: the audit trail takes it without looking
  // the project up.
  const projectId = "0".repeat(36);
  const profiles = ["BGH", "GVPT"] as const;
  const first = appendAuditEntry(db, { action: "gate_run", subjectId: "a", projectId }, { at, profiles });
  appendAuditEntry(db, { action: "file_export", subjectId: "b", projectId, detail: "format=pdf" }, actor);
  appendAuditEntry(db, { action: "gate_run", subjectId: "c", projectId: null, result: "failure" }, actor);

  // All three rows carry the same time, so newest first has to follow the order of insertion. The
  // row without a project drops out of the filter.
  expect(listAuditEntries(db, { projectId }).map(({ subjectId }) => subjectId)).toEqual(["b", "a"]);
  expect(listAuditEntries(db, { actions: ["gate_run"], limit: 1 })).toMatchObject([{ subjectId: "c" }]);
  // An empty list of actions matches nothing, whereas leaving `actions` out matches every action.
  expect(listAuditEntries(db, { projectId, actions: [] })).toEqual([]);
  // The strict comparison also refuses a `detail` key that holds undefined. Profiles given as BGH,
  // GVPT come back as GVPT, BGH, and a result left out reads as success.
  expect(listAuditEntries(db, { projectId, actions: ["gate_run"] })).toStrictEqual([
    {
      id: first,
      at: at.toISOString(),
      action: "gate_run",
      subjectId: "a",
      projectId,
      profiles: ["GVPT", "BGH"],
      result: "success",
    },
  ]);

  // One error names all four fields, so the check must not stop at the first bad one.
  const bad = { action: "x" as never, subjectId: "a b", projectId: "1", detail: "A" };
  expect(() => appendAuditEntry(db, bad, actor)).toThrow("invalid input: action, subjectId, projectId, detail");
});

test("settings by key", () => {
  const db = testStore();
  const { id } = insertProject(db, { level: "k12", name: "Lớp 10A" }, actor);
  // The three rounds insert, overwrite and delete the same key. After the null round both readers
  // return null, as for a key never set.
  for (const value of ["one", "two", null]) {
    setAppSetting(db, "a.key", value, at);
    setProjectSetting(db, id, "a.key", value, at);
    expect([getAppSetting(db, "a.key"), getProjectSetting(db, id, "a.key")]).toEqual([value, value]);
  }
  expect(() => setAppSetting(db, "A.key", "x", at)).toThrow("invalid input: key");
  // The key is valid here, so the refusal comes from the project check and not from `checkKey`.
  expect(() => setProjectSetting(db, "none", "a.key", "x", at)).toThrow("project none not found");
});

// Each row gives the stored value and the members that should differ from the defaults. An unknown
// text as status reads as done, but the number 5 falls back to new. In `quickStart`, the 1 is no
// boolean and becomes false, "x" is dropped, and the two known steps come back in a fixed order.
// One bad member does not cost the good ones beside it.
test.each([
  ["a status that a newer release knows", { status: "finished" }, { status: "done" }],
  [
    "some good and some bad members",
    { version: 1, status: 5, stoppedAt: "rail", quickStart: { hidden: 1, done: ["export_pdf", "x", "ask_assistant"] } },
    { version: 1, stoppedAt: "rail", quickStart: { hidden: false, done: ["ask_assistant", "export_pdf"] } },
  ],
  ["no record", ["done"], {}],
])("onboarding state from %s", (_, stored, understood) => {
  const db = testStore();
  setAppSetting(db, "onboarding", JSON.stringify(stored), at);
  // `understood` is spread last and replaces whole members, so a row that names `quickStart` has
  // to give both of its parts.
  expect(readOnboardingState(db, [])).toEqual({
    version: 0,
    status: "new",
    stoppedAt: null,
    quickStart: { hidden: false, done: [] },
    sampleProjectId: null,
    ...understood,
  });
});

test("onboarding state before there is one: what the teacher has already done", () => {
  const db = testStore();
  const generate = "k12.exam.generate";
  // Makes a project with one finished generation job, the least that can count as a first
  // generation.
  const work = (isSample: boolean) => {
    const { id } = insertProject(db, { level: "k12", name: "Toán", isSample }, actor);
    const job = insertJob(db, { projectId: id, kind: generate, artifactKind: "exam" }, actor);
    setJobStatus(db, job.id, "done", at);
  };
  work(true);
  // Work in a sample project counts neither as a created project nor as a generation.
  expect(readOnboardingState(db, [generate]).quickStart.done).toEqual([]);
  work(false);
  // The caller says which job kinds count as generation: with none given, the finished job is
  // ignored.
  expect(readOnboardingState(db, []).quickStart.done).toEqual(["create_project"]);
  const state = readOnboardingState(db, [generate]);
  expect(state.quickStart.done).toEqual(["create_project", "first_generation"]);

  writeOnboardingState(db, { ...state, quickStart: { hidden: true, done: [] } }, at);
  // Once a state is stored it wins over what the projects and jobs show: the steps stay empty
  // although the work is still there.
  expect(readOnboardingState(db, [generate]).quickStart).toEqual({ hidden: true, done: [] });
  expect(() => writeOnboardingState(db, { ...state, version: -1 }, at)).toThrow("invalid input: onboarding");
});

test("work profiles", () => {
  const db = testStore();
  expect(readWorkProfiles(db)).toBeNull();
  writeWorkProfiles(db, ["course", "k12"], at);
  expect(readWorkProfiles(db)).toEqual(["course", "k12"]);
  expect(() => writeWorkProfiles(db, [], at)).toThrow("invalid input: profiles");
});

test("exam export options: the choice and the last export are kept apart", () => {
  const db = testStore();
  const { id } = insertProject(db, { level: "k12", name: "Toán" }, actor);
  const examId = "0a1b2c3d-0000-4000-8000-000000000000";
  const four = { soMaDe: 4, xaoCau: true, xaoDapAn: false };
  const eight = { ...four, soMaDe: 8 };
  // Only the export is recorded, yet the reader offers its options as the current choice too.
  writeExamExportedWith(db, id, examId, four, at);
  expect(readExamExportOptions(db, id, examId)).toEqual({ options: four, exportedWith: four });
  writeExamExportOptions(db, id, examId, eight, at);
  // A later choice of eight leaves the record of the export at four.
  expect(readExamExportOptions(db, id, examId)).toEqual({ options: eight, exportedWith: four });
  // The key holds the exam id without its hyphens, which the key pattern does not allow. Broken
  // JSON under this one key makes both parts read as null instead of throwing.
  setProjectSetting(db, id, "exam.xuat.0a1b2c3d000040008000000000000000", "{", at);
  expect(readExamExportOptions(db, id, examId)).toEqual({ options: null, exportedWith: null });
  expect(() => writeExamExportOptions(db, id, examId, { ...four, soMaDe: 25 }, at)).toThrow("invalid input: options");
});
