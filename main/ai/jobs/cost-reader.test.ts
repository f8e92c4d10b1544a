import { expect, test } from "vitest";
import { findLatestVersion, setVersionJob } from "#data/artifact/versions.ts";
import { testAi } from "../../testing/ai.ts";
import { BRIEF, beginTestJob, briefStep } from "../../testing/jobs.ts";

/** A job that has made three calls of 1,000 đồng, of which so many are booked. Every wait moves the clock. */
async function endedJob(booked: number) {
  let now = Date.parse("2026-03-01T00:00:00Z");
  const waits: number[] = [];
  const planned = Promise.withResolvers<void>();
  async function sleep(milliseconds: number) {
    waits.push(milliseconds);
    if (milliseconds > 10_000) await planned.promise;
    now += milliseconds;
  }
  const ai = await testAi({ sleep, inputs: { clock: () => new Date(now) } });
  const { kit, token, backend } = ai;
  const begun = beginTestJob(ai);
  const { job } = begun;
  backend.ledger.perCall = 1000;
  for (const seq of [1, 2, 3]) {
    backend.ledger.booksLate = seq > booked;
    await kit.callOnce(job, token, briefStep({ seq, useCache: false }));
  }
  const version = () => findLatestVersion(kit.db(), job.artifactId)!;
  setVersionJob(kit.db(), version().id, { jobId: job.jobId, amount: null });
  kit.end(job, "done", null);
  return {
    ...ai,
    ...begun,
    waits,
    passPlannedTime: planned.resolve,
    finish: () => kit.finishRun(job, token),
    /** Of the artifact, whether that is final, and of its version. */
    amounts: () => [begun.lastJob()?.amount, begun.lastJob()?.costFinal !== false, version().jobAmount],
  };
}

test("a cost that is booked is final at the first read, and the month's usage follows", async () => {
  const { finish, amounts, waits, server, backend } = await endedJob(3);
  expect(amounts()).toEqual([null, false, null]);
  await finish();
  expect([amounts(), waits]).toEqual([["3000.000000", true, "3000.000000"], [500]]);
  await expect.poll(() => server.snapshot().usage?.totals.calls).toBe(backend.received(BRIEF).length);
});

test.each([
  [2, "2000.000000", "2000.000000"],
  [0, null, "0.000000"],
])("with %i calls booked, it is provisional until its time is over", async (booked, provisional, final) => {
  const { finish, amounts, waits, kit, job, passPlannedTime } = await endedJob(booked);
  await finish();
  expect([amounts(), waits]).toEqual([
    [provisional, false, null],
    [500, 1000, 2000, 4000, 191_000 - 7500],
  ]);
  passPlannedTime();
  await kit.settled(job.jobId);
  expect(amounts()).toEqual([final, true, final]);
});

test("what a lost connection left open is completed by a backfill", async () => {
  const { finish, amounts, waits, kit, backend } = await endedJob(3);
  expect(await kit.backfillCosts(), "the job is still live").toBe(0);
  await backend.close();
  await finish();
  expect([await kit.backfillCosts(), amounts(), waits]).toEqual([0, [null, false, null], [500]]);
  await backend.reopen();
  expect([await kit.backfillCosts(), amounts()]).toEqual([1, ["3000.000000", true, "3000.000000"]]);
});

test("a refused read makes nothing final, however late it is", async () => {
  const { finish, amounts, kit, job, backend, passPlannedTime } = await endedJob(3);
  backend.always("jobUsage", { refuse: "INTERNAL_ERROR" });
  passPlannedTime();
  await finish();
  await kit.settled(job.jobId);
  expect([amounts(), backend.received("jobUsage").length]).toEqual([[null, false, null], 5]);
});

test("the cost of an older job goes to its versions, and leaves the newer job's record alone", async () => {
  const ended = await endedJob(3);
  beginTestJob(ended, ended.place);
  await ended.finish();
  expect(ended.amounts()).toEqual([null, true, "3000.000000"]);
});
