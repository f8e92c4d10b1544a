/*
 * Exercises JobKit from a single call to the end of a job and the next start: cache and nonces,
 * waits, cancelling, local tools, and jobs left behind by a crash. Most tests build testAi, begin
 * a job, queue replies for the backend, run callOnce, and then compare its outcome with the
 * recorded steps and the last job. Waits are noted in ai.waits, or ended by hand through
 * heldWaits. The last two tests call plain functions without a kit.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { JOB_KINDS } from "#core/ai/job-kinds.ts";
import type { LastJobRecord } from "#core/artifact/record.ts";
import type { TeachBrief } from "#core/teach/brief-skill.ts";
import { LessonReviewOutput } from "#core/teach/lesson-skills.ts";
import { startJobStep } from "#data/ai/job-steps.ts";
import type { Twist } from "#dev/backend/twists.ts";
import { testAi } from "../testing/ai.ts";
import { BRIEF, beginTestJob, briefStep } from "../testing/jobs.ts";
import { standInTool } from "../testing/stand-in-tools.ts";
import { JobKit } from "./job-kit.ts";
import { pickJobNonce } from "./jobs/live-job.ts";
import { appendOutlineToNote } from "./jobs/outline-note.ts";
import { runLocalTool } from "./local/run-tool.ts";

const TURN: Twist = { refuse: "IN_FLIGHT_LIMIT" };
const BRIEF_TEXT = JSON.stringify({
  vietLai: "",
  mon: "toan",
  monTen: "Toán",
  lop: 10,
  chuDe: "",
  tenBai: "",
  thieu: [],
});

/** Waits that last until the test ends them. */
function heldWaits() {
  // In the order in which the waits began, so ends[0] releases the first call that waited.
  const ends: (() => void)[] = [];
  return { ends, sleep: () => new Promise<void>((end) => ends.push(end)) };
}

test("an answer is paid for once, unless it is not accepted or the job has a nonce of its own", async () => {
  const ai = await testAi();
  const { kit, token, backend } = ai;
  const { job, place, steps } = beginTestJob(ai);
  const kindOf = async (changes: Parameters<typeof briefStep>[0], asked = job) => {
    const outcome = await kit.callOnce(asked, token, briefStep(changes));
    // False stands for an outcome without a kind, such as a stopped call.
    return "kind" in outcome && outcome.kind;
  };
  // The calls run one after another, each on the cache that the earlier ones left. The first
  // answer is not accepted and so not kept; the second is paid for and serves the third, whose
  // undefined field makes no difference. The fourth rejects the cached answer and the fifth skips
  // the cache, so both pay again. A new job in the same place is served from the cache, one with
  // its own nonce is not.
  expect([
    await kindOf({ seq: 1, accept: () => false }),
    await kindOf({ seq: 2 }),
    await kindOf({ seq: 3, input: { cau: "Hàm số, toán 10", loai: "lesson", unsaid: undefined } }),
    await kindOf({ seq: 4, accept: () => false }),
    await kindOf({ seq: 5, useCache: false }),
    await kindOf({}, beginTestJob(ai, place).job),
    await kindOf({}, beginTestJob(ai, { ...place, nonce: "sinh-lai-1" }).job),
  ]).toEqual(["result", "result", "cached", "result", "result", "cached", "result"]);
  expect(steps().map(({ billed }) => billed)).toEqual([true, true, false, true, true]);
  // Four billed steps of the first job and the one call of the job with a nonce; steps() above
  // shows the first job alone.
  expect(backend.received(BRIEF)).toHaveLength(5);
});

test("a backslash that the AI lost comes back, also in an answer that was kept without it", async () => {
  const ai = await testAi();
  // In this literal "\f" is a real form feed, just what JSON yields when the model writes one
  // backslash too few.
  ai.backend.next(BRIEF, { result: (madeUp) => ({ ...(madeUp as TeachBrief), chuDe: "$\frac{1}{2}$" }) });
  const { job } = beginTestJob(ai);
  const chuDe = "$\\frac{1}{2}$";
  expect(await ai.kit.callOnce(job, ai.token, briefStep())).toMatchObject({ r: { result: { chuDe } } });
  // SQLite takes backslashes literally, so this removes one of the two in the stored JSON. The
  // cached answer is damaged like a fresh one and must be restored on reading.
  ai.core.store.db().exec(String.raw`UPDATE ai_cache SET result_json = replace(result_json, '\\f', '\f')`);
  expect(await ai.kit.callOnce(job, ai.token, briefStep({ seq: 2 }))).toMatchObject({
    kind: "cached",
    result: { chuDe },
  });
});

