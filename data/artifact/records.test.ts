import { expect, test } from "vitest";
import { listAuditEntries } from "../base/audit.ts";
import { findProject, insertProject, updateProjectArchived } from "../projects/records.ts";
import { deckModel, examModel, lessonModel } from "../testing/models.ts";
import { testStore } from "../testing/store.ts";
import { recordFileExport, recordGateRun } from "./audit.ts";
import {
  countArtifacts,
  countArtifactsSafe,
  findArtifact,
  listArtifactsAwaitingCost,
  listBundleArtifacts,
  listProjectArtifacts,
  renameArtifact,
  setArtifactLastJob,
} from "./records.ts";
import {
  approveVersion,
  findLatestVersion,
  insertArtifact,
  insertVersion,
  listVersions,
  setVersionJob,
  updateVersionModel,
} from "./versions.ts";
import { insertWarningAck, listWarningAcks } from "./warning-acks.ts";

const created = new Date("2026-01-05T07:00:00Z");
const at = new Date("2026-01-05T08:00:00Z");
const actor = { at, profiles: ["TBM" as const, "GVPT" as const] };
const gateReportId = "a".repeat(64);
const stamp = { code: "gdpt2018", version: "1.0", checksum: "0".repeat(64) };

function storeWithExam() {
  const db = testStore();
  const project = insertProject(db, { level: "k12", name: "Lớp 10A" }, { ...actor, at: created });
  const input = {
    projectId: project.id,
    kind: "exam" as const,
    title: " Đề 1 ",
    model: examModel(),
    standards: [stamp],
  };
  const { artifact, version } = insertArtifact(db, input, { ...actor, at: created });
  const audited = () => listAuditEntries(db).map(({ action, subjectId }) => [action, subjectId]);
  return { db, project, input, artifact, version, audited };
}

test("a new artifact has its first version, and both times move with each edit", () => {
  const { db, project, artifact, version, audited } = storeWithExam();
  expect(artifact).toMatchObject({ title: "Đề 1", lastJob: null, bundleId: null, isSample: false });
  expect(version).toMatchObject({ seq: 1, source: "setup", status: "draft", revision: 1, standards: [stamp] });
  expect(version.model).toEqual(examModel());

  const edited = updateVersionModel(
    db,
    { versionId: version.id, revision: 1, model: examModel({ questions: 2 }) },
    actor,
  );
  expect(edited).toMatchObject({ revision: 2, standards: [stamp], createdAt: created.toISOString() });
  expect(edited.model).toEqual(examModel({ questions: 2 }));
  for (const { updatedAt } of [edited, findArtifact(db, artifact.id)!, findProject(db, project.id)!])
    expect(updatedAt).toBe(at.toISOString());
  expect(audited().slice(0, 2)).toEqual([
    ["artifact_edit", version.id],
    ["artifact_edit", artifact.id],
  ]);
});

test("of two edits that start from the same revision, the second is refused", () => {
  const { db, version } = storeWithExam();
  const edit = { versionId: version.id, revision: 1, model: examModel() };
  updateVersionModel(db, edit, actor);
  expect(() => updateVersionModel(db, edit, actor)).toThrow(
    expect.objectContaining({ code: "stale_revision", expected: 1, actual: 2 }),
  );
});

test("an approved version stays as it is; what follows is a new draft", () => {
  const { db, artifact, version, audited } = storeWithExam();
  const approval = { versionId: version.id, revision: 1, gateReportId };
  expect(() => approveVersion(db, { ...approval, revision: 2 }, actor)).toThrow("revision 1, not 2");
  expect(approveVersion(db, approval, actor)).toMatchObject({
    status: "approved",
    revision: 1,
    approvedAt: at.toISOString(),
    approvedProfiles: ["GVPT", "TBM"],
    gateReportId,
  });
  expect(audited().slice(0, 2)).toEqual([
    ["artifact_approve", version.id],
    ["gate_run", gateReportId],
  ]);

  const approved = `version ${version.id} is approved`;
  const ack = { versionId: version.id, key: "answer_flag:q1", fingerprint: "0123abcd" };
  expect(() => approveVersion(db, approval, actor)).toThrow(approved);
  expect(() => updateVersionModel(db, { ...approval, model: examModel() }, actor)).toThrow(approved);
  expect(() => insertWarningAck(db, ack, actor)).toThrow(approved);

  const next = { artifactId: artifact.id, source: "edited" as const, model: examModel(), standards: [] };
  const draft = insertVersion(db, { ...next, parentId: version.id, jobId: "job-0001" }, actor);
  expect(draft).toMatchObject({ seq: 2, status: "draft", revision: 1, parentId: version.id, jobId: "job-0001" });
  expect(insertVersion(db, { ...next, parentId: null }, actor).seq).toBe(3);
  expect(listVersions(db, artifact.id).map(({ seq }) => seq)).toEqual([3, 2, 1]);
  expect(findLatestVersion(db, artifact.id)?.seq).toBe(3);
});

