/*
 * Drives the lesson and deck commands through a test app whose AI backend answers as each test
 * scripts it. A test queues twists for a skill, starts a job, waits until it has settled and
 * compares the resulting view, often squeezed into one line of text. Twists are used up in the
 * order they were queued, so they have to be queued before the request they are meant for. A skill
 * with nothing queued still gets an answer that passes, which is why many rows script only the
 * bodies.
 */
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import type { LessonActivity, LessonBody } from "#core/teach/lesson-model.ts";
import type { LessonView } from "#core/teach/view.ts";
import { lessonBody } from "#core/testing/teach.ts";
import type { Twist } from "#dev/backend/twists.ts";
import { editOf, testArtifacts, versionOf } from "../../testing/artifacts.ts";
import { createTeachArtifacts } from "../artifacts.ts";

const [BODY, REVIEW] = ["k12.lesson.body", "k12.lesson.review"] as const;
const scope = { mon: "toan", lop: 10, chuong: 1, chuDe: 1 } as const;
const NEW = { projectId: null, scope, prefilled: ["chuDe" as const] };

/**
 * Makes an app with one new lesson that has no body yet. `request` reads the view afresh for each
 * job, so a job started after an edit refers to the current version without the test passing it
 * along. `run` is `start` followed by `ended`, which waits for the job to settle and then returns
 * the view.
 */
async function testLesson() {
  const app = await testArtifacts();
  const { artifactId } = await app.call("createTeach", { ...NEW, kind: "lesson", ghiChu: "Lớp khá" });
  const view = () => app.call("getLesson", { artifactId });
  const request = async (choice = {}) => ({ ...editOf(await view()), regenerate: false, reviewOnly: false, ...choice });
  const start = async (choice?: object) => (await app.call("startLessonJob", await request(choice))).jobId;
  const ended = (jobId: string) => app.kit.settled(jobId).then(view);
  return { ...app, artifactId, view, request, start, ended, run: (choice?: object) => start(choice).then(ended) };
}

/** A body of a few hundred characters, and as many more as `padding` says. */
const writes = (padding: number, first: Partial<LessonActivity> = {}): Twist => {
  // The padding is split over the first two activities: `writes(6000)` puts 3000 letters into
  // each, and with the few hundred characters of the rest the total still rounds down to 6k.
  const half = { yccd: ["Y1"], noiDung: `Đồ thị.${"a".repeat(padding / 2)}` };
  return { result: () => lessonBody({ ...half, ...first }, half, { yccd: ["Y1"] }, { yccd: [] }) };
};
/**
 * The limit for a short body lies between these two: `long` is accepted at once, while `short`
 * makes the job write a second body.
 */
const [long, short] = [writes(6000), writes(2000)];
/**
 * Long enough, but refused by the body check because of its minutes, so it counts as an answer
 * that does not fit.
 */
const tooFewMinutes = writes(6000, { phut: 4 });

/**
 * Joins the unit numbers of the job's steps, its status or error, the size of the body and the
 * result of the review. Parts that are null drop out. "1113, done, 6k, reviewed" means three
 * requests for the first body, one for the review (unit 3), and a stored body of at least 6000 but
 * under 7000 characters.
 */
const outcome = ({ job, model: { guard, review } }: LessonView) =>
  [
    job!.steps.map(({ seq }) => seq).join(""),
    job!.issue?.kind === "error" ? `${job!.issue.code} in ${job!.failedSkill}` : job!.status,
    guard && `${Math.floor(guard.chars / 1000)}k${guard.regenerated ? " of two" : ""}`,
    review && (review.reason ?? "reviewed"),
  ]
    .filter(Boolean)
    .join(", ");

// Each row holds a name, the body answers, the review answers and the expected outcome. A body
// that does not fit is asked for up to three times under unit 1, but a plain refusal ends the job
// after one request. Unit 2 has a single attempt, so a misfit there gives "123" and the short body
// stays. A failed review still ends in "done", with its reason in the last place.
test.each<[string, Twist[], Twist[], string]>([
  ["the third body fits", [tooFewMinutes, { refuse: "CONTRACT_MISMATCH" }, long], [], "1113, done, 6k, reviewed"],
  ["no body fits", Array(3).fill(tooFewMinutes), [], `111, CONTRACT_MISMATCH in ${BODY}`],
  ["the AI refuses", [{ refuse: "AI_REFUSED" }], [], `1, AI_REFUSED in ${BODY}`],
  ["a short body is written again", [short, long], [], "123, done, 6k of two, reviewed"],
  ["the second one is shorter", [short, writes(0)], [], "123, done, 2k of two, reviewed"],
  ["the second one does not fit", [short, tooFewMinutes], [], "123, done, 2k of two, reviewed"],
  ["the review has no items", [long], [{ result: () => ({ items: [] }) }], "13, done, 6k, contract"],
  ["the review is refused", [long], [{ refuse: "AI_REFUSED" }], "13, done, 6k, call_failed"],
])("%s", async (_, bodies, reviews, expected) => {
  const { run, backend } = await testLesson();
  backend.next(BODY, ...bodies);
  backend.next(REVIEW, ...reviews);
  expect(outcome(await run())).toBe(expected);
});