test("two inputs that their contract reads alike are one request", async () => {
  const ai = await testAi();
  const { job } = beginTestJob(ai);
  const skillId = "k12.lesson.review";
  const plan = { monTen: "Toán", lop: 10, chuDe: "Hàm số", tenBai: "Parabol", giaoAn: "I. Mục tiêu" };
  // The first input differs from the plan only by blanks and a line break around giaoAn. One
  // request with the trimmed text shows that the input is read by its contract before it is sent
  // and before it is looked up.
  for (const input of [{ ...plan, giaoAn: " I. Mục tiêu\n" }, plan]) {
    const step = { skillId, input, output: LessonReviewOutput, attempt: { n: 0 }, useCache: true, accept: () => true };
    await ai.kit.callOnce(job, ai.token, { ...step, seq: input === plan ? 2 : 1 });
  }
  expect(ai.backend.received(skillId).map(({ body }) => body)).toEqual([plan]);
});

test("an answer that the cache cannot take is used all the same", async () => {
  const ai = await testAi();
  // Fails inserts only, so looking up the cache still works and just the write breaks.
  ai.kit.db().exec("CREATE TRIGGER full BEFORE INSERT ON ai_cache BEGIN SELECT raise(FAIL, 'full'); END");
  expect(await ai.kit.callOnce(beginTestJob(ai).job, ai.token, briefStep())).toMatchObject({ r: { ok: true } });
  expect(readFileSync(ai.core.paths.diagnosticsFile, "utf8")).toContain('"area":"jobkit","step":"cache_write"');
});

// The columns are the queued replies, the limit on waits for a turn, the waits in seconds and the
// status of each step. A retryAfter of 2000 is cut to 600. A limit followed by a load gets one
// wait between them, whereas a turn can still be waited for after a load. A retryAfter alone does
// not make AI_REFUSED worth a wait.
test.each<[string, Twist[], number | undefined, number[], string[]]>([
  ["its turn", [TURN, { ...TURN, retryAfter: 2000 }], undefined, [15, 600], ["error", "error", "done"]],
  ["its turn, once", [TURN, TURN], 1, [15], ["error", "error"]],
  [
    "a limit, then a load",
    [{ refuse: "RATE_LIMITED" }, { refuse: "AI_OVERLOADED" }],
    undefined,
    [60],
    ["error", "error"],
  ],
  ["a load, then its turn", [{ refuse: "AI_OVERLOADED" }, TURN], undefined, [30, 15], ["error", "error", "done"]],
  ["nothing else", [{ refuse: "AI_REFUSED", retryAfter: 5, billed: true }], undefined, [], ["error"]],
  ["no broken connection", [{ drop: true }], undefined, [], ["interrupted"]],
])("a call waits for %s", async (_, twists, turnWaits, seconds, statuses) => {
  const ai = await testAi();
  const { job, steps, status } = beginTestJob(ai);
  ai.backend.next(BRIEF, ...twists);
  await ai.kit.callOnce(job, ai.token, briefStep({ turnWaits }));
  expect(ai.waits).toEqual(seconds.map((each) => each * 1000));
  expect(steps()).toMatchObject(statuses.map((status, at) => ({ status, attempt: at + 1 })));
  // callOnce leaves the job running even when the call failed, since ending it is up to the
  // caller. Only the dropped connection counts as offline.
  expect([status(), ai.connectivity.online()]).toEqual(["running", !statuses.includes("interrupted")]);
});

test("a job waits for its turn until the last of its calls has stopped waiting", async () => {
  const { ends, sleep } = heldWaits();
  const ai = await testAi({ sleep });
  const { job, status, lastJob } = beginTestJob(ai);
  ai.backend.next(BRIEF, TURN, TURN);
  const calls = [1, 2].map((seq) => ai.kit.callOnce(job, ai.token, briefStep({ seq })));
  await expect.poll(() => ends.length).toBe(2);
  ends[0]!();
  // One call has finished and the other still waits, so the job must keep its waiting status and
  // its 15 s.
  await Promise.race(calls);
  expect([status(), lastJob()?.waitSeconds]).toEqual(["waiting_turn", 15]);
  ends[1]!();
  await Promise.all(calls);
  expect([status(), lastJob()?.waitSeconds]).toEqual(["running", undefined]);
});

