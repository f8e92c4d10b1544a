/*
 * Runs the job and step functions against a store from testStore and checks what they return, what
 * they keep and which error they throw. The tests begin with storeWithJob, which gives a project
 * and one queued job. From there the job moves through its statuses, and steps are started under
 * it and finished with an outcome. Two fixed times, at and later, make it visible which call wrote
 * a timestamp.
 */
import { expect, test } from "vitest";
import { listAuditEntries } from "../base/audit.ts";
import { removeProject } from "../project-removal.ts";
import { insertProject, updateProjectArchived } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import { findJobStep, finishJobStep, readJobWithSteps, type StepOutcome, startJobStep } from "./job-steps.ts";
import { countActiveJobs, insertJob, listJobs, setJobStatus } from "./jobs.ts";

const at = new Date("2026-01-05T07:08:09.500Z");
const later = new Date("2026-01-05T08:00:00.000Z");
const actor = { at, profiles: ["GVPT" as const] };
const hex = "a".repeat(64);
/**
 * Four different numbers, so that a count stored in or read from the wrong column makes a
 * comparison fail.
 */
const usage = { inputTokens: 1, outputTokens: 2, cacheWriteTokens: 3, cacheReadTokens: 4 };
const noUsage = { inputTokens: 0, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 };

function storeWithJob() {
  const db = testStore();
  const { id: projectId } = insertProject(db, { level: "k12", name: "Toán" }, actor);
  const newJob = { projectId, kind: "k12.exam.generate", artifactKind: "exam" };
  return { db, projectId, newJob, job: insertJob(db, newJob, actor) };
}

test("a job starts only in a project that takes work", () => {
  const { db, projectId, newJob, job } = storeWithJob();
  expect(job).toMatchObject({ status: "queued", queueReason: null, confirmedUpperBound: null });
  expect(listAuditEntries(db, { actions: ["ai_job_run"] })).toMatchObject([{ subjectId: job.id, projectId }]);
  // The project is unknown here too, yet the error names only the fields: insertJob checks them
  // before it looks for the project.
  const bad = { ...newJob, projectId: "none", kind: "K", status: "running" as never, confirmedUpperBound: "1" };
  expect(() => insertJob(db, bad, actor)).toThrow("invalid input: kind, status, confirmedUpperBound");
  expect(() => insertJob(db, { ...newJob, projectId: "none" }, actor)).toThrow("project none not found");
  db.exec("UPDATE project SET ai_off = 1");
  expect(() => insertJob(db, newJob, actor)).toThrow("has AI turned off");
  // AI is still turned off at this point, so the archived error shows that insertJob tests the
  // archive first.
  updateProjectArchived(db, projectId, true, actor);
  expect(() => insertJob(db, newJob, actor)).toThrow("is archived");
});

test("a job moves until it is done or cancelled", () => {
  const { db, projectId, newJob, job } = storeWithJob();
  // Queued to queued is still a change when the reason differs, so progressAt moves on to the
  // later time.
  const queued = setJobStatus(db, job.id, "queued", later, "estimate_raised");
  expect(queued).toMatchObject({ queueReason: "estimate_raised", progressAt: later.toISOString() });
  // A reason goes with the status queued alone; the next call leaves it out, and the stored one is
  // cleared.
  expect(() => setJobStatus(db, job.id, "running", at, "estimate_raised")).toThrow("invalid input: reason");
  expect(setJobStatus(db, job.id, "running", at)).toMatchObject({ status: "running", queueReason: null });
  expect(setJobStatus(db, job.id, "error", at).status).toBe("error");
  setJobStatus(db, job.id, "running", at);
  const done = setJobStatus(db, job.id, "done", at);
  // Repeating the final status returns the job as it was. The later time is not written, or the
  // two records would differ in updatedAt.
  expect(setJobStatus(db, job.id, "done", later)).toEqual(done);
  expect(() => setJobStatus(db, job.id, "running", at)).toThrow(`job ${job.id} is already done`);
  expect(() => setJobStatus(db, "none", "done", at)).toThrow("job none not found");

  // Created at the later time, so newest first puts it before the older job whatever the two
  // random ids are.
  const waiting = insertJob(db, { ...newJob, status: "waiting_network" }, { ...actor, at: later });
  expect(listJobs(db).map(({ id }) => id)).toEqual([waiting.id, job.id]);
  expect(listJobs(db, { projectId, statuses: ["done"] }).map(({ id }) => id)).toEqual([job.id]);
  expect(listJobs(db, { statuses: [] })).toEqual([]);
  expect([countActiveJobs(db), countActiveJobs(db, projectId), countActiveJobs(db, "none")]).toEqual([1, 1, 0]);
});

