/**
 * Edits of a lesson plan are stored when the teacher says so. Until then, a copy waits for the plan to be opened again.
 * It is written with every key, and so holds only what differs from the stored text.
 */
import { sameData } from "#core/artifact/fingerprint.ts";
import { lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import type { LessonView } from "#core/teach/view.ts";
import { UnsavedCopy } from "../../shell/unsaved-work.ts";
import type { PlanDraft } from "./plan-draft.ts";
import { trimLessonLists } from "./plan-fields.ts";

type Opened = Pick<LessonView, "artifact" | "version">;

const planCopy = ({ artifact }: Opened) => UnsavedCopy<{ editOf: string[]; changes: unknown }>(artifact, "plan");

/** Stands for a part that is as stored. No text can be this: the store takes no control characters. */
const AS_STORED = "\0";

const memberOf = (value: unknown, key: string | number) => (value as Record<string, unknown> | undefined)?.[key];

function mapMembers(value: unknown, map: (member: unknown, key: string | number) => unknown) {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(map);
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, map(member, key)]));
}

function changesOf(edited: unknown, origins: unknown[]): unknown {
  if (origins.every((origin) => sameData(origin, edited))) return AS_STORED;
  const originsOf = (key: string | number) => origins.map((origin) => memberOf(origin, key));
  return mapMembers(edited, (member, key) => changesOf(member, originsOf(key)));
}

const withChanges = (stored: unknown, changes: unknown): unknown =>
  changes === AS_STORED ? stored : mapMembers(changes, (member, key) => withChanges(memberOf(stored, key), member));

/**
 * Answers what writes the copy. Should the window close during a save, nobody would hear how that has ended: the copy
 * then fits both the text before it and the text that was sent.
 */
export function planCopier({ baseline, sent }: Pick<PlanDraft, "baseline" | "sent">) {
  const origins = [baseline, sent && trimLessonLists(sent)].filter((body) => body !== null);
  const editOf = origins.map(lessonBodyFingerprint);
  return (view: Opened, body: LessonBody) => {
    const changes = changesOf(body, origins);
    if (changes !== AS_STORED) planCopy(view).write({ editOf, changes });
    else if (view.version.current) planCopy(view).write(null);
  };
}

/** Only edits that began from this very text are given back. */
export function unsavedPlan(view: Opened, stored: LessonBody) {
  const kept = view.version.current ? planCopy(view).read() : null;
  return kept?.editOf.includes(lessonBodyFingerprint(stored))
    ? (withChanges(stored, kept.changes) as LessonBody)
    : undefined;
}
