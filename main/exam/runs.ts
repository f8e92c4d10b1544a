/** The work of the two exam jobs: what is asked of the AI, in which order, and what is stored when something fails. */
import { EXAM_VERIFY_JOB_KIND } from "#core/ai/job-kinds.ts";
import type { JobIssue } from "#core/artifact/record.ts";
import { mapWithConcurrency } from "#core/base/concurrency.ts";
import { type CheckedQuestion, checkQuestionBank, orderQuestions } from "#core/exam/bank.ts";
import { needsVerification } from "#core/exam/matrix.ts";
import type { ExamModel, VerifyReason, VerifyState } from "#core/exam/model.ts";
import { type ExamPart, splitExamParts } from "#core/exam/parts.ts";
import type { ExamQuestion } from "#core/exam/questions.ts";
import { ExamItemsOutput, ExamVerifyOutput } from "#core/exam/skills.ts";
import { applyVerifyChanges, buildVerifyInput, mergeVerifyRounds, verifyStateOf } from "#core/exam/verification.ts";
import { errorStop, type JobRun, type JobStop, jobStopReason } from "../artifact/jobs.ts";
import type { Bank, ExamService, LoadedExam } from "./service.ts";

const ATTEMPTS_PER_PART = 3;
const BROKEN_CONTRACT: JobIssue = { kind: "error", code: "CONTRACT_MISMATCH" };

type WrittenPart = { questions: CheckedQuestion[]; droppedFigures: number[] };
type WrittenExam = Pick<ExamModel, "setup" | "questions">;

/** `base` is the version that the job starts from. Answers null when the job has done all it should. */
export const runExamJob = (run: JobRun, exams: ExamService, base: LoadedExam, partsAtOnce: number) =>
  run.job.jobKind === EXAM_VERIFY_JOB_KIND ? verifyExam(run, exams, base) : generateExam(run, exams, base, partsAtOnce);

async function generateExam(run: JobRun, exams: ExamService, base: LoadedExam, partsAtOnce: number) {
  const { setup } = base.model;
  const { jobId, artifactId, regenerate } = run.job;
  function store(bank: Bank) {
    run.stage = "store";
    exams.storeGenerated({ artifactId, baseVersionId: base.version.id, jobId, regenerate, setup, ...bank });
    return null;
  }

  // Every part runs to its end even when another has failed: a retry finds its answer in the cache.
  run.stage = "items";
  const parts = splitExamParts(setup);
  const written: WrittenPart[] = [];
  for (const result of await mapWithConcurrency(parts, partsAtOnce, (part) => runItemPart(run, part))) {
    if ("stop" in result) return result;
    written.push(result);
  }
  const questions = orderQuestions(
    setup,
    written.map((part) => part.questions),
  );

  // A question that lost its figure may still speak of it.
  const lostFigure = written.some(({ droppedFigures }) => droppedFigures.length > 0);
  if (!needsVerification(setup.matrix) && !lostFigure) return store(unverified(questions, "not_needed", null));

  const verified = await verifyStep(run, { setup, questions }, parts.length + 1);
  if (!("stop" in verified)) return store(verified);
  // Whoever stops a first generation keeps what was paid for; a bank that is there gives way only to a whole result.
  const reason = jobStopReason(verified);
  if (reason && !regenerate && isEmptyDraft(base)) store(unverified(questions, "stopped", reason));
  return verified;
}

const unverified = (questions: ExamQuestion[], state: VerifyState, reason: VerifyReason | null): Bank => ({
  questions,
  verify: { state, reason, changes: [] },
});

/** A verification that fails does not fail the generation: the bank stays as it was written, and says so. */
async function verifyStep(run: JobRun, exam: WrittenExam, seq: number): Promise<Bank | JobStop> {
  const reply = await callVerify(run, exam, { seq, useCache: true });
  if ("stop" in reply) return reply;
  if ("questions" in reply) return { questions: reply.questions, verify: verifyStateOf(reply) };
  return reply.failed === "CONTRACT_MISMATCH"
    ? unverified(exam.questions, "rejected", "contract")
    : unverified(exam.questions, "failed", "call_failed");
}

const isEmptyDraft = ({ version, model }: LoadedExam) => version.status === "draft" && model.questions.length === 0;

/** Asks again only for an answer that came and did not fit. */
async function runItemPart(run: JobRun, part: ExamPart): Promise<WrittenPart | JobStop> {
  const attempt = { n: 0 };
  let issue = BROKEN_CONTRACT;
  for (let attempts = 0; attempts < ATTEMPTS_PER_PART; attempts += 1) {
    const reply = await run.ask({
      skillId: "k12.exam.items",
      input: part.input,
      output: ExamItemsOutput,
      seq: part.index,
      attempt,
      useCache: attempts === 0,
      accept: (answer) => checkQuestionBank(part, answer).ok,
    });
    if ("stop" in reply) return reply;
    if ("failed" in reply && reply.failed !== "CONTRACT_MISMATCH") return errorStop(reply.failed);
    const check = "answer" in reply ? checkQuestionBank(part, reply.answer) : null;
    if (check?.ok) return check;
    issue = check && check.reason !== "rows" ? { kind: "cells", cells: check.cells } : BROKEN_CONTRACT;
  }
  return { stop: "error", issue };
}

/** The teacher asks for a second opinion here, so the cache is left out. */
async function verifyExam(run: JobRun, exams: ExamService, { model, version }: LoadedExam) {
  const reply = await callVerify(run, model, { seq: 1, useCache: false });
  if ("stop" in reply) return reply;
  if ("failed" in reply) return errorStop(reply.failed);

  run.stage = "store";
  const { questions } = reply;
  const verify = mergeVerifyRounds(model.verify, verifyStateOf(reply), questions);
  const { artifactId, id: versionId, revision } = version;
  exams.storeVerified({ artifactId, versionId, revision, jobId: run.job.jobId, questions, verify });
  return null;
}

/** A partial answer is used all the same; it only stays out of the cache. */
async function callVerify(run: JobRun, { setup, questions }: WrittenExam, call: { seq: number; useCache: boolean }) {
  run.stage = "verify";
  const reply = await run.ask({
    ...call,
    skillId: "k12.exam.verify",
    input: buildVerifyInput(setup, questions),
    output: ExamVerifyOutput,
    attempt: { n: 0 },
    accept: (answer) => applyVerifyChanges(questions, answer).partial === null,
  });
  return "answer" in reply ? applyVerifyChanges(questions, reply.answer) : reply;
}
