/** Five things to try once. The main process ticks them off as the teacher does them, wherever that happens. */
import "./QuickStart.css";
import { useId } from "react";
import { type OnboardingState, QUICK_START_TASKS, type QuickStartTask } from "#core/app/onboarding.ts";
import { useAssistant } from "../../assistant/store.ts";
import { Button } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { Icon } from "../../kit/icons.tsx";
import { Progress } from "../../kit/Progress.tsx";
import { navigate } from "../../shell/navigation.ts";
import { useOnboarding } from "../../shell/onboarding.ts";
import { artifactRoute, projectRoute } from "../../shell/routes.ts";
import { quickStartLabels, onboardingTexts as texts } from "../../texts/onboarding-texts.ts";

/**
 * Without a sample, the task that views it is neither listed nor counted: of five tasks four
 * remain, and those four complete the list.
 */
function quickStartChecklist({ status, quickStart }: OnboardingState, hasSample: boolean) {
  const offered = QUICK_START_TASKS.filter((item) => hasSample || item !== "view_sample_exam");
  const items = offered.map((item) => ({ item, done: quickStart.done.includes(item) }));
  // Counted among the offered items and not from the stored list, which may name the sample's task
  // while there is no sample. The count so stays within the total.
  const done = items.filter(({ done }) => done).length;
  // Stays away until the status is no longer new, once it is hidden, and when nothing is left to
  // do. An empty list is not visible either, as zero is not less than zero, so the ratio below
  // does not divide by zero; two of five make 40.
  return { items, done, visible: status !== "new" && !quickStart.hidden && done < items.length };
}

export function QuickStart({ onCreateProject, onNewExam }: { onCreateProject: () => void; onNewExam: () => void }) {
  const titleId = useId();
  const { view, hideQuickStart } = useOnboarding();
  const requestFocus = useAssistant((store) => store.requestFocus);
  // The hooks above must run in every render, so this return and the next one come after them.
  if (!view) return null;
  const { state, sample } = view;
  const { items, done, visible } = quickStartChecklist(state, sample !== null);
  if (!visible) return null;

  // A click starts a task or leads to its place, and ticks nothing here. The Record type makes a
  // task without an action a compile error.
  const actions: Record<QuickStartTask, () => void> = {
    view_sample_exam() {
      // Narrows the type: without a sample this item is not in the list.
      if (!sample) return;
      const { projectId, examId } = sample;
      navigate(examId ? artifactRoute("exam", projectId, examId) : projectRoute(projectId));
    },
    ask_assistant: requestFocus,
    create_project: onCreateProject,
    first_generation: onNewExam,
    export_pdf: () => navigate({ screen: "projects", params: {} }),
  };

  return (
    <section className="lx-onb-quick" aria-labelledby={titleId}>
      <header>
        <h2 id={titleId}>{texts.quickTitle}</h2>
        <span role="status" aria-label={texts.quickProgress(done, items.length)}>
          {done}/{items.length}
        </span>
        <Progress ratio={String((100 * done) / items.length)} level="ok" />
        <Button variant="ghost" size="sm" onClick={hideQuickStart}>
          {texts.quickHide}
        </Button>
      </header>
      <ul>
        {items.map(({ item, done }) => (
          <li key={item}>
            <Button
              variant="secondary"
              className={classes("lx-onb-quick__item", done && "lx-onb-quick__item--done")}
              onClick={actions[item]}
            >
              <span className="lx-onb-quick__dot">
                {done && <Icon name="check" size={12} label={texts.quickDone} />}
              </span>
              {quickStartLabels[item]}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