test("what a version may not hold is refused with the name of the field, and nothing is written", () => {
  const { db, input, artifact, version, audited } = storeWithExam();
  const before = audited();
  const text = (deBai: string) => examModel({ deBai });
  const insert = (fields: object) => () => insertArtifact(db, { ...input, ...fields }, actor);
  const update = (fields: object) => () =>
    updateVersionModel(db, { versionId: version.id, revision: 1, model: examModel(), ...fields }, actor);
  const add = (fields: object) => () =>
    insertVersion(
      db,
      { artifactId: artifact.id, source: "generated", parentId: null, model: examModel(), standards: [], ...fields },
      actor,
    );
  const cases: [string, () => unknown][] = [
    ["kind", insert({ kind: "quiz", title: "" })],
    ["bundleId", insert({ bundleId: "A0000000-0000-0000-0000-000000000000", title: "" })],
    ["title", insert({ title: "😀".repeat(201) })],
    ["title", insert({ title: "a\ud800" })],
    ["model", insert({ model: lessonModel() })],
    ["model", insert({ model: text("a\r\nb") })],
    ["standards", insert({ standards: undefined })],
    ["profiles", () => insertArtifact(db, input, { at, profiles: [] })],
    ["standards", update({ standards: Array(21).fill(stamp) })],
    ["model", update({ model: text("a\x00b") })],
    ["source", add({ source: "setup" })],
    ["jobId", add({ jobId: "job 1" })],
    ["parentId", add({ parentId: undefined })],
    ["parentId", add({ parentId: artifact.id })],
    ["gateReportId", () => approveVersion(db, { versionId: version.id, revision: 1, gateReportId: "x" }, actor)],
    ["jobId, amount", () => setVersionJob(db, version.id, { jobId: "", amount: "1" })],
    ["lastJob", () => setArtifactLastJob(db, artifact.id, { jobId: "job-0001" } as never, at)],
  ];
  for (const [fields, write] of cases) expect(write).toThrow(`invalid input: ${fields}`);
  expect(audited()).toEqual(before);
  expect(update({ model: text("a\n\tb \\r \\u0001") })()).toMatchObject({ revision: 2 });
});

test("a warning is acknowledged once for each state of what it warns about", () => {
  const { db, version, audited } = storeWithExam();
  const ack = { versionId: version.id, key: "answer_flag:q999", fingerprint: "0123abcd" };
  const first = insertWarningAck(db, ack, actor);
  expect(first).toEqual({ id: 1, ...ack, ackedAt: at.toISOString(), profiles: ["GVPT", "TBM"] });
  expect(insertWarningAck(db, ack, { ...actor, at: new Date() })).toEqual(first);
  expect(audited().filter(([action]) => action === "warning_ack")).toEqual([["warning_ack", "ack:1"]]);
  insertWarningAck(db, { ...ack, fingerprint: "00000000" }, actor);
  expect(listWarningAcks(db, version.id).map(({ fingerprint }) => fingerprint)).toEqual(["0123abcd", "00000000"]);
  for (const key of ["answer_flag:q0", "answer_flag:q1000", "anchor_missing:hd1"])
    expect(() => insertWarningAck(db, { ...ack, key, fingerprint: "x" }, actor)).toThrow("input: key, fingerprint");
});

