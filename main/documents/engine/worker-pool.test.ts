/*
 * Drives the pool with scripted threads and a fake clock, so that limits of many minutes are
 * measured to the second at once. `testPool` hands every request of a pool the next step from one
 * shared list, whichever thread serves it. `outcome` turns a job into its value or error with the
 * seconds it took. The tests then check stalls, deaths, refusals, reuse of a thread, aborting and
 * closing.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type ScriptedThread, scriptedWorkers } from "../../testing/document-worker.ts";
import { WorkerPool } from "./worker-pool.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const bytes = new Uint8Array();
const input = { documentId: "d", kind: "pdf" as const, bytes };
type Step = (thread: ScriptedThread) => void;
const answer: Step = ({ say }) => say({ type: "result", value: "done" });
const die: Step = ({ die }) => die();
const beginPage: Step = ({ say }) => say({ type: "start", page: 7 });

/** Each request is served by the next step, and after the last by an answer. */
function testPool(...steps: Step[]) {
  // `shift` uses the steps up, so a job that is tried again meets the next one: after `die` comes
  // the default answer, after `die, die` the job has failed and the second job gets the answer.
  const { spawn, threads } = scriptedWorkers((_, thread) => (steps.shift() ?? answer)(thread));
  return { pool: WorkerPool({ spawn }), threads };
}

/** How a job ends, and after how many seconds. */
async function outcome(job: Promise<unknown>) {
  const start = Date.now();
  // The rejection is caught before the clock moves, and the time is read as the job ends, not
  // after the whole advance.
  const ended = job.catch((error) => error).then((value) => [value, (Date.now() - start) / 1000]);
  // Longer than the 600 seconds of the recognition ceiling, the longest limit under test.
  await vi.advanceTimersByTimeAsync(700_000);
  return ended;
}
const failure = (fields: object) => expect.objectContaining(fields);

// Once a page has begun, silence ends the job after the 45 seconds of `readStallMs`; without a
// first word for this job it takes 75. A reply with the id 99 counts as no word.
test.each<[string, Step[], unknown, number]>([
  ["falls silent on a page", [beginPage], failure({ name: "ReaderStall", page: 7 }), 45],
  ["never answers", [() => {}], failure({ name: "ReaderStall", page: null }), 75],
  ["dies before its first word", [die], "done", 0],
  ["dies so twice", [die, die], failure({ name: "CodedError", code: "DOCUMENT_UNREADABLE" }), 0],
  ["dies on a page", [(thread) => [beginPage(thread), die(thread)]], failure({ name: "ReaderStall", page: 7 }), 0],
  [
    "refuses",
    [({ say }) => say({ type: "error", code: "X", params: { count: 3 } })],
    failure({ code: "X", params: { count: 3 } }),
    0,
  ],
  ["fails", [({ say }) => say({ type: "error", code: null })], failure({ message: "the document worker failed" }), 0],
  ["answers another job", [({ say }) => say({ id: 99, type: "result" })], failure({ name: "ReaderStall" }), 75],
])("a worker that %s ends that job alone", async (_, steps, result, seconds) => {
  const { pool } = testPool(...steps);
  // Both jobs go to the one read lane, so the second shows that the lane still works after the
  // first.
  const [first, second] = [pool.read(input), pool.read(input)];
  expect(await outcome(first)).toEqual([result, seconds]);
  expect(await second).toBe("done");
});

test("beats keep a recognition alive, up to its ceiling", async () => {
  const { pool } = testPool(({ say }) => setInterval(() => say({ type: "beat" }), 500));
  expect(await outcome(pool.recognize(bytes, "a"))).toEqual([failure({ name: "ReaderStall", page: null }), 600]);
});

test("a thread is kept for one file's pages, and ends when it has nothing to do", async () => {
  const { pool, threads } = testPool();
  // The second "a" reuses the thread; "b" asks for a fresh one, which ends the first.
  for (const file of ["a", "a", "b"]) await pool.recognize(bytes, file);
  expect(threads).toEqual({ started: 2, terminated: 1 });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(threads.terminated).toBe(2);
});

test("aborting and closing call off running, waiting and later jobs", async () => {
  const { pool, threads } = testPool(beginPage, beginPage);
  const stop = new AbortController();
  const names = (jobs: Promise<unknown>[]) => Promise.all(jobs.map((job) => job.catch(({ name }) => name)));
  // The controller itself serves as the options, because it has a `signal` property.
  const aborted = names([pool.read(input, stop), pool.read(input, stop)]);
  stop.abort();
  expect([await aborted, threads.started]).toEqual([["AbortError", "AbortError"], 1]);
  const closed = names([pool.read(input), pool.read(input)]);
  await pool.close();
  expect([...(await closed), ...(await names([pool.inspect(bytes)]))]).toEqual(Array(3).fill("AbortError"));
  expect([threads, vi.getTimerCount()]).toEqual([{ started: 2, terminated: 2 }, 0]);
});
