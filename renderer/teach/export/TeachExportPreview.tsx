/** The last step: the plan or the slides as they will leave the application, with their checks and their export. */
import { type ComponentProps, useState } from "react";
import type { TeachGateViolation } from "#core/teach/gates.ts";
import type { DeckView } from "#core/teach/view.ts";
import { VersionPill } from "../../artifact/checks.tsx";
import { PreviewCheckExport } from "../../artifact/PreviewCheckExport.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { teachTexts } from "../../texts/teach-texts.ts";
import { SlideStage } from "../deck/SlideStage.tsx";
import { useDeckFrameUrl } from "../deck/use-deck-frame-url.ts";
import { useRunaway } from "../deck/use-runaway.ts";
import { LessonPlanSheet } from "../lesson/LessonPlanSheet.tsx";
import { hasContent, type TeachView } from "../view.ts";
import { TeachCheckPanel } from "./TeachCheckPanel.tsx";
import { TeachExportBar, useTeachExport } from "./TeachExportBar.tsx";

/**
 * Without an argument the step takes either kind of view. `DeckExportViewer` narrows it to a deck,
 * so that it can read `model.slides`.
 */
type Step<View = TeachView> = { view: View; onOpen: (violation: TeachGateViolation) => void };

export function TeachExportPreview({ view, ...step }: Step) {
  // This check has to stay ahead of the deck branch. With no slides, the index there would be
  // min(0, -1) = -1, and reading the title of `slides[-1]` would throw.
  if (!hasContent(view))
    return <EmptyState sentence={view.kind === "deck" ? teachTexts.noSlides : teachTexts.noBody} />;
  if (view.kind === "deck") return <DeckExportViewer view={view} {...step} />;
  // A lesson plan is a single place: the list of places is empty, the position stays 0 and picking
  // does nothing.
  return (
    <TeachCheckExportPanel view={view} {...step} name={view.artifact.title} places={[]} at={0} onPick={() => {}}>
      <LessonPlanSheet model={view.model} draft={!view.export.clean} />
    </TeachCheckExportPanel>
  );
}

function TeachCheckExportPanel({
  view,
  onOpen,
  ...preview
}: Step &
  Pick<ComponentProps<typeof PreviewCheckExport>, "variant" | "name" | "places" | "at" | "onPick" | "children">) {
  // The number of issues adds two counts of the gates: 2 in `blockingOutsideP10` and 1
  // unacknowledged warning show as 3. Approval is offered only for a version that is not yet
  // approved, in a view that can be edited.
  const { version, gates } = view;
  const exporting = useTeachExport(view);
  return (
    <PreviewCheckExport
      {...preview}
      placesLabel="Các slide"
      status={<VersionPill status={version.status} />}
      issues={gates.blockingOutsideP10 + gates.unackedWarnings}
      canApprove={version.status !== "approved" && !view.readOnly}
      check={<TeachCheckPanel view={view} onOpen={onOpen} />}
      out={<TeachExportBar view={view} exporting={exporting} />}
    />
  );
}

function DeckExportViewer(step: Step<DeckView>) {
  const { slides } = step.view.model;
  const [picked, setPicked] = useState(0);
  // The picked place may lie beyond a deck that has become shorter: with place 9 picked and 6
  // slides left, the index is 5. `picked` itself is not changed, so a deck that grows again
  // returns to the earlier place.
  const index = Math.min(picked, slides.length - 1);
  const runaway = useRunaway(step.view);
  // The frame's options are given as a function that reads the slide on show and what `runaway`
  // has ruled out. When the stage reports that its page has left, `reload` is what it calls.
  const { page, failed, reload } = useDeckFrameUrl(step.view, "sua", () => ({ start: index, still: runaway.still }));
  return (
    <TeachCheckExportPanel
      {...step}
      variant="deck"
      name={slides[index]!.tieuDe}
      places={slides.map((_, place) => String(place + 1))}
      at={index}
      onPick={setPicked}
    >
      <SlideStage
        page={page}
        failed={failed}
        index={index}
        count={slides.length}
        runaway={runaway}
        onSlide={setPicked}
        onLeft={reload}
      />
    </TeachCheckExportPanel>
  );
}
