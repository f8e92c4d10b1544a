/** The last job of an exam, a lesson plan or a deck: a live card while it runs, a banner when it has ended. */

import type { JobView } from "#core/artifact/view.ts";
import type { ExamView } from "#core/exam/view.ts";
import type { DeckView, LessonView } from "#core/teach/view.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { LoadingSkeleton } from "../../kit/LoadingSkeleton.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { examScreenTexts } from "../../texts/exam-screen-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { DeckTiles } from "./DeckTiles.tsx";
import {
  canReverify,
  examJobIssueText,
  failedPass,
  isHeldBack,
  isJobRunning,
  teachJobErrorText,
  teachJobStatusText,
  teachName,
  verificationNotice,
  waitingForTurn,
  waitText,
} from "./job-status.ts";
import { DeckJobSteps, examJobSteps, examPartCount, isReviewing, lessonJobSteps } from "./job-steps.ts";
import { LessonPaperSkeleton } from "./LessonPaperSkeleton.tsx";
import { WorkCard } from "./WorkCard.tsx";

/** A cancel that fails is not told: the card goes on showing the job as it is. */
function useCancel(command: "cancelExamJob" | "cancelTeachJob", job: JobView | null) {
  const { busy, run } = useCommandAction();
  return { cancelling: busy, onCancel: () => job && run(() => callCommand(command, { jobId: job.id })) };
}

const action = (label: string, onClick: () => void) => (
  <Button variant="secondary" size="sm" onClick={onClick}>
    {label}
  </Button>
);

export function ExamJobStatus({
  exam,
  onRetry,
  onVerify,
  compact = false,
  preview = true,
}: {
  exam: ExamView;
  onRetry: () => void;
  onVerify: () => void;
  compact?: boolean;
  preview?: boolean;
}) {
  const { job, model } = exam;
  const cancel = useCancel("cancelExamJob", job);
  if (!job) return null;

  if (isJobRunning(exam)) {
    const last = job.steps.at(-1);
    const waiting = isHeldBack(job);
    const verifying = job.verifyOnly || last?.skillId === "k12.exam.verify";
    const writing = examScreenTexts.jobItems(last?.seq ?? 1, examPartCount(model.setup), last?.attempt ?? 1);
    return (
      <WorkCard
        tone="exam"
        title={job.verifyOnly ? examScreenTexts.workVerify : examScreenTexts.workExam}
        status={waiting ? waitText(job) : verifying ? examScreenTexts.jobVerify : writing}
        since={job.createdAt}
        steps={examJobSteps(model.setup, job)}
        playing={!waiting}
        compact={compact}
        preview={preview && !verifying && <LoadingSkeleton kind="questions" />}
        {...cancel}
      />
    );
  }

  const reverify = canReverify(exam) && action("Kiểm chứng lại", onVerify);
  const again = job.verifyOnly ? reverify : action("Thử lại", onRetry);
  // A first generation that was stopped during its check has stored its questions: what is left to tell is the check.
  const stoppedCheck = !job.regenerate && !job.verifyOnly && model.verify?.state === "stopped";
  if (job.status === "cancelled" && !stoppedCheck) {
    return (
      <Banner tone="info" action={(job.verifyOnly || job.regenerate) && again}>
        {artifactTexts.jobCancelled}
      </Banner>
    );
  }
  if (job.issue && !stoppedCheck)
    return (
      <Banner tone="error" action={again}>
        {examJobIssueText(exam)}
      </Banner>
    );
  const notice = verificationNotice(exam);
  return (
    notice && (
      <Banner tone={notice.tone} action={reverify}>
        {notice.text}
      </Banner>
    )
  );
}

export function TeachJobStatus({
  view,
  onRetry,
  preview = true,
  onOpenSlide,
  compact = false,
}: {
  view: LessonView | DeckView;
  onRetry: () => void;
  preview?: boolean;
  onOpenSlide?: (n: number) => void;
  compact?: boolean;
}) {
  const { job } = view;
  const cancel = useCancel("cancelTeachJob", job);
  if (!job) return null;

  if (isJobRunning(view)) {
    const card = {
      tone: view.kind,
      status: teachJobStatusText(view.kind, job),
      since: job.createdAt,
      playing: !waitingForTurn(job),
      compact,
      ...cancel,
    };
    if (view.kind === "deck") {
      const work = DeckJobSteps(view, job);
      const tiles = preview && <DeckTiles work={work} onOpen={onOpenSlide} />;
      return <WorkCard {...card} title={teachTexts.workDeck} steps={work.steps} preview={tiles} />;
    }
    const paper = preview && !isReviewing(job) && (
      <LessonPaperSkeleton setup={view.model.setup} title={teachName(view)} />
    );
    return <WorkCard {...card} title={teachTexts.workLesson} steps={lessonJobSteps(job)} preview={paper} />;
  }

  if (job.status === "cancelled") {
    const again = (job.regenerate || view.kind === "deck") && action("Thử lại", onRetry);
    return (
      <Banner tone="info" action={again}>
        {artifactTexts.jobCancelled}
      </Banner>
    );
  }
  // An approved plan keeps the review that it has.
  if (!job.issue || (job.reviewOnly && view.version.status === "approved")) return null;
  return (
    <Banner tone="error" action={action(failedPass(job) ? "Thử lại lượt này" : "Thử lại", onRetry)}>
      {teachJobErrorText(job)}
    </Banner>
  );
}
