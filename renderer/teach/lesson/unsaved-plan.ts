/** Edits of a lesson plan are stored when the teacher says so. Until then, a copy waits for the plan to be opened again. */
import { lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import type { LessonView } from "#core/teach/view.ts";
import { UnsavedCopy } from "../../shell/unsaved-work.ts";
import type { PlanDraft } from "./plan-draft.ts";
import { trimLessonLists } from "./plan-fields.ts";

export const planCopy = ({ artifact }: LessonView) =>
  UnsavedCopy<{ editOf: string[]; body: LessonBody }>(artifact, "plan");

/** The texts that the store may hold if the window closes now: nobody would hear how a save in flight has ended. */
export const possiblyStored = ({ baseline, sent }: Pick<PlanDraft, "baseline" | "sent">) =>
  [baseline, sent && trimLessonLists(sent)].filter((body) => body !== null).map(lessonBodyFingerprint);

/** Only edits that began from this very text are given back. */
export function unsavedPlan(view: LessonView, stored: LessonBody) {
  const kept = view.version.current ? planCopy(view).read() : null;
  return kept?.editOf.includes(lessonBodyFingerprint(stored)) ? kept.body : undefined;
}