test.each([
  ["is cancelled", true, 0, { stop: "cancelled" }],
  ["has its AI turned off", false, 1, { stop: "error", issue: { kind: "error", code: "PROJECT_AI_OFF" } }],
  ["is woken with its AI on", false, 0, { r: { ok: true } }],
])("a job that %s waits no longer", async (_, cancel, aiOff, outcome) => {
  const { ends, sleep } = heldWaits();
  const ai = await testAi({ sleep });
  const { job } = beginTestJob(ai);
  ai.backend.next(BRIEF, { refuse: "RATE_LIMITED" });
  const call = ai.kit.callOnce(job, ai.token, briefStep());
  await expect.poll(() => ends.length).toBe(1);
  // Written before the call is woken: aiOffChanged gets only the project's id, so the new value
  // has to be in the database by then.
  ai.kit.db().exec(`UPDATE project SET ai_off = ${aiOff}`);
  if (cancel) ai.kit.cancel(job.jobId);
  else ai.kit.aiOffChanged(job.projectId);
  expect(await call).toMatchObject(outcome);
});

test("stopping all cancels the call in flight, which counts as billed, and waits for the job's end", async () => {
  const ended: unknown[] = [];
  const ai = await testAi({ onEnded: (job) => ended.push(job.status) });
  const { kit, token } = ai;
  const { job, steps, lastJob } = beginTestJob(ai);
  // Resolves when the request is at the backend, so the stop meets a call that may already have
  // cost something.
  const { arrived } = ai.backend.hold(BRIEF);
  // stopAll waits for this promise, so it has to cover the end of the job and finishRun, not just
  // the call.
  job.done = kit
    .callOnce(job, token, briefStep())
    .then(() => kit.end(job, "cancelled", null))
    .then(() => kit.finishRun(job, token));
  await arrived;
  expect(kit.runningFor(job.artifactId)).toBe(job.jobId);
  await kit.stopAll();
  expect(steps()).toMatchObject([{ status: "cancelled", billed: true }]);
  expect([ended, lastJob()?.costFinal, kit.runningFor(job.artifactId)]).toEqual([["cancelled"], false, null]);
  // A finished job can no longer be cancelled, and finishing this one did not ask the backend for
  // its cost.
  expect([kit.cancel(job.jobId), ai.backend.received("jobUsage")]).toEqual([false, []]);
});

test("an answer that arrives just as its job is cancelled is neither used nor kept", async () => {
  const ai = await testAi();
  const { job, place, steps } = beginTestJob(ai);
  const callSkill = ai.client.callSkill;
  // Cancels between the arrival of the answer and its return to the kit, a moment that timing
  // alone would not hit reliably.
  vi.spyOn(ai.client, "callSkill").mockImplementationOnce(async (call) => {
    const answer = await callSkill(call);
    ai.kit.cancel(job.jobId);
    return answer;
  });
  expect(await ai.kit.callOnce(job, ai.token, briefStep())).toEqual({ stop: "cancelled" });
  expect(steps()).toMatchObject([{ status: "cancelled", billed: true }]);
  // A cached answer would give "cached" here, so "result" proves that the cancelled one was not
  // stored.
  expect(await ai.kit.callOnce(beginTestJob(ai, place).job, ai.token, briefStep())).toMatchObject({ kind: "result" });
});

