import { memo, useMemo } from "react";
import type { LessonModel } from "#core/teach/lesson-model.ts";
import { lessonPlanDocument } from "#render/lesson-plan.ts";
import { documentView } from "../../artifact/document-view.tsx";
import { PageFit } from "../../artifact/PageFit.tsx";

/** The plan as it will be printed; with `draft`, under the draft mark. */
export const LessonPlanSheet = memo(({ model, draft }: { model: LessonModel; draft: boolean }) => {
  const document = useMemo(() => lessonPlanDocument(model), [model]);
  return <PageFit>{documentView({ document, watermark: { draft, school: null } })}</PageFit>;
});