test("cancelling in the review stores nothing; turning the AI off stores the plan without it", async () => {
  const { start, ended, run, call, backend, core } = await testLesson();
  // The second twist belongs to the second run. It switches the AI off while that run waits for
  // its body, so the body still arrives but the review is stopped before it leaves a step: "1",
  // not "13".
  backend.next(BODY, long, { ...long, until: () => core.store.db().exec("UPDATE project SET ai_off = 1") });
  // The hold is set before the job starts, so that the review request cannot slip past it.
  // Cancelling comes after `arrived`, when the body is already written but nothing has been
  // stored.
  const review = backend.hold(REVIEW);
  const jobId = await start();
  await review.arrived;
  await call("cancelTeachJob", { jobId });
  review.release();
  // Neither a size nor a review in the outcome: the finished body was dropped along with the
  // cancelled job.
  expect(outcome(await ended(jobId))).toBe("13, cancelled");
  expect(outcome(await run({ regenerate: true }))).toBe("1, done, 6k, ai_off");
});

// The first review answer goes to the generation, the refusal to the later job that only reviews.
// An empty twist leaves the backend's good answer as it is.
test.each<[string, Twist, string]>([
  ["a good review stays", {}, "reviewed"],
  ["a failed one is replaced", { result: () => ({ items: [] }) }, "call_failed"],
])("a review alone that is refused fails its job: %s", async (_, first, kept) => {
  const { run, call, backend } = await testLesson();
  backend.next(BODY, long);
  backend.next(REVIEW, first, { refuse: "AI_REFUSED" });
  // The body is changed between the two reviews because reviews may be answered from the cache,
  // and the same body again might never reach the queued refusal. The outcome still says 6k, since
  // saving a body leaves `guard` alone.
  await call("saveLessonBody", {
    ...editOf(await run()),
    body: lessonBody({ yccd: [] }, { yccd: [] }, { yccd: [] }, { yccd: [] }),
  });
  const refused = await run({ reviewOnly: true });
  expect([outcome(refused), refused.job!.reviewOnly]).toEqual([`1, AI_REFUSED in ${REVIEW}, 6k, ${kept}`, true]);
});

