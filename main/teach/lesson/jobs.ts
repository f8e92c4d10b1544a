/** Has the AI write the body of a lesson plan and review it, or only review the body that is there. */
import { LESSON_GENERATE_JOB_KIND, LESSON_REVIEW_JOB_KIND } from "#core/ai/job-kinds.ts";
import { lessonBodyChars, lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import {
  checkLessonBody,
  checkLessonReview,
  lessonBodyInput,
  lessonReviewInput,
  pickLessonBody,
} from "#core/teach/lesson-checks.ts";
import { type LessonBody, type LessonReview, SHORT_BODY_CHARS } from "#core/teach/lesson-model.ts";
import { LessonBodyOutput, LessonReviewOutput } from "#core/teach/lesson-skills.ts";
import type { TeachSetup } from "#core/teach/setup.ts";
import {
  checkStartable,
  errorStop,
  type JobNeeds,
  type JobRequest,
  type JobRun,
  type JobStop,
  jobStopReason,
  launchJob,
} from "../../artifact/jobs.ts";
import { checkTeachSetup } from "../artifacts.ts";
import { type LessonService, type LoadedLesson, lessonInvalid } from "./service.ts";

const BODY_SKILL = "k12.lesson.body";
const REVIEW_SKILL = "k12.lesson.review";

/** The units of a generation, by the numbers under which the job card finds them. */
const FIRST_BODY = { seq: 1, maxAttempts: 3, useCache: true };
/** The cache would only answer with the short body again. */
const SECOND_BODY = { seq: 2, maxAttempts: 1, useCache: false };
const REVIEW_SEQ = 3;

export function LessonJobs(needs: JobNeeds & { lessons: LessonService }) {
  const { core, lessons } = needs;

  async function generate(run: JobRun, { model: { setup }, version }: LoadedLesson) {
    const written = await writeLongEnough(run, setup);
    if ("stop" in written) return written;
    const { body, ...guard } = written;
    const reviewed = await writeReview(run, REVIEW_SEQ, setup, body, core.clock());
    if ("stop" in reviewed) return reviewed;
    // A plan whose review has failed is a plan all the same.
    const { review } = reviewed;

    run.stage = "store";
    const { jobId, artifactId, regenerate } = run.job;
    lessons.storeGenerated({ artifactId, baseVersionId: version.id, jobId, regenerate, setup, body, review, guard });
    return null;
  }

  /** The review is all that this job is for: one that fails ends it in error, and never takes a good one's place. */
  async function reviewStored(run: JobRun, { model, version }: LoadedLesson) {
    const reviewed = await writeReview(run, 1, model.setup, model.body!, core.clock());
    if ("stop" in reviewed) return reviewed;
    const { review, failure } = reviewed;
    run.stage = "store";
    if (!failure || model.review?.state !== "done")
      lessons.storeReview({ artifactId: version.artifactId, versionId: version.id, review });
    return failure;
  }

  return {
    start({ reviewOnly, ...request }: JobRequest & { reviewOnly: boolean }) {
      const loaded = lessons.load(request.artifactId);
      checkStartable(loaded, request);
      checkTeachSetup("lesson", loaded.model.setup);
      if (reviewOnly && !loaded.model.body) throw lessonInvalid("body");
      if (reviewOnly && loaded.version.status === "approved") throw lessonInvalid("version");
      const jobKind = reviewOnly ? LESSON_REVIEW_JOB_KIND : LESSON_GENERATE_JOB_KIND;
      const work = reviewOnly ? reviewStored : generate;
      return launchJob(needs, loaded.artifact, { ...request, jobKind }, (run) => work(run, loaded));
    },
  };
}
export type LessonJobs = ReturnType<typeof LessonJobs>;

/** A short body gets one rival. When that cannot be written, the short one is still a plan. */
async function writeLongEnough(run: JobRun, setup: TeachSetup) {
  run.stage = "body";
  const first = await writeBody(run, setup, FIRST_BODY);
  if ("stop" in first) return first;
  if (first.chars >= SHORT_BODY_CHARS) return pickLessonBody(first, null);
  const second = await writeBody(run, setup, SECOND_BODY);
  if (!("stop" in second)) return pickLessonBody(first, second);
  return second.stop === "cancelled" ? second : { ...first, regenerated: true };
}

/** Asks again only for an answer that came and did not fit. */
async function writeBody(
  run: JobRun,
  setup: TeachSetup,
  { seq, maxAttempts, useCache }: typeof FIRST_BODY,
): Promise<{ body: LessonBody; chars: number } | JobStop> {
  const attempt = { n: 0 };
  for (let attempts = 0; attempts < maxAttempts; attempts += 1) {
    const reply = await run.ask({
      skillId: BODY_SKILL,
      input: lessonBodyInput(setup),
      output: LessonBodyOutput,
      seq,
      attempt,
      useCache: useCache && attempts === 0,
      accept: (answer) => checkLessonBody(setup, answer).ok,
    });
    if ("stop" in reply) return reply;
    if ("failed" in reply && reply.failed !== "CONTRACT_MISMATCH") return errorStop(reply.failed, BODY_SKILL);
    const body = "answer" in reply && checkLessonBody(setup, reply.answer).body;
    if (body) return { body, chars: lessonBodyChars(body) };
  }
  return errorStop("CONTRACT_MISMATCH", BODY_SKILL);
}

/** A review that fails is a review too, with its `failure` beside it; only the teacher's cancelling gives none. */
async function writeReview(
  run: JobRun,
  seq: number,
  setup: TeachSetup,
  body: LessonBody,
  began: Date,
): Promise<{ review: LessonReview; failure: JobStop | null } | JobStop> {
  run.stage = "review";
  const reply = await run.ask({
    skillId: REVIEW_SKILL,
    input: lessonReviewInput(setup, body),
    output: LessonReviewOutput,
    seq,
    attempt: { n: 0 },
    useCache: true,
    accept: (answer) => checkLessonReview(answer).ok,
  });
  const reviewed = { at: began.toISOString(), fingerprint: lessonBodyFingerprint(body) };
  const failed = (reason: LessonReview["reason"], failure: JobStop) => ({
    review: { ...reviewed, state: "failed" as const, reason, items: [], promptVersion: null },
    failure,
  });
  const refused = (code: string) =>
    failed(code === "CONTRACT_MISMATCH" ? "contract" : "call_failed", errorStop(code, REVIEW_SKILL));

  if ("stop" in reply) {
    const reason = jobStopReason(reply);
    return reason === "cancelled" ? reply : failed(reason ?? "call_failed", reply);
  }
  if ("failed" in reply) return refused(reply.failed);
  const { items } = checkLessonReview(reply.answer);
  if (!items) return refused("CONTRACT_MISMATCH");
  return {
    review: { ...reviewed, state: "done", reason: null, items, promptVersion: reply.promptVersion },
    failure: null,
  };
}
