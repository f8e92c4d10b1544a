/*
 * Runs exam jobs against a development backend whose answers can be twisted, held or refused, and
 * compares the results in a compact text form. Each test starts from a setup whose matrix decides
 * how many questions there are and whether a check follows. Twists are queued before the run, and
 * the exam view is then reduced by outcome and stepsOf to one line each. Together they cover
 * retries, caching, cancelling, refusals and failed storage.
 */
import { expect, test } from "vitest";
import type { ExamItemsInput, ExamItemsOutput } from "#core/exam/skills.ts";
import type { ExamView } from "#core/exam/view.ts";
import { matrixOf } from "#core/testing/exam.ts";
import type { Twist } from "#dev/backend/twists.ts";
import { editOf, versionOf } from "../testing/artifacts.ts";
import { testExam } from "../testing/exam.ts";

const [ITEMS, VERIFY] = ["k12.exam.items", "k12.exam.verify"] as const;
/**
 * Three questions in the first two columns, which by themselves call for no check.
 */
const EASY = { matrix: matrixOf([2, 1, 0, 0]) };
/**
 * Two questions, one of them in the third column, which is enough to make a check follow.
 */
const HARD = { matrix: matrixOf([1, 0, 1, 0]) };
/**
 * Three rows of 16 give 48 questions, asked for in three calls, one for each part.
 */
const THREE_PARTS = { matrix: matrixOf([16, 0, 0, 0], [0, 16, 0, 0], [0, 0, 16, 0]) };

const questionsOf = (madeUp: unknown) => (madeUp as ExamItemsOutput).questions;
/**
 * Drops the first question of an answer, so a part that needs 16 gets 15.
 */
const oneShort: Twist = { result: (madeUp) => ({ questions: questionsOf(madeUp).slice(1) }) };
const verifies = (checked: number, ...changes: object[]): Twist => ({ result: () => ({ checked, changes }) });

/**
 * Writes each step as its number, its attempt and its end: "2.1 cached" is the first attempt at
 * step 2, taken from the cache. The cache takes the place of the status.
 */
const stepsOf = ({ job }: ExamView) =>
  job!.steps
    .map(({ seq, attempt, status, cacheUsed }) => `${seq}.${attempt} ${cacheUsed ? "cached" : status}`)
    .join(", ");
/**
 * Joins the job's status, its issue, the number of questions and the state of the check, leaving
 * out what is absent. "done 2 partial count" is a finished job with two questions whose check
 * reported a wrong count.
 */
const outcome = ({ job, model: { questions, verify } }: ExamView) =>
  [
    job!.status,
    job!.issue?.kind === "error" ? job!.issue.code : job!.issue?.kind,
    questions.length,
    verify?.state,
    verify?.reason,
  ]
    .filter((word) => word !== undefined && word !== null)
    .join(" ");

test("a first generation fills the draft, and a regeneration asks again for a new version", async () => {
  const { call, run, view, backend } = await testExam(THREE_PARTS);
  const { steps } = await call("estimateExamJob", { ...versionOf(await view()), regenerate: false });
  expect(steps).toEqual([
    { skillId: ITEMS, calls: 3, tier: "strong" },
    { skillId: VERIFY, calls: 1, tier: "strong" },
  ]);
  const first = await run();
  expect([outcome(first), stepsOf(first)]).toEqual(["done 48 verified", "1.1 done, 2.1 done, 3.1 done, 4.1 done"]);
  expect(first.versions).toMatchObject([{ source: "setup", questions: 48 }]);

  const second = await run({ regenerate: true });
  expect(second.versions.map(({ source }) => source)).toEqual(["regenerated", "setup"]);
  // Three calls for each of the two runs: without the retry flag, the regeneration does not reuse
  // the first answers.
  expect(backend.received(ITEMS)).toHaveLength(6);
});

