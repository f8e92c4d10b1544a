/** The first step: what the AI is to write and the button that starts it; while it writes, what is ready. */
import "./SetupStep.css";
import { editorKey } from "../../artifact/editor.tsx";
import { DeckTiles } from "../../screens/jobs/DeckTiles.tsx";
import { isJobRunning, teachName } from "../../screens/jobs/job-status.ts";
import { DeckJobSteps, slideTiles } from "../../screens/jobs/job-steps.ts";
import { LessonPaperSkeleton } from "../../screens/jobs/LessonPaperSkeleton.tsx";
import { WorkLive } from "../../screens/jobs/WorkCard.tsx";
import { teachTexts } from "../../texts/teach-texts.ts";
import { hasContent, type TeachView } from "../view.ts";
import { ConfirmGenerateCard, type GenerateRequest } from "./ConfirmGenerateCard.tsx";

type Shown = { view: TeachView; onOpenSlide?: (n: number) => void };
type Card = { isStarting: boolean; onGenerate: (request: GenerateRequest) => void };

export function SetupStep({ view, onOpenSlide, ...card }: Shown & Card) {
  return (
    <div className="lx-teach-setup">
      {teachJobCard({ view, onOpenSlide }) ?? (
        <>
          <ConfirmGenerateCard key={editorKey(view.version)} view={view} {...card} />
          <StillPreview view={view} onOpenSlide={onOpenSlide} />
        </>
      )}
    </div>
  );
}

/** Null when no job is writing: a review alone changes nothing that could be shown. */
function teachJobCard({ view, onOpenSlide }: Shown) {
  const { job } = view;
  if (!job || !isJobRunning(view)) return null;
  if (view.kind === "deck") {
    return (
      <WorkLive tone="deck">
        <DeckTiles work={DeckJobSteps(view, job)} onOpen={onOpenSlide} />
      </WorkLive>
    );
  }
  if (job.reviewOnly) return null;
  return (
    <WorkLive tone="lesson">
      <LessonPaperSkeleton setup={view.model.setup} title={teachName(view)} />
    </WorkLive>
  );
}

function StillPreview({ view, onOpenSlide }: Shown) {
  const isWritten = hasContent(view);
  return view.kind === "deck" ? (
    <WorkLive tone="deck" hint={!isWritten && teachTexts.idleDeck}>
      <DeckTiles work={{ outlined: isWritten, tiles: slideTiles(view) }} onOpen={onOpenSlide} settled still />
    </WorkLive>
  ) : (
    <WorkLive tone="lesson" hint={isWritten ? teachTexts.idleLessonHas : teachTexts.idleLesson}>
      <LessonPaperSkeleton setup={view.model.setup} title={teachName(view)} still />
    </WorkLive>
  );
}
