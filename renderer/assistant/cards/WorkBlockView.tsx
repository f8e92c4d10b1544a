import { useState } from "react";
import type { WorkBlock } from "#core/assistant/blocks.ts";
import { Button } from "../../kit/Button.tsx";
import { DeckTiles } from "../../screens/jobs/DeckTiles.tsx";
import { ExamJobStatus, TeachJobStatus } from "../../screens/jobs/JobStatus.tsx";
import { DeckJobSteps } from "../../screens/jobs/job-steps.ts";
import { WorkOutcomeCard } from "../../screens/jobs/WorkCard.tsx";
import { navigate, useRoute } from "../../shell/navigation.ts";
import { artifactRoute, type RouteParams, screenKey } from "../../shell/routes.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { workTexts } from "../../texts/assistant-texts.ts";
import { useAssistantPanelState } from "../store.ts";
import { isExamView, jobOutcome, outcomeSummary, type WorkView } from "./work-outcome.ts";

const WORKS = {
  exam: { read: "getExam", topic: "exams", step: "questions", openLabel: workTexts.openExam },
  lesson: { read: "getLesson", topic: "lessons", step: "plan", openLabel: workTexts.openLesson },
  deck: { read: "getDeck", topic: "lessons", step: "slides", openLabel: workTexts.openDeck },
} as const;

/** The artifact's own screen shows the work growing; the block then need not. */
function useIsShownOnScreen({ loai, projectId, artifactId }: WorkBlock) {
  const panel = useAssistantPanelState();
  const isOpen = screenKey(useRoute()) === screenKey(artifactRoute(loai, projectId, artifactId));
  return isOpen && panel !== null && panel !== "expanded";
}

/** Follows a job until it has ended. Then it reads no more, however long the conversation stays open. */
export function WorkBlockView({ block }: { block: WorkBlock }) {
  const { loai, projectId, artifactId, jobId } = block;
  const { read, topic, step, openLabel } = WORKS[loai];
  const [following, setFollowing] = useState(true);
  const query = useCommandQuery(read, { artifactId }, { domains: following ? [topic, "jobs"] : [] });
  const preview = !useIsShownOnScreen(block);

  const view: WorkView | undefined = query.data;
  if (query.error?.code === "ARTIFACT_NOT_FOUND") return <p className="lx-work-gone">{workTexts.gone}</p>;
  if (!view) return null;

  const open = (params?: RouteParams) => navigate(artifactRoute(loai, projectId, artifactId, params));
  const openSlide = (slide: number) => open({ step, s: String(slide) });
  const outcome = jobOutcome(view.job, jobId);
  if (outcome === "running") {
    const shared = { preview, onRetry: () => open() };
    if (isExamView(view)) return <ExamJobStatus exam={view} onVerify={() => open()} {...shared} />;
    return <TeachJobStatus view={view} onOpenSlide={openSlide} {...shared} />;
  }
  if (following) setFollowing(false);

  const isDeck = !isExamView(view) && view.kind === "deck";
  const slides = isDeck && view.job && outcome !== "moved" ? DeckJobSteps(view, view.job) : null;
  return (
    <WorkOutcomeCard
      tone={loai}
      outcome={outcome}
      title={view.artifact.title}
      summary={outcomeSummary(view, outcome)}
      preview={slides?.outlined && slides.tiles.length > 0 && <DeckTiles work={slides} onOpen={openSlide} settled />}
      actions={
        outcome === "done" ? (
          <>
            <Button size="sm" onClick={() => open({ step })}>
              {openLabel}
            </Button>
            {isDeck && (
              <Button variant="secondary" size="sm" leftIcon="play" onClick={() => open({ step, chieu: "1" })}>
                {workTexts.present}
              </Button>
            )}
          </>
        ) : (
          <Button variant="secondary" size="sm" onClick={() => open()}>
            {outcome === "moved" ? openLabel : workTexts.retry}
          </Button>
        )
      }
    />
  );
}