test("a part that keeps missing its cells fails the job; the others finish, and a retry pays only for that one", async () => {
  const { run, backend } = await testExam(THREE_PARTS);
  backend.always(ITEMS, {
    // Part 1 alone is cut short, on each of its attempts, while the other parts get their full
    // answers.
    result: (madeUp, input) => ((input as ExamItemsInput).phan.so === 1 ? oneShort.result!(madeUp, input) : madeUp),
  });
  const failed = await run({ regenerate: true });
  expect(failed.job!.issue).toEqual({ kind: "cells", cells: [{ row: "f1", mucDo: 1, need: 16, have: 15 }] });
  // Three attempts at part 1 and no step 4, because the check is not reached without a complete
  // bank.
  expect([outcome(failed), stepsOf(failed)]).toEqual([
    "error cells 0",
    "1.1 done, 1.2 done, 1.3 done, 2.1 done, 3.1 done",
  ]);

  // Replaces the lasting twist, so that part 1 is answered in full on the retry.
  backend.always(ITEMS, {});
  expect(stepsOf(await run({ regenerate: true, retry: true }))).toBe("1.1 done, 2.1 cached, 3.1 cached, 4.1 done");
});

const mismatch: Twist = { refuse: "CONTRACT_MISMATCH" };
const badFigure: Twist = { result: (madeUp) => ({ questions: questionsOf(madeUp).map((q) => ({ ...q, hinh: "?" })) }) };

// The columns are the name, the setup, the twists for the question calls, the twists for the
// check, and the expected outcome. A call beyond the listed twists gets the ordinary answer, so
// "the third answer fits" lists just two bad ones. The dropped figure brings on a check that the
// EASY matrix alone would not need. When the check goes wrong the job still ends as done, and the
// verify state tells what happened.
test.each<[string, typeof EASY, Twist[], Twist[], string]>([
  ["the third answer fits", EASY, [oneShort, mismatch], [], "done 3 not_needed"],
  ["no answer fits", EASY, [oneShort, oneShort, mismatch], [], "error CONTRACT_MISMATCH 0"],
  ["the AI refuses", EASY, [{ refuse: "AI_REFUSED" }], [], "error AI_REFUSED 0"],
  ["a figure is dropped", EASY, [badFigure], [verifies(3)], "done 3 verified"],
  ["the check breaks its contract", HARD, [], [mismatch], "done 2 rejected contract"],
  ["the check is lost", HARD, [], [{ drop: true }], "done 2 failed call_failed"],
  ["the check miscounts", HARD, [], [verifies(1)], "done 2 partial count"],
])("%s", async (_, setup, items, verify, expected) => {
  const { run, backend } = await testExam(setup);
  backend.next(ITEMS, ...items);
  backend.next(VERIFY, ...verify);
  expect(outcome(await run())).toBe(expected);
});

test("a stop during the check keeps a first bank, but never replaces one", async () => {
  const { start, ended, call, refusal, request, view, backend } = await testExam(HARD);
  async function cancelledInCheck(regenerate: boolean) {
    // Holding the check keeps the job running for as long as the refusals below need it.
    const check = backend.hold(VERIFY);
    const jobId = await start({ regenerate });
    await check.arrived;
    const running = await view();
    expect(await refusal("startExamJob", await request())).toBe("JOB_RUNNING");
    expect(await refusal("saveExamSetup", { ...editOf(running), setup: running.model.setup })).toBe("JOB_RUNNING");
    expect(await call("cancelExamJob", { jobId })).toEqual({ cancelled: true });
    // The held call is let go after the cancelling, so its answer arrives too late to count.
    check.release();
    return ended(jobId);
  }
  const kept = await cancelledInCheck(false);
  // The first bank is stored although its check was stopped, and both of its questions then count
  // as unverified.
  expect(outcome(kept)).toBe("cancelled 2 stopped cancelled");
  expect(kept.gates.violations.filter(({ detail }) => detail === "unverified")).toHaveLength(2);
  // With a version already there, a cancelled regeneration adds none and leaves the model as it
  // was.
  expect(await cancelledInCheck(true)).toMatchObject({ versions: kept.versions, model: kept.model });
});

