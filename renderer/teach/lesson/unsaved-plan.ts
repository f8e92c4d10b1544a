/**
 * Edits of a lesson plan are stored when the teacher says so, but a window may close or crash before that. Until they
 * are saved or discarded, a copy waits in the window's own storage for the plan to be opened again.
 */
import { lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import { UNSAVED_WORK_PREFIX } from "../../shell/unsaved-work.ts";

const keyOf = (artifactId: string) => `${UNSAVED_WORK_PREFIX}${artifactId}`;

export function keepUnsavedPlan(artifactId: string, stored: LessonBody, body: LessonBody) {
  try {
    localStorage.setItem(keyOf(artifactId), JSON.stringify({ editOf: lessonBodyFingerprint(stored), body }));
  } catch {
    // A full storage costs the copy, and must not cost the editor.
  }
}

/** Only edits that began from this very text are given back. */
export function unsavedPlan(artifactId: string, stored: LessonBody) {
  const kept: { editOf: string; body: LessonBody } | null = JSON.parse(
    localStorage.getItem(keyOf(artifactId)) ?? "null",
  );
  return kept?.editOf === lessonBodyFingerprint(stored) ? kept.body : undefined;
}

export const forgetUnsavedPlan = (artifactId: string) => localStorage.removeItem(keyOf(artifactId));
