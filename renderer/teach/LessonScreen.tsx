/** The editor of one lesson plan: its setup, its text with the review, and its export. */
import { useEffect, useRef, useState } from "react";
import type { LessonView } from "#core/teach/view.ts";
import { editorKey, isGone } from "../artifact/editor.tsx";
import { useSavedView } from "../artifact/saves.ts";
import { usePublishScreenContext } from "../assistant/store.ts";
import { navigate } from "../shell/navigation.ts";
import { artifactRoute, type Route, type RouteParams } from "../shell/routes.ts";
import { useCommandQuery } from "../shell/use-command-query.ts";
import { TeachExportPreview } from "./export/TeachExportPreview.tsx";
import { LessonPlanStep } from "./lesson/LessonPlanStep.tsx";
import { lessonScreenFacts, teachLoadingScreenContext } from "./screen-facts.ts";
import { SetupStep } from "./setup/SetupStep.tsx";
import { TeachEditorFrame } from "./TeachEditorFrame.tsx";
import { useTeachStart } from "./use-teach-start.tsx";

const lessonSteps = [
  { value: "setup", label: "Thiết lập" },
  { value: "plan", label: "Giáo án" },
  { value: "export", label: "Xuất" },
] as const;

export function LessonScreen({ route: { params } }: { route: Route }) {
  const projectId = params.id!;
  const artifactId = params.lessonId!;
  const query = useCommandQuery("getLesson", { artifactId, versionId: params.v }, { domains: ["lessons", "jobs"] });
  const { error, reload } = query;
  const view = isGone(error) ? undefined : query.data;
  useSavedView(artifactId, query);

  const stepOf = ({ step }: RouteParams) =>
    lessonSteps.find(({ value }) => value === step)?.value ?? (view?.model.body ? "plan" : "setup");
  const step = stepOf(params);
  const go = (to: RouteParams) =>
    navigate(artifactRoute("lesson", projectId, artifactId, { step, v: params.v, ...to }));
  const { start, retry, estimate, isStarting } = useTeachStart(view);

  const [activity, setActivity] = useState<number>();
  usePublishScreenContext(
    view ? lessonScreenFacts(view, step, activity) : teachLoadingScreenContext("lesson", projectId),
  );

  /** The activity of a violation that the teacher has opened. */
  const wantedActivity = useRef<number | null>(null);
  useEffect(() => {
    if (step !== "plan" || wantedActivity.current === null) return;
    const section = document.querySelector(`[data-activity="${wantedActivity.current}"]`);
    wantedActivity.current = null;
    section?.scrollIntoView?.();
    section?.querySelector("input")?.focus();
  }, [step]);

  const [unsaved, setUnsaved] = useState<{ discard: () => void }>();
  const keeps = (to: Route) =>
    to.params.lessonId === artifactId && to.params.v === params.v && stepOf(to.params) === step;

  function stepView(view: LessonView) {
    if (step === "setup") return <SetupStep {...{ view, isStarting }} onGenerate={start} />;
    if (step === "plan") {
      return (
        <LessonPlanStep
          key={editorKey(view.version)}
          view={view}
          onActivity={setActivity}
          onReview={() => start({ reviewOnly: true })}
          onUnsaved={setUnsaved}
        />
      );
    }
    return (
      <TeachExportPreview
        view={view}
        onOpen={(violation) => {
          wantedActivity.current = violation.activity;
          go({ step: "plan" });
        }}
      />
    );
  }

  return (
    <TeachEditorFrame
      kind="lesson"
      projectId={projectId}
      view={view}
      error={error}
      onReload={reload}
      steps={lessonSteps}
      step={step}
      onStep={(step) => go({ step })}
      onVersion={(v) => go({ step: view ? step : params.step, v: v ?? undefined })}
      onRetry={retry}
      afterJob="plan"
      unsaved={unsaved && { ...unsaved, keeps }}
    >
      {view && stepView(view)}
      {estimate}
    </TeachEditorFrame>
  );
}
