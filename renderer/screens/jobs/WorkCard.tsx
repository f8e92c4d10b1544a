/** The cards of long AI work: before it starts, while it runs and when it has ended. */
import "./WorkCard.css";
import { type ReactNode, useEffect, useState } from "react";
import { AiOrb } from "../../kit/AiOrb.tsx";
import { Button } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { Icon, type IconName } from "../../kit/icons.tsx";
import { durationLabel, parseInstant } from "../../texts/dates.ts";
import type { WorkStep } from "./job-steps.ts";

type WorkTone = "exam" | "deck" | "lesson";

/**
 * The mark in front of a step is only visual, so these words are put after its label for screen
 * readers.
 */
const stepStateWords: Record<WorkStep["state"], string> = { done: "đã xong", on: "đang làm", todo: "chưa làm" };

/**
 * The card of running work. In full it lists the steps and may show a preview; compact, it keeps
 * the head and folds the count of the running step into the status line. Cancelling is left to the
 * caller, which reports it back through `cancelling`.
 */
export function WorkCard({
  tone,
  title,
  status,
  since,
  steps,
  playing,
  cancelling,
  compact = false,
  onCancel,
  preview,
}: {
  tone: WorkTone;
  title: string;
  status: string;
  /**
   * An instant as text; the elapsed time is worked out from it on each tick.
   */
  since: string;
  /**
   * Drawn in the given order and keyed by label, so two steps with one label would clash.
   */
  steps: WorkStep[];
  playing: boolean;
  cancelling: boolean;
  /** The head alone. */
  compact?: boolean;
  onCancel: () => void;
  preview?: ReactNode;
}) {
  // Takes the first step that is under way and has both a note and a progress. The progress is an
  // object, so a count of zero still passes: an exam with 0 of 3 parts written shows "0/3 phần đã
  // viết…" after the status. In the full card this is false, which React draws as nothing.
  const counted = compact && steps.find(({ state, note, progress }) => state === "on" && note && progress);
  return (
    <section className={classes(`lx-work lx-work--${tone}`, compact && "lx-work--compact")} aria-label={title}>
      <header className="lx-work__head">
        <AiOrb size="sm" playing={playing} />
        <div className="lx-work__text">
          <p className="lx-work__title">{title}</p>
          <p className="lx-work__status">
            <span role="status">{status}</span>
            {counted && ` · ${counted.note}`}
          </p>
        </div>
        <Elapsed since={since} />
        <Button variant="secondary" size="sm" busy={cancelling} onClick={onCancel}>
          Huỷ
        </Button>
      </header>
      {!compact && (
        <>
          <ol className="lx-work__steps" aria-label="Các bước">
            {steps.map((step) => (
              <Step key={step.label} {...step} />
            ))}
          </ol>
          {preview && <div className="lx-work__preview">{preview}</div>}
        </>
      )}
      <span className="lx-work__run" aria-hidden="true" />
    </section>
  );
}

/**
 * The bar is left out when `max` is 0, since a progress element needs a maximum above zero. A step
 * without progress shows its label and note alone.
 */
const Step = ({ label, state, note, progress }: WorkStep) => (
  <li className={`lx-work__step lx-work__step--${state}`}>
    <span className="lx-work__mark">{state === "done" && <Icon name="check" size={12} />}</span>
    <div className="lx-work__text">
      <p>
        {label}
        <span className="ui-unseen">, {stepStateWords[state]}</span>
      </p>
      {note && <p className="lx-work__status">{note}</p>}
      {progress && progress.max > 0 && <progress aria-label={label} {...progress} />}
    </div>
  </li>
);

/**
 * Kept apart from the card so that the tick of each second renders this text alone, not the steps
 * and the preview.
 */
function Elapsed({ since }: { since: string }) {
  // `Date.now` is passed uncalled: React calls it once for the first value instead of on every
  // render.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // Each tick reads the clock anew rather than adding a second, so late or skipped ticks do not
    // make the time drift.
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Without this the timer would go on after the card is gone.
    return () => clearInterval(timer);
  }, []);
  return <span className="lx-work__time">{durationLabel(now - parseInstant(since))}</span>;
}

/**
 * The head for work that is not running: a still icon in place of the orb, and no clock or cancel
 * button.
 */
const BadgeHead = ({ icon, title, text }: { icon: IconName; title: string; text: ReactNode }) => (
  <header className="lx-work__head">
    <span className="lx-work__badge">
      <Icon name={icon} size={16} />
    </span>
    <div className="lx-work__text">
      <p className="lx-work__title">{title}</p>
      <p className="lx-work__status">{text}</p>
    </div>
  </header>
);

/** `lock` says why the work cannot start; the start button points at it by `lockId`. */
export const WorkConfirmCard = ({
  tone,
  title,
  note,
  facts,
  lock,
  lockId,
  actions,
}: {
  tone: WorkTone;
  title: string;
  note: ReactNode;
  /**
   * Labels are the keys of the list, so they must differ from one another.
   */
  facts: { label: string; value: ReactNode }[];
  /**
   * Null, undefined and an empty text all draw no paragraph, so an element with `lockId` exists
   * only while there is a reason to show.
   */
  lock?: string | null;
  lockId: string;
  /**
   * The card does not disable these buttons when it is locked; the caller has to do that.
   */
  actions: ReactNode;
}) => (
  <section className={`lx-work lx-work--${tone} lx-work--confirm`} aria-label={title}>
    <BadgeHead icon="sparkle" title={title} text={note} />
    <dl className="lx-work__facts">
      {facts.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
    {lock && (
      <p id={lockId} className="lx-work__lock">
        {lock}
      </p>
    )}
    <div className="lx-work__actions">{actions}</div>
  </section>
);

/**
 * The keys are the outcomes that the card accepts, and each also ends up in a class name. A new
 * outcome therefore needs an icon here and a style of that name.
 */
const outcomeIcons = { done: "check", cancelled: "close", failed: "warning", moved: "history" } as const;

export const WorkOutcomeCard = ({
  tone,
  outcome,
  title,
  summary,
  preview,
  actions,
}: {
  tone: WorkTone;
  outcome: keyof typeof outcomeIcons;
  title: string;
  summary: ReactNode;
  preview?: ReactNode;
  actions?: ReactNode;
}) => (
  <section className={`lx-work lx-work--${tone} lx-work--${outcome}`} aria-label={title}>
    <BadgeHead icon={outcomeIcons[outcome]} title={title} text={summary} />
    {preview && <div className="lx-work__strip">{preview}</div>}
    {actions && <div className="lx-work__actions">{actions}</div>}
  </section>
);

/** Where the work will stand, while it is being written. */
export const WorkLive = ({ tone, hint, children }: { tone: WorkTone; hint?: ReactNode; children: ReactNode }) => (
  <section className={`lx-work-live lx-work-live--${tone}`} aria-label="Xem trước">
    {hint && <p className="lx-work-live__hint">{hint}</p>}
    {children}
  </section>
);
