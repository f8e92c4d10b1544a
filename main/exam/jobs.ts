/** What a run of the AI on an exam would cost, and whether it may start. */
import { EXAM_GENERATE_JOB_KIND, EXAM_VERIFY_JOB_KIND } from "#core/ai/job-kinds.ts";
import { needsVerification } from "#core/exam/matrix.ts";
import { modelTier, splitExamParts } from "#core/exam/parts.ts";
import { isIncompleteChoice } from "#core/exam/questions.ts";
import type { ExamSetup } from "#core/exam/setup.ts";
import { examSetupProblems, setupProblemField } from "#core/exam/setup-rules.ts";
import type { ExamEstimate } from "#core/exam/view.ts";
import { usesLocalAi } from "../ai/client.ts";
import {
  checkEstimable,
  checkStartable,
  estimateSteps,
  type JobNeeds,
  type JobRequest,
  launchJob,
} from "../artifact/jobs.ts";
import type { VersionRef } from "../artifact/versions.ts";
import type { AppCore } from "../host/app-core.ts";
import { runExamJob } from "./runs.ts";
import { type ExamService, examInvalid, type LoadedExam } from "./service.ts";

/** How many parts are asked for at a time: the backend service lets an account have only so many calls in flight. */
const itemBatchConcurrency = (core: AppCore) => (usesLocalAi(core) ? 3 : 2);

export function ExamJobs(needs: JobNeeds & { exams: ExamService }) {
  const { core, exams, kit } = needs;
  return {
    async estimate({
      artifactId,
      versionId,
      verifyOnly,
    }: VersionRef & { verifyOnly?: boolean }): Promise<ExamEstimate> {
      const loaded = exams.load(artifactId, versionId);
      checkEstimable(loaded);
      checkRunnable(loaded, verifyOnly);
      const steps = stepsOf(loaded.model.setup, verifyOnly);
      return { steps, ...(await estimateSteps(needs, steps)) };
    },

    start({ verifyOnly, ...request }: JobRequest & { verifyOnly?: boolean }) {
      const loaded = exams.load(request.artifactId);
      checkStartable(loaded, request);
      checkRunnable(loaded, verifyOnly);
      const jobKind = verifyOnly ? EXAM_VERIFY_JOB_KIND : EXAM_GENERATE_JOB_KIND;
      return launchJob(needs, loaded.artifact, { ...request, jobKind }, (run) =>
        runExamJob(run, exams, loaded, itemBatchConcurrency(core)),
      );
    },

    cancel: kit.cancel,
  };
}
export type ExamJobs = ReturnType<typeof ExamJobs>;

function checkRunnable(loaded: LoadedExam, verifyOnly = false) {
  const [problem] = examSetupProblems(loaded.model.setup);
  const field = problem ? setupProblemField(problem) : verifyOnly && examJobBlocker(loaded);
  if (field) throw examInvalid(field);
}

/** The part of the exam that keeps its answers from being checked by themselves. */
function examJobBlocker({ version, model: { setup, questions } }: LoadedExam) {
  if (version.status === "approved") return "version";
  if (questions.length === 0) return "questions";
  if (!needsVerification(setup.matrix)) return "matrix";
  return questions.some(isIncompleteChoice) ? "question" : null;
}

/** Neither repeated attempts nor the verification that a dropped figure causes can be foreseen. */
function stepsOf(setup: ExamSetup, verifyOnly = false) {
  const difficult = needsVerification(setup.matrix);
  const step = (skillId: ExamEstimate["steps"][number]["skillId"], calls: number) => ({
    skillId,
    calls,
    tier: modelTier(skillId, setup.mon, difficult),
  });
  const verification = difficult ? [step("k12.exam.verify", 1)] : [];
  return verifyOnly ? verification : [step("k12.exam.items", splitExamParts(setup).length), ...verification];
}