test("turning the AI off before the check keeps the bank as well", async () => {
  const { run, core, backend, refusal, request } = await testExam(HARD);
  // The switch is flipped during the question call, so the bank is complete but the check may no
  // longer be sent.
  backend.next(ITEMS, { until: () => core.store.db().exec("UPDATE project SET ai_off = 1") });
  expect(outcome(await run())).toBe("error PROJECT_AI_OFF 2 stopped ai_off");
  expect(await refusal("startExamJob", await request())).toBe("PROJECT_AI_OFF");
});

test("a check by itself corrects the bank in place, and remembers the round before", async () => {
  const { run, call, refusal, request, backend } = await testExam(HARD);
  expect(await refusal("startExamJob", await request({ verifyOnly: true }))).toBe("EXAM_INVALID questions");
  // The first answer serves the check within the generation, the second the check by itself. The
  // latter counts 1 of 2 questions, hence the partial state.
  backend.next(
    VERIFY,
    verifies(2, { i: 1, lyDo: "Sai", phuongAn: [..."wxyz"] }),
    verifies(1, { i: 2, lyDo: "Mờ", deBai: "Rõ" }),
  );
  await run();
  const checked = await run({ verifyOnly: true });
  expect(checked).toMatchObject({ versions: [{ seq: 1 }], job: { verifyOnly: true } });
  // Both rounds are listed. The first change replaced the choices and is marked as touching the
  // answer; the second reworded the question and is not.
  expect(checked.model.verify).toMatchObject({ state: "partial", changes: [{ answer: true }, { answer: false }] });

  // A choice question without its answer is incomplete, which blocks a check by itself.
  const question = { ...checked.model.questions[0]!, dapAn: null };
  await call("saveQuestion", { ...editOf(checked), question });
  expect(await refusal("startExamJob", await request({ verifyOnly: true }))).toBe("EXAM_INVALID question");
});

test("a start is refused for one reason at a time, and leaves no job", async () => {
  const { refusal, request, view, core } = await testExam({ ...EASY, diemTN: 900 });
  const start = await request();
  expect(await refusal("startExamJob", start)).toBe("EXAM_INVALID diem");
  // This request is both stale and badly set up, and the stale revision is reported first. Below,
  // the sample flag comes before both.
  expect(await refusal("startExamJob", { ...start, revision: 1 })).toBe("VERSION_STALE");
  core.store.db().exec("UPDATE artifact SET is_sample = 1");
  expect(await refusal("startExamJob", { ...start, revision: 1 })).toBe("SAMPLE_ARTIFACT");
  expect((await view()).job).toBeNull();
});

test("a job that cannot store its result says so, and frees the exam", async () => {
  const { run, core } = await testExam(EASY);
  // The trigger makes each update of a version fail, so the answers arrive but the result cannot
  // be stored.
  core.store.db().exec("CREATE TRIGGER refuse BEFORE UPDATE ON artifact_version BEGIN SELECT RAISE(ABORT, 'no'); END");
  expect(outcome(await run())).toBe("error INTERNAL_ERROR 0");
  core.store.db().exec("DROP TRIGGER refuse");
  // The answer was cached before the storing failed, so the next run does not ask for it again.
  expect(stepsOf(await run())).toBe("1.1 cached");
});

test("after a long wait for its turn, the exam still opens and shows how each step ended", async () => {
  const { run, backend } = await testExam(HARD);
  // 205 refusals put the success at attempt 206. The view starts the check at attempt 8: 8 to 206
  // are 199 steps, which with the question step make 200.
  backend.next(VERIFY, ...Array(205).fill({ refuse: "IN_FLIGHT_LIMIT" }));
  expect(stepsOf(await run())).toMatch(/^1\.1 done, 2\.8 error, .*, 2\.206 done$/);
}, 60_000);
