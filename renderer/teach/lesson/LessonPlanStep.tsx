/** The second step: the plan's text to rewrite, beside the page that it will become. */
import "./LessonPlanStep.css";
import { type FocusEvent, type Ref, useDeferredValue, useEffect, useMemo, useState } from "react";
import { flushSync } from "react-dom";
import { changedLessonUnits, lessonMinutesTotal } from "#core/teach/lesson-body.ts";
import { type LessonBody, SHORT_BODY_CHARS } from "#core/teach/lesson-model.ts";
import { LESSON_MINUTES } from "#core/teach/setup.ts";
import type { LessonView } from "#core/teach/view.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { isJobRunning } from "../../screens/jobs/job-status.ts";
import { goToField } from "../../shell/focus.ts";
import { formatInteger } from "../../texts/formats.ts";
import { limitTexts } from "../../texts/limit-texts.ts";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { EditApprovedDialog } from "../EditApprovedDialog.tsx";
import { LessonPlanEditor } from "./LessonPlanEditor.tsx";
import { LessonPlanSheet } from "./LessonPlanSheet.tsx";
import { LessonReviewPanel } from "./LessonReviewPanel.tsx";
import { overfullLists } from "./plan-fields.ts";
import { useScrollAlong } from "./scroll-along.ts";
import { usePlanDraft } from "./use-plan-draft.ts";

type Step = {
  view: LessonView;
  /** The focus has entered an activity, counted from 1. */
  onActivity: (k: number) => void;
  onReview: () => void;
  /** Is told how to discard the edits that are not saved, if there are any. */
  onUnsaved: (unsaved?: { discard: () => void }) => void;
};

/**
 * Splits off the case without a body, so that `WrittenPlan` can open its draft unconditionally:
 * hooks may not be called after an early return.
 */
export function LessonPlanStep(step: Step) {
  const { body } = step.view.model;
  return body ? <WrittenPlan {...step} stored={body} /> : <EmptyState sentence={teachTexts.noBody} />;
}

function WrittenPlan({ view, stored, onActivity, onReview, onUnsaved }: Step & { stored: LessonBody }) {
  const { model, version, readOnly } = view;
  // Three texts are in play: `stored` is the plan as the view has it, `body` is what the fields
  // show, and `plan.settled` is what the preview draws.
  const plan = usePlanDraft(view, stored);
  const { body, dirty, discard } = plan;
  // The cleanup withdraws the report before each new one and when the step closes. Without it the
  // parent would keep a `discard` that belongs to a draft no longer on screen.
  useEffect(() => {
    onUnsaved(dirty ? { discard } : undefined);
    return () => onUnsaved();
  }, [dirty, discard, onUnsaved]);

  const [asking, setAsking] = useState(false);
  // Once the draft has forked, later saves no longer ask. A read-only view never does, as it has
  // no save button.
  const forksOnSave = version.status === "approved" && !readOnly && !plan.isForked;
  const minutes = lessonMinutesTotal(body);

  const { form, page, follow } = useScrollAlong();
  function noteActivity({ target }: FocusEvent) {
    const section = target.closest<HTMLElement>("[data-activity]");
    if (section) onActivity(Number(section.dataset.activity));
  }

  // Only the first overfull list is taken: it is the one that the message names and that receives
  // the focus. After it has been shortened, the next save names the next one.
  const [overfull] = overfullLists(body);
  const [isRefused, setRefused] = useState(false);
  // Setting state while drawing makes React draw again at once, and the condition is false by
  // then, so it does not loop. Without this reset, a list that was shortened and then overfilled
  // again would bring back the refusal before anyone pressed save.
  if (isRefused && !overfull) setRefused(false);
  const error = isRefused && overfull ? limitTexts.notSaved(overfull.label, overfull.excess) : plan.error;
  function save() {
    // The length is checked before the question about an approved version, so nobody confirms a
    // new draft that would then be refused. A plan that fits is either asked about or saved
    // directly.
    if (!overfull) return forksOnSave ? setAsking(true) : plan.save();
    // The banner takes its room first.
    flushSync(() => setRefused(true));
    // Relies on the `name` that `ListField` gives its text area. If the two drift apart, the query
    // returns null and the focus has nowhere to go.
    goToField(form.current!.querySelector(`[name="${overfull.key}"]`)!);
  }

  return (
    <div className="lx-plan">
      <div className="lx-plan__bar">
        <p role="status">
          <Pill tone={minutes === LESSON_MINUTES ? "neutral" : "warn"}>{teachTexts.minutesTotal(minutes)}</Pill>
        </p>
        {minutes !== LESSON_MINUTES && <p>{teachCheckTexts.minutes(minutes, LESSON_MINUTES)}</p>}
        <p role="status" className="lx-plan__saved">
          {plan.isSaved && teachTexts.saved}
        </p>
        {!readOnly && (
          <Button size="sm" busy={plan.busy} aria-disabled={!dirty || isJobRunning(view)} onClick={save}>
            Lưu
          </Button>
        )}
        {error && <Banner tone="error">{error}</Banner>}
      </div>
      <div className="lx-plan__room">
        <div className="lx-plan__panes">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it only watches the focus of the fields inside */}
          <div ref={form} className="lx-plan__form" onFocus={noteActivity} onScroll={follow}>
            {model.guard?.regenerated && model.guard.chars < SHORT_BODY_CHARS && (
              <Banner tone="warning">{teachCheckTexts.shortBody(formatInteger(model.guard.chars))}</Banner>
            )}
            {forksOnSave && <Banner tone="info">{teachTexts.approvedEditNote}</Banner>}
            <LessonReviewPanel view={view} stored={stored} dirty={dirty} onReview={onReview} />
            <LessonPlanEditor
              body={body}
              yccd={model.setup.chuDe.yccd}
              edited={[...model.edited, ...changedLessonUnits(stored, body)]}
              disabled={readOnly || isJobRunning(view)}
              figuresDropped={plan.figuresDropped}
              onChange={plan.edit}
            />
          </div>
          <LessonPreview ref={page} view={view} body={plan.settled} />
        </div>
      </div>
      {asking && (
        <EditApprovedDialog
          seq={version.seq}
          confirmLabel="Lưu vào bản nháp mới"
          onCancel={() => setAsking(false)}
          onConfirm={() => {
            setAsking(false);
            // Goes straight to the draft's own save: `save` above has already found no overfull
            // list before it opened this dialog.
            plan.save();
          }}
        />
      )}
    </div>
  );
}

/**
 * The memo is needed for the deferral to settle. A model built anew on each draw would always
 * differ from the deferred one, causing an extra draw each time and a rebuild of the whole printed
 * document.
 */
function LessonPreview({ ref, view, body }: { ref: Ref<HTMLElement>; view: LessonView; body: LessonBody }) {
  // A long plan is set in slices, between which the next key is taken.
  const model = useDeferredValue(useMemo(() => ({ ...view.model, body }), [view.model, body]));
  return (
    <section ref={ref} className="lx-plan__preview" aria-label="Xem trước">
      <h3>Xem trước</h3>
      <LessonPlanSheet model={model} draft={!view.export.clean} />
    </section>
  );
}
