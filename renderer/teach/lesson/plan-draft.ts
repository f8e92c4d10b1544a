/**
 * The text of a lesson plan while it is edited, and what becomes of it when saves end and views arrive. Whatever the
 * teacher has typed stays, unless another version is shown or the store has refused it as out of date.
 */
import { sameData } from "#core/artifact/fingerprint.ts";
import type { ShownVersion } from "#core/artifact/view.ts";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import { countFigures } from "./plan-fields.ts";

type Version = Pick<ShownVersion, "id" | "revision"> & Partial<Pick<ShownVersion, "current" | "source">>;
type StoredPlan = { version: Version; body: LessonBody };

export type PlanDraft = {
  body: LessonBody;
  /** The last body known to be stored; null once a save was refused as out of date. */
  baseline: LessonBody | null;
  /** What the next save names. After a save it is ahead of the view. */
  base: Version;
  /** Of the view that was taken in last. */
  seen: Version;
  /** The body as it stood when the save in flight was sent. */
  sent: LessonBody | null;
  /** How many figures the version had when it was first shown. */
  figures: number;
  /** The last thing that happened was a save. */
  isSaved: boolean;
};

export type PlanEvent =
  | { type: "typed"; change: (body: LessonBody) => LessonBody }
  | { type: "sent" }
  | { type: "refused"; stale: boolean }
  | ({ type: "saved" | "read" } & StoredPlan);

export const openPlanDraft = ({ version, body }: StoredPlan, unsaved = body): PlanDraft => ({
  body: unsaved,
  baseline: body,
  base: version,
  seen: version,
  sent: null,
  figures: countFigures(body),
  isSaved: false,
});

/** Holds what is neither stored nor on its way to the store. */
export const isDirty = ({ body, baseline, sent }: PlanDraft) =>
  baseline !== null && body !== sent && !sameData(body, baseline);

/** A view that comes during a save waits: only the save's answer tells whether a new version is the teacher's own. */
export const isUnread = ({ seen, sent }: PlanDraft, version: Version) =>
  sent === null && (version.id !== seen.id || version.revision !== seen.revision);

export function planDraftReducer(draft: PlanDraft, event: PlanEvent): PlanDraft {
  switch (event.type) {
    case "typed":
      return { ...draft, body: event.change(draft.body), isSaved: false };
    case "sent":
      return { ...draft, sent: draft.body, isSaved: false };
    case "refused":
      return { ...draft, sent: null, baseline: event.stale ? null : draft.baseline };
    case "saved": {
      const isSaved = draft.body === draft.sent;
      const body = isSaved ? event.body : draft.body;
      return { ...draft, body, baseline: event.body, base: event.version, sent: null, isSaved };
    }
    case "read":
      return takeView(draft, event);
  }
}

function takeView(draft: PlanDraft, stored: StoredPlan): PlanDraft {
  const { version, body } = stored;
  const isOther = version.id !== draft.base.id;
  // Only the teacher's own change, saved from another step, makes a draft by hand out of the version that she edits.
  const isOwn = isDirty(draft) && version.current && version.source === "edited";
  if (isOther && !isOwn) return openPlanDraft(stored);
  const figures = version.id === draft.seen.id ? draft.figures : countFigures(body);
  const read = { ...draft, seen: version, figures };
  if (!isOther && version.revision <= draft.base.revision) return read;
  return { ...read, base: version, baseline: body, body: isDirty(draft) ? draft.body : body };
}
