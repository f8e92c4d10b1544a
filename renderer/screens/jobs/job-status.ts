/** What a job is doing, or why it failed, in a sentence; and what may be done about it. */

import type { ArtifactKind } from "#core/artifact/record.ts";
import type { JobView } from "#core/artifact/view.ts";
import { JOB_NOTE_MAX } from "#core/assistant/blocks.ts";
import { IPC_ERROR_CODES, type IpcErrorCode } from "#core/base/errors.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { MUC_DO_NAMES } from "#core/base/subjects.ts";
import { ACTIVE_JOB_STATUSES, type JobStatus } from "#core/base/vocabularies.ts";
import { needsVerification } from "#core/exam/matrix.ts";
import type { VerifyState } from "#core/exam/model.ts";
import type { ExamView } from "#core/exam/view.ts";
import type { TeachKind } from "#core/teach/kinds.ts";
import type { DeckView, LessonView, TeachJobView } from "#core/teach/view.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage, teachErrorText } from "../../texts/error-messages.ts";
import { questionLabel, verifyFailureText } from "../../texts/exam-labels.ts";
import { examMessages } from "../../texts/exam-messages.ts";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { slideCalls } from "./job-steps.ts";

/**
 * The shared list decides what counts as active, so a change there also reaches `isJobRunning` and
 * `useJobDone`.
 */
export const isActiveJobStatus = (status: JobStatus) => ACTIVE_JOB_STATUSES.some((active) => active === status);

/**
 * Takes the whole view, so that callers need not test for a missing job first: null counts as not
 * running.
 */
export const isJobRunning = ({ job }: { job: Pick<JobView, "status"> | null }) =>
  job !== null && isActiveJobStatus(job.status);

/** Seconds. */
const inFlightWaitDefault = 15;
/**
 * The default replaces only a missing number; a wait of 0 seconds is kept as 0.
 */
export const waitText = (job: JobView) => appMessages.inFlight(job.waitSeconds ?? inFlightWaitDefault);

/**
 * Only the last step counts: a call refused earlier and followed by another no longer holds the
 * job back. A job without steps is held back by its status alone.
 */
export const isHeldBack = (job: JobView) =>
  job.status === "waiting_turn" || job.steps.at(-1)?.errorCode === "IN_FLIGHT_LIMIT";

/** Slides are written side by side: a deck waits only when none of them is. */
export const waitingForTurn = (job: JobView) =>
  isHeldBack(job) && !job.steps.some(({ status }) => status === "running");

/** A stored issue may carry a code that this version of the application does not know. */
export const knownErrorCode = (code: string): IpcErrorCode =>
  IPC_ERROR_CODES.find((known) => known === code) ?? "INTERNAL_ERROR";

/**
 * Gives an empty text when there is no job or no issue. An error gets a sentence by its code, two
 * codes having their own wording; any other issue is a list of matrix cells that came out short.
 */
export function examJobIssueText({ job, model }: Pick<ExamView, "job" | "model">) {
  const issue = job?.issue;
  if (!issue) return "";
  if (issue.kind === "error") {
    const code = knownErrorCode(issue.code);
    if (code === "CONNECTION_LOST") return appMessages.jobBrokenOff;
    return code === "CONTRACT_MISMATCH" ? appTexts.jobFormat : errorMessage(code);
  }
  const cells = issue.cells.map(({ row, mucDo, need, have }) => {
    // A row that is no longer in the matrix is named by its key. With need 3 and have 2, the entry
    // ends in "cần 3, có 2".
    const topic = model.setup.matrix.find(({ key }) => key === row)?.chuDe ?? row;
    return `${topic} · ${MUC_DO_NAMES[mucDo]}: cần ${need}, có ${have}`;
  });
  return examMessages.p3Failed(cells.length, cells.join("; "));
}

/**
 * Shared by `canReverify` and `verificationNotice`, so that both mean the same endings when they
 * speak of an incomplete check.
 */
const reverifyStates: VerifyState[] = ["partial", "rejected", "failed", "stopped"];

/**
 * A new check is offered only if the last one fell short, the version can still be worked on, the
 * matrix calls for checking and no "tn" question has a gap. An exam that was never checked gives
 * false.
 */
export function canReverify({ model, readOnly, version, project, export: { reasons } }: ExamView) {
  const isUnverified = model.verify !== null && reverifyStates.includes(model.verify.state);
  const isOpen = !readOnly && version.status === "draft" && !project.aiOff && !reasons.includes("sample");
  // A missing answer or a single blank option in one question is enough to refuse; an option of
  // spaces alone counts as blank. Questions of another `loai` are not looked at.
  const hasGap = model.questions.some(
    (question) => question.loai === "tn" && (question.dapAn === null || question.phuongAn.some((text) => !text.trim())),
  );
  return isUnverified && isOpen && needsVerification(model.setup.matrix) && !hasGap;
}