test("a plan is written, edited, reviewed again and approved", async () => {
  const { run, call, refusal, request, view, backend } = await testLesson();
  // The lesson has no body yet, so there is nothing to edit and nothing to review.
  expect([
    await refusal("saveLessonBody", { ...editOf(await view()), body: lessonBody() }),
    await refusal("startLessonJob", await request({ reviewOnly: true })),
  ]).toEqual(["LESSON_INVALID body", "LESSON_INVALID body"]);
  backend.next(BODY, long);
  const written = await run();
  expect(written).toMatchObject({
    versions: [{ seq: 1 }],
    model: { prefilled: ["chuDe"], setup: { ghiChu: "Lớp khá" } },
  });

  const { body, setup } = written.model;
  // Starts from the body as the AI wrote it, not from the last save. Two saves made with it
  // therefore do not add up: the second takes back what the first changed.
  const withFirst = (change: Partial<LessonActivity>) =>
    ({ ...body, hoatDong: body!.hoatDong.with(0, { ...body!.hoatDong[0], ...change }) }) as LessonBody;
  const figure = { o: "noiDung" as const, chuThich: "", hinh: { kieu: "bang" as const, dong: [["a"]], moTa: "" } };
  const edit = editOf(written);
  // All four are refused and leave the version as it was, so the same `edit` still works for the
  // next save.
  expect([
    await refusal("saveLessonBody", { ...edit, body: withFirst({ yccd: ["toan.10.9.9.9"] }) }),
    await refusal("saveLessonBody", { ...edit, body: withFirst({ hinh: [figure] }) }),
    await refusal("saveLessonSetup", { ...edit, setup: { ...setup, lop: 11 } }),
    await refusal("approveLesson", edit),
  ]).toEqual(["LESSON_INVALID yccd", "LESSON_INVALID hinh", "LESSON_INVALID setup.scope", "APPROVAL_BLOCKED"]);

  const changed = await call("saveLessonBody", { ...edit, body: withFirst({ phut: 6 }) });
  // Puts the minutes back to their first value and changes the aim. Both units are still listed as
  // edited, in the fixed order of the edit keys rather than the order of the saves.
  const edited = await call("saveLessonBody", { ...editOf(changed), body: withFirst({ mucTieu: "Khác." }) });
  expect(edited.model.edited).toEqual(["hd1.muc_tieu", "hd1.phut"]);
  const reviewed = await run({ reviewOnly: true });
  expect(reviewed.model.review!.fingerprint).not.toBe(written.model.review!.fingerprint);

  // Approval was blocked earlier. Here the warning that can be acknowledged is cleared first, and
  // the approval then uses the view that came back from it.
  const { key, fingerprint } = reviewed.gates.violations.find(({ ackable }) => ackable)!;
  const acked = await call("ackLessonWarning", { ...versionOf(reviewed), key, fingerprint: fingerprint! });
  const approved = await call("approveLesson", editOf(acked));
  expect(await refusal("startLessonJob", await request({ reviewOnly: true }))).toBe("LESSON_INVALID version");

  // Saving onto an approved version leaves it alone and starts a new draft, listed first. A blank
  // lesson title can be saved, but the job refuses to start with it.
  const fork = await call("saveLessonSetup", { ...editOf(approved), setup: { ...setup, tenBai: " " } });
  expect(fork.versions.map(({ status }) => status)).toEqual(["draft", "approved"]);
  expect(await refusal("startLessonJob", await request())).toBe("LESSON_INVALID setup.tenBai");
});

test("a plan and a deck are created together or not at all, and know each other", async () => {
  const app = await testArtifacts();
  const { call, refusal } = app;
  expect([
    await refusal("createTeach", { ...NEW, kind: "lesson", scope: { ...scope, chuong: 99 } }),
    await refusal("createTeach", { ...NEW, kind: "deck", quiz: [0, 0, 1, 1] }),
    await refusal("createTeach", { ...NEW, kind: "deck", projectId: randomUUID() }),
  ]).toEqual(["LESSON_INVALID scope", "DECK_INVALID setup.quiz", "PROJECT_NOT_FOUND"]);

  const bundle = { ...NEW, tenBai: "Mệnh đề", kinds: ["lesson", "deck"] as const, bundleId: randomUUID() };
  const { projectId, ids } = createTeachArtifacts(app, bundle);
  expect((await call("listTeach", { projectId })).rows).toHaveLength(2);
  const { sibling } = await call("getLesson", { artifactId: ids.lesson });
  expect(sibling).toEqual({ kind: "deck", artifactId: ids.deck, title: "Slide · Mệnh đề", status: "draft", job: null });
  // The id exists but belongs to the deck, and a lesson command treats that like an unknown id.
  expect(await refusal("getLesson", { artifactId: ids.deck })).toBe("ARTIFACT_NOT_FOUND");
});

test("estimates and the reading of a wish pass on what the backend says", async () => {
  const { call, refusal, artifactId, backend } = await testLesson();
  // Only the difference is compared, so estimates requested earlier do not matter. The bundle has
  // two parts but takes three requests.
  const before = backend.received("estimate").length;
  const { parts } = await call("estimateTeachJob", { part: "bundle", projectId: null });
  expect([parts.map(({ part }) => part), backend.received("estimate").length - before]).toEqual([
    ["lesson", "deck"],
    3,
  ]);
  // Only the third call uses up this refusal. The two before it fail on their own checks without
  // asking the backend, so the order of the calls matters.
  backend.next("estimate", { refuse: "AI_DISABLED" });
  expect([
    await refusal("estimateTeachJob", { part: "deck", artifactId }),
    await refusal("estimateTeachJob", { part: "review", artifactId }),
    await refusal("estimateTeachJob", { part: "lesson", artifactId }),
  ]).toEqual(["ARTIFACT_NOT_FOUND", "LESSON_INVALID body", "AI_DISABLED"]);

  const wish = { kind: "lesson", text: "Giáo án Toán lớp 10 bài hàm số bậc hai" } as const;
  expect(await call("briefTeachWish", wish)).toMatchObject({ mon: "toan", lop: 10 });
  backend.next("k12.teach.brief", { drop: true });
  expect(await refusal("briefTeachWish", wish)).toBe("CONNECTION_LOST");
});
