/** What the steps of both editors ask of a view, whichever kind it is of. */
import type { DeckSetup, TeachSetup } from "#core/teach/setup.ts";
import { quizTotal, teachProblemField, teachSetupProblems } from "#core/teach/setup-rules.ts";
import type { DeckView, LessonView } from "#core/teach/view.ts";
import { isJobRunning } from "../screens/jobs/job-status.ts";
import { appTexts } from "../texts/app-texts.ts";
import { errorMessage } from "../texts/error-messages.ts";
import { teachCheckTexts } from "../texts/teach-check-texts.ts";
import { teachSubjectLabel } from "../texts/teach-labels.ts";
import { teachTexts } from "../texts/teach-texts.ts";

export type TeachView = LessonView | DeckView;
export type AnySetup = TeachSetup | DeckSetup;

export const hasContent = (view: TeachView) =>
  view.kind === "lesson" ? view.model.body !== null : view.model.slides.length > 0;

export const isSample = (view: TeachView) => view.export.reasons.includes("sample");
export const isOldVersion = ({ readOnly, version }: TeachView) => readOnly && !version.current;

export const scopeText = (setup: TeachSetup) => `${teachSubjectLabel(setup)} · ${setup.chuDe.name}`;

/** A slide that the deck does not have stands for its first. */
export const selectedSlideNumber = (selected: number | undefined, count: number) =>
  selected !== undefined && selected >= 1 && selected <= count ? selected : 1;

export const jobLock = (view: TeachView) => (isJobRunning(view) ? teachTexts.jobRunning : null);

/** Why the AI may not work on this version, whatever the network and the jobs do. */
function versionLock(view: TeachView, approvedText: string) {
  if (isOldVersion(view)) return teachTexts.readOnlyOld;
  if (view.project.archived) return appTexts.archivedReadOnly;
  if (isSample(view)) return appTexts.sampleArtifact;
  return view.version.status === "approved" ? approvedText : null;
}

function setupLock({ kind }: TeachView, setup: AnySetup) {
  const [problem] = teachSetupProblems(setup);
  if (!problem) return null;
  if (problem === "quiz" && "quiz" in setup) return teachCheckTexts.quizRange(quizTotal(setup.quiz));
  const params = { field: teachProblemField(problem) };
  return errorMessage(kind === "lesson" ? "LESSON_INVALID" : "DECK_INVALID", { params });
}

/** The first reason why no generation can start. `aiLock` is what `useAiLock` answers. */
export const generationLockReason = (view: TeachView, setup: AnySetup, aiLock: string | null) =>
  versionLock(view, teachTexts.approvedEditNote) ?? setupLock(view, setup) ?? aiLock ?? jobLock(view);

export const reviewLockReason = (view: LessonView, aiLock: string | null, dirty: boolean) =>
  versionLock(view, teachTexts.reviewApproved) ?? aiLock ?? jobLock(view) ?? (dirty ? teachTexts.reviewUnsaved : null);