/** How the check of the answers ended; null when there is nothing to tell. */
export function verificationNotice(exam: ExamView) {
  const { model } = exam;
  if (!model.verify) return null;
  const { state, reason, changes } = model.verify;
  // A full check speaks up only if it changed answers; one that changed nothing falls through and
  // ends in null.
  if (state === "verified" && changes.length > 0) {
    const labels = changes.map(({ id }) => questionLabel(model, id)).join(", ");
    return { tone: "success", text: examMessages.verified(changes.length, labels) } as const;
  }
  if (reason === null || !reverifyStates.includes(state)) return null;
  const why = verifyFailureText(reason);
  const text = state === "partial" ? examMessages.partlyVerified(why, changes.length) : examMessages.unverified(why);
  // The advice follows what is possible: checking again where `canReverify` allows it, otherwise
  // reading the answers oneself.
  const advice = canReverify(exam) ? examMessages.verifyAgain : examMessages.readAnswers;
  return { tone: "warning", text: `${text} ${advice}` } as const;
}

/**
 * Waiting comes first, whatever the kind. A deck is then told by whether any slide call exists, a
 * lesson by its latest step; a lesson without steps yet reads as being written.
 */
export function teachJobStatusText(kind: TeachKind, job: JobView) {
  if (waitingForTurn(job)) return waitText(job);
  if (kind === "deck") return slideCalls(job).length > 0 ? teachTexts.jobSlides : teachTexts.jobOutline;
  const last = job.steps.at(-1);
  if (last?.skillId === "k12.lesson.review") return teachTexts.jobReview;
  // Call 2 of the body is the one that lengthens a short draft, as `lessonJobSteps` also reads it.
  return last?.skillId === "k12.lesson.body" && last.seq === 2 ? teachTexts.jobBodyAgain : teachTexts.jobBody;
}

/**
 * A skill that is not listed gives undefined, and `failureReason` then looks for another wording.
 */
const slidePassNames: Record<string, string> = {
  "k12.slide.knowledge": "kiến thức",
  "k12.slide.practice": "luyện tập",
};

/** The pass of a deck that failed and can be run again alone. */
export const failedPass = ({ failedSkill }: TeachJobView) => failedSkill && slidePassNames[failedSkill];

export const teachJobErrorText = (job: TeachJobView) =>
  job.reviewOnly ? teachTexts.reviewFailed(failureReason(job)) : failureReason(job);

/**
 * A job without an error issue is treated as INTERNAL_ERROR. Only CONTRACT_MISMATCH goes on to the
 * failed skill: "k12.slide.practice" names the pass "luyện tập", the lesson body has its own text,
 * and the rest share the general one.
 */
function failureReason(job: TeachJobView) {
  const code = job.issue?.kind === "error" ? knownErrorCode(job.issue.code) : "INTERNAL_ERROR";
  if (code === "CONNECTION_LOST") return appMessages.jobBrokenOff;
  if (code !== "CONTRACT_MISMATCH") return teachErrorText(code);
  const pass = failedPass(job);
  if (pass) return teachCheckTexts.passFailed(pass);
  return job.failedSkill === "k12.lesson.body" ? teachTexts.bodyFailed : appTexts.jobFormat;
}

/**
 * A name of spaces alone is trimmed to nothing, so the title of the artifact takes its place.
 */
export const teachName = (view: LessonView | DeckView) => view.model.setup.tenBai.trim() || view.artifact.title;

const jobKindNouns: Record<ArtifactKind, string> = { deck: "slide", lesson: "giáo án", exam: "đề" };

/** The note that a started job leaves in the conversation. */
export function jobTitle(
  kind: ArtifactKind,
  { check, retry, regenerate }: { check?: boolean; retry?: boolean; regenerate?: boolean },
  name: string,
) {
  const checkVerb = kind === "exam" ? "Kiểm chứng lại" : "Thẩm định lại";
  // If several flags are set, check wins over retry and retry over regenerate. A checked exam
  // gives "Kiểm chứng lại đề · " and its name.
  const verb = check ? checkVerb : retry ? "Thử lại" : regenerate ? "Sinh lại" : "Sinh";
  // The limit holds for the whole note, verb and noun included, not for the name alone.
  return truncateText(`${verb} ${jobKindNouns[kind]} · ${name.trim()}`, JOB_NOTE_MAX);
}