test("a job on a local tool takes no made-up answer from the cache, and has no cost to ask for", async () => {
  const codex = standInTool("codex", { script: `answer(${JSON.stringify(`Đây ạ:\n${BRIEF_TEXT}`)});` });
  const ai = await testAi({ run: (tool, request) => runLocalTool(tool, request, codex.searchPath) });
  const { kit, core, backend } = ai;
  const first = beginTestJob(ai);
  // Fills the cache from the server. The next job has the same place and input, and must still get
  // the tool's answer.
  await kit.callOnce(first.job, ai.token, briefStep());
  core.saveMachineSettings({ aiSource: "codex" });
  const asked = backend.received().length;

  const { job, steps, lastJob } = beginTestJob(ai, first.place);
  expect(await kit.callOnce(job, "local", briefStep())).toMatchObject({ r: { result: JSON.parse(BRIEF_TEXT) } });
  expect(await kit.callOnce(job, "local", briefStep({ seq: 2 }))).toMatchObject({ kind: "cached" });
  // The teacher changes the source while the job runs.
  core.saveMachineSettings({ aiSource: "server" });
  // The token is still "local" while the source is now the server, so the client refuses the call
  // without sending anything.
  expect(await kit.callOnce(job, "local", briefStep({ seq: 3, useCache: false }))).toMatchObject({ r: { ok: false } });
  kit.end(job, "done", null);
  await kit.finishRun(job, "local");
  expect(steps().map(({ amount }) => amount)).toEqual([null, null, null]);
  // toEqual passes over undefined fields, so this also requires that no costFinal is set: there is
  // no cost left to ask for.
  expect(lastJob()).toEqual({ jobId: job.jobId, regenerate: false, issue: null, amount: null });
  expect(backend.received()).toHaveLength(asked);
});

// A call to the server may have been charged before the crash, so its step is billed and its cost
// open. A local tool leaves neither.
test.each([
  ["server", true, false],
  ["claude", false, undefined],
] as const)("a job on %s that a crash left behind is ended by the next start", async (aiSource, billed, costFinal) => {
  const ai = await testAi();
  ai.core.saveMachineSettings({ aiSource });
  const { job, status, steps, lastJob } = beginTestJob(ai, { nonce: "sinh-lai-1" });
  startJobStep(ai.kit.db(), { jobId: job.jobId, seq: 1, skillId: BRIEF }, new Date());
  // The kit that began the job still holds it as running, and a fresh kit asked for another kind
  // finds nothing.
  expect([ai.kit.markInterrupted(JOB_KINDS), JobKit(ai).markInterrupted(["other"])]).toEqual([0, 0]);
  // A fresh kit on the same store plays the next start: it knows of no running job, so the one on
  // record must be a leftover.
  expect(JobKit(ai).markInterrupted(JOB_KINDS)).toBe(1);
  expect([status(), steps()]).toMatchObject(["error", [{ status: "interrupted", billed }]]);
  expect(lastJob()).toMatchObject({ nonce: "sinh-lai-1", issue: { kind: "error", code: "CONNECTION_LOST" } });
  expect(lastJob()?.costFinal).toBe(costFinal);
});

const FAILED = { kind: "error", code: "AI_REFUSED" } as const;

// The columns are regenerate, retry, the last job's record and the expected nonce. A retry, or a
// run after a failure, takes the last job's nonce or, where it has none, its id. That way it can
// find the answers that were already paid for.
test.each<[string, boolean, boolean, Partial<LastJobRecord> | null, string | null]>([
  ["a first run", false, false, null, "artifact"],
  ["a run after a first one that was cancelled", false, false, { nonce: "artifact" }, "artifact"],
  ["a regeneration", true, false, { nonce: "older", issue: FAILED }, "new"],
  ["its retry", true, true, { regenerate: true }, "last"],
  ["a retry of that", true, true, { regenerate: true, nonce: "older" }, "older"],
  ["a run after a failed one", false, false, { regenerate: true, issue: FAILED }, "last"],
  ["a run after a good one", false, false, { regenerate: true }, null],
])("the nonce of %s", (_, regenerate, retry, record, nonce) => {
  const last = record && { jobId: "last", regenerate: false, issue: null, amount: null, ...record };
  expect(pickJobNonce({ jobId: "new", artifactId: "artifact", regenerate, retry, last })).toBe(nonce);
});

// The callback returns the room it was given, so the results show the sum: 1000 less the trimmed
// note and a line break. "Dễ" leaves 1000 - 2 - 1 = 997, and 919 characters leave 80. At 920 only
// 79 would be left, and the note stays as it is. The slide skill gets no outline at all.
test.each([
  ["k12.exam.items", " ", "999"],
  ["k12.lesson.body", " Dễ ", "Dễ\n997"],
  ["k12.exam.items", "x".repeat(919), `${"x".repeat(919)}\n80`],
  ["k12.exam.items", "x".repeat(920), "x".repeat(920)],
  ["k12.deck.slide", "Dễ", "Dễ"],
])("the outline fills the room that a note leaves: %s, %#", async (skillId, ghiChu, expected) => {
  expect(await appendOutlineToNote((_, room) => String(room), "", skillId, { ghiChu })).toEqual({ ghiChu: expected });
});