test("a step is one attempt at one call", () => {
  const { db, job } = storeWithJob();
  const call = { jobId: job.id, seq: 2, skillId: "k12.exam.items", contentHash: hex };
  const step = startJobStep(db, call, at);
  expect(step).toMatchObject({ attempt: 1, status: "running", startedAt: at.toISOString(), usage: noUsage });
  expect(() => startJobStep(db, call, at)).toThrow("invalid input: seq, attempt");
  // A pending step has not begun, so it has no start time. Its seq of 1 is added after 2, which
  // lets the reading below prove the order by seq.
  expect(startJobStep(db, { ...call, seq: 1, status: "pending" }, at).startedAt).toBeNull();
  const bad = { ...call, seq: 0, attempt: 1.5, skillId: "K", promptVersion: "x", status: "done" as never };
  expect(() => startJobStep(db, bad, at)).toThrow("invalid input: seq, attempt, skillId, promptVersion, status");
  expect(readJobWithSteps(db, job.id)?.steps.map(({ seq }) => seq)).toEqual([1, 2]);
  expect(readJobWithSteps(db, "none")).toBeNull();
  setJobStatus(db, job.id, "cancelled", at);
  // Attempt 2 is still free, so it is the cancelled job that refuses the step.
  expect(() => startJobStep(db, { ...call, attempt: 2 }, at)).toThrow("is already cancelled");
});

test("a call that outlives its project does not end the step of another job", () => {
  const { db, projectId, newJob, job } = storeWithJob();
  const call = { seq: 1, skillId: "k12.exam.items" };
  const lost = startJobStep(db, { ...call, jobId: job.id }, at);
  setJobStatus(db, job.id, "cancelled", at);
  removeProject(db, projectId, actor);
  const project = insertProject(db, { level: "k12", name: "Văn" }, actor);
  // Step ids are numbers. If the id of the removed step were given out again, the late finish
  // below would end this step instead of failing.
  const other = startJobStep(db, { ...call, jobId: insertJob(db, { ...newJob, projectId: project.id }, actor).id }, at);
  expect(() => finishJobStep(db, lost.id, { kind: "cancelled" }, later)).toThrow("invalid input: stepId");
  expect(findJobStep(db, other.id)).toEqual(other);
});

const done = { kind: "done", promptVersion: hex, usage, amount: null } as const;

// The expected objects name only the members that matter to a row. An outcome without usage counts
// as zero tokens, and billed may be true while the amount is null, when the cost is not known.
test.each<[string, StepOutcome, object]>([
  ["answered", done, { status: "done", billed: true, usage, amount: null, promptVersion: hex, model: null }],
  ["answered from the cache", { kind: "cached" }, { status: "done", cacheUsed: true, billed: false, usage: noUsage }],
  [
    "refused without cost",
    { kind: "error", errorCode: "AI_REFUSED", billed: false },
    { status: "error", errorCode: "AI_REFUSED", billed: false, usage: noUsage, amount: null },
  ],
  [
    "refused at a cost",
    { kind: "error", errorCode: "AI_REFUSED", billed: true, usage, amount: "1.000000" },
    { billed: true, usage, amount: "1.000000" },
  ],
  ["broken off, cost unknown", { kind: "interrupted", billed: true, amount: null }, { billed: true, usage: noUsage }],
  ["cancelled", { kind: "cancelled" }, { status: "cancelled", billed: false, contentHash: hex }],
])("a step that was %s", (_, outcome, expected) => {
  const { db, job } = storeWithJob();
  const step = startJobStep(db, { jobId: job.id, seq: 1, skillId: "k12.exam.items", contentHash: hex }, at);
  const finished = finishJobStep(db, step.id, outcome, later);
  expect(finished).toMatchObject({ ...expected, endedAt: later.toISOString() });
  expect(findJobStep(db, step.id)).toEqual(finished);
  // A step ends once: even the same outcome again is refused, with an error that names the step
  // id.
  expect(() => finishJobStep(db, step.id, outcome, at)).toThrow("invalid input: stepId");
});

test.each<[string, object]>([
  ["promptVersion, usage, amount", { kind: "done" }],
  ["model", { ...done, model: "a b" }],
  ["errorCode, amount", { kind: "error", errorCode: "CONNECTION_LOST", billed: false, amount: "1.000000" }],
  ["usage, amount", { kind: "cancelled", usage, amount: "1.000000" }],
  ["usage", { kind: "interrupted", billed: true, usage: {} }],
  ["kind", { kind: "lost" }],
])("a step does not end with a wrong %s", (fields, outcome) => {
  // No step is started, so id 1 belongs to none; the error still names the outcome's fields, which
  // shows that they are checked before the step is looked up.
  const { db } = storeWithJob();
  expect(() => finishJobStep(db, 1, outcome as StepOutcome, at)).toThrow(`invalid input: ${fields}`);
});
