/** Joins the draft of a lesson plan to the screen's view, to the store, and to the copy that outlives the window. */
import { useCallback, useEffect, useMemo, useReducer, useState } from "react";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import type { LessonView } from "#core/teach/view.ts";
import { savesOf } from "../../artifact/saves.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import { isDirty, isUnread, openPlanDraft, planDraftReducer } from "./plan-draft.ts";
import { countFigures, trimLessonLists } from "./plan-fields.ts";
import { planCopier, unsavedPlan } from "./unsaved-plan.ts";

/** Milliseconds without a key, after which the preview follows. */
const TYPING_PAUSE = 300;

export function usePlanDraft(view: LessonView, stored: LessonBody) {
  const { artifact, version } = view;
  const [draft, dispatch] = useReducer(planDraftReducer, null, () =>
    openPlanDraft({ version, body: stored }, unsavedPlan(view, stored)),
  );
  if (isUnread(draft, version)) dispatch({ type: "read", version, body: stored });
  const { body, baseline, base, sent } = draft;
  const dirty = useMemo(() => isDirty(draft), [draft]);
  const { busy, error, run } = useCommandAction(teachErrorText);

  async function save() {
    const reply = await run(() => {
      dispatch({ type: "sent" });
      return savesOf(artifact).send(base, (from) =>
        callCommand("saveLessonBody", { ...from, body: trimLessonLists(body) }),
      );
    });
    if (!reply) return;
    if (reply.ok) dispatch({ type: "saved", version: reply.data.version, body: reply.data.model.body! });
    else dispatch({ type: "refused", stale: reply.code === "VERSION_STALE" });
  }

  const copyUnsaved = useMemo(() => planCopier({ baseline, sent }), [baseline, sent]);
  useEffect(() => copyUnsaved(view, body), [copyUnsaved, view, body]);

  /** Takes back what was typed since the last save, which may still be under way. */
  const discard = useCallback(() => {
    const kept = sent ?? baseline!;
    dispatch({ type: "typed", change: () => kept });
    copyUnsaved(view, kept);
  }, [copyUnsaved, view, sent, baseline]);

  const [settled, setSettled] = useState(body);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(body), TYPING_PAUSE);
    return () => clearTimeout(timer);
  }, [body]);

  return {
    body,
    /** The body as it was at the last pause in typing. */
    settled,
    dirty,
    /** A save has made a new version, which the view does not show yet. */
    isForked: base.id !== version.id,
    figuresDropped: countFigures(body) < draft.figures,
    isSaved: draft.isSaved,
    busy,
    error,
    edit: useCallback((change: (body: LessonBody) => LessonBody) => dispatch({ type: "typed", change }), []),
    save,
    discard,
  };
}