test("an archived project takes no edits, only records of what happened", () => {
  const { db, project, input, artifact, version, audited } = storeWithExam();
  updateProjectArchived(db, project.id, true, actor);
  const edit = { versionId: version.id, revision: 1, gateReportId, model: examModel() };
  const ack = { versionId: version.id, key: "answer_flag:q1", fingerprint: "0123abcd" };
  const next = {
    artifactId: artifact.id,
    source: "edited" as const,
    parentId: null,
    model: examModel(),
    standards: [],
  };
  for (const write of [
    () => insertArtifact(db, input, actor),
    () => renameArtifact(db, artifact.id, "Đề 2", at),
    () => updateVersionModel(db, edit, actor),
    () => insertVersion(db, next, actor),
    () => approveVersion(db, edit, actor),
    () => insertWarningAck(db, ack, actor),
  ])
    expect(write).toThrow(`project ${project.id} is archived`);

  const exported = { projectId: project.id, versionId: version.id, format: "docx", watermark: false, reasons: [] };
  const variant = { document: "de", soMaDe: 4, xaoCau: false, xaoDapAn: true };
  recordGateRun(db, { projectId: project.id, reportId: gateReportId }, actor);
  recordFileExport(db, exported, actor);
  recordFileExport(db, { ...exported, watermark: true, reasons: ["sample", "blocking"], variant }, actor);
  expect(audited()[2]).toEqual(["gate_run", gateReportId]);
  expect(listAuditEntries(db, { limit: 2 }).map(({ detail }) => detail)).toEqual([
    "format=docx,watermark=yes,reasons=sample:blocking,doc=de,codes=4,shuffle=a",
    "format=docx,watermark=no,reasons=none",
  ]);
  const other = insertProject(db, { level: "k12", name: "Lớp 11" }, actor);
  expect(() => recordFileExport(db, { ...exported, projectId: other.id }, actor)).toThrow("input: versionId");
  expect(() => recordFileExport(db, { ...exported, format: "Word" }, actor)).toThrow("input: detail");

  setVersionJob(db, version.id, { jobId: "job-0001", amount: "12.500000" });
  setArtifactLastJob(db, artifact.id, { jobId: "job-0001", regenerate: false, issue: null, amount: null }, at);
  expect(findLatestVersion(db, artifact.id)).toMatchObject({ jobId: "job-0001", jobAmount: "12.500000" });
  expect(findArtifact(db, artifact.id)?.lastJob?.jobId).toBe("job-0001");
});

test("lists of artifacts: by last change, by bundle, by open cost", () => {
  const { db, project, input, artifact } = storeWithExam();
  const bundleId = "0a1b2c3d-0000-0000-0000-00000000000f";
  const models = { deck: deckModel(), lesson: lessonModel(), exam: examModel() };
  for (const kind of ["deck", "lesson", "exam"] as const)
    insertArtifact(db, { ...input, kind, title: kind, model: models[kind], bundleId }, actor);
  expect(listBundleArtifacts(db, bundleId).map(({ kind }) => kind)).toEqual(["exam", "lesson", "deck"]);

  renameArtifact(db, artifact.id, " Đề 2 ", new Date("2026-01-06T00:00:00Z"));
  expect(listProjectArtifacts(db, project.id, "exam").map(({ title }) => title)).toEqual(["Đề 2", "exam"]);
  expect([countArtifacts(db), countArtifacts(db, project.id), countArtifacts(db, "none")]).toEqual([4, 4, 0]);

  const [first, second, third] = listProjectArtifacts(db, project.id).map(({ id }) => id) as [string, string, string];
  const lastJob = { jobId: "job-0001", regenerate: false, issue: null, amount: null };
  setArtifactLastJob(db, first, { ...lastJob, costFinal: false }, at);
  setArtifactLastJob(db, second, lastJob, at);
  db.prepare("UPDATE artifact SET last_job_json = 'no JSON' WHERE id = ?").run(third);
  expect(listArtifactsAwaitingCost(db, 9).map(({ id }) => id)).toEqual([first]);
  expect(findArtifact(db, third)?.lastJob).toBeNull();
  expect(() => listArtifactsAwaitingCost(db, 0)).toThrow("input: limit");

  db.exec("DROP TABLE warning_ack; DROP TABLE artifact_version; DROP TABLE artifact");
  expect(countArtifactsSafe(db)).toBe(0);
});
