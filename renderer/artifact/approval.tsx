/** The teacher's decisions in a check dialog: confirming warnings one by one, and approving the version. */
import "./checks.css";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { ArtifactHead, ExportState, ShownVersion } from "#core/artifact/view.ts";
import type { CommandReply } from "#core/base/errors.ts";
import type { GateReport, GateViolation } from "#core/exam/gates.ts";
import { Banner } from "../kit/Banner.tsx";
import { Button } from "../kit/Button.tsx";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Icon } from "../kit/icons.tsx";
import { isFocusLost } from "../shell/focus.ts";
import { keyGuard } from "../shell/key-guards.ts";
import { type ErrorText, useCommandAction } from "../shell/use-command-action.ts";
import { artifactTexts } from "../texts/artifact-texts.ts";
import { dateTimeLabel } from "../texts/dates.ts";

type Judged = {
  artifact: ArtifactHead;
  version: ShownVersion;
  readOnly: boolean;
  gates: Pick<GateReport, "blockingOutsideP10" | "unackedWarnings">;
  export: ExportState;
};

/**
 * A pressed `AckButton` goes with its warning when the next view comes. The one that moves up takes the focus, so that
 * Enter works down the list. `panel` is for the element around them all.
 */
export function useAckFocus(view: Judged) {
  const panel = useRef<HTMLElement>(null);
  // Read from the page at each call, since the buttons come and go with the warnings. `panel` must
  // be mounted by then.
  const ackButtons = () => [...panel.current!.querySelectorAll<HTMLElement>("[data-ack]")];
  /** The place, among its kind, of the button that was pressed last. */
  const pressed = useRef<number | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new view is what takes buttons away
  useEffect(() => {
    // Focus that the user has put elsewhere is left alone. It is moved only when it was lost with
    // the button, or rests on the dialog itself and not on something in it.
    if (!isFocusLost() && !document.activeElement?.matches('[role="dialog"]')) return;
    const buttons = pressed.current === null ? [] : ackButtons();
    // With three buttons and the second pressed, `pressed` is 1; once that one is gone the old
    // third stands at 1 and gets the focus. If the last was pressed, `at(-1)` finds the new last.
    // With no button left, or none pressed, the panel takes it, and for that it must be focusable.
    (buttons[pressed.current ?? 0] ?? buttons.at(-1) ?? panel.current!).focus();
    pressed.current = null;
  }, [view]);

  function notePress() {
    // Call this while the pressed button still has the focus, because it is found by that. When
    // the focus is on none of them, `indexOf` gives -1, which counts as the first place.
    pressed.current = Math.max(0, ackButtons().indexOf(document.activeElement as HTMLElement));
  }
  return { panel, notePress };
}

/**
 * `data-ack` is what `useAckFocus` looks for; without it the focus would not move on to the next
 * warning. `waiting` sets `aria-disabled` and not `disabled`, as a disabled button could not hold
 * the focus.
 */
export const AckButton = ({ busy, waiting, onClick }: { busy: boolean; waiting: boolean; onClick: () => void }) => (
  <Button
    variant="secondary"
    size="sm"
    data-ack
    busy={busy}
    aria-disabled={waiting}
    onKeyDown={keyGuard}
    onClick={onClick}
  >
    Xác nhận
  </Button>
);

/**
 * Generic, so that `text` and `actions` get the caller's own type of violation with all its
 * fields, while the list needs just these four. An acknowledged one is styled as "acked" whatever
 * its level. `key` must be unique in the list.
 */
export const ViolationList = <Violation extends Pick<GateViolation, "key" | "level" | "acked" | "ackedAt">>({
  violations,
  text,
  actions,
}: {
  violations: Violation[];
  text: (violation: Violation) => string;
  actions: (violation: Violation) => ReactNode;
}) => (
  <ul className="lx-violations" aria-label="Vi phạm và cảnh báo">
    {violations.map((violation) => {
      const { key, level, acked, ackedAt } = violation;
      return (
        <li key={key} className={`lx-violations__item lx-violations__item--${acked ? "acked" : level}`}>
          <Icon name={acked ? "check" : "warning"} size={16} />
          <p>
            {text(violation)}
            {acked && ackedAt && <small>{artifactTexts.acked(dateTimeLabel(ackedAt))}</small>}
          </p>
          {actions(violation)}
        </li>
      );
    })}
  </ul>
);

/** `jobLock` says that a job of the artifact is running. */
export function ApproveButton({
  view,
  jobLock,
  errorText,
  approve,
}: {
  view: Judged;
  /**
   * The text to show as the reason while the job runs, or null when there is none.
   */
  jobLock: string | null;
  errorText?: ErrorText;
  approve: () => Promise<CommandReply<unknown>>;
}) {
  const [asking, setAsking] = useState(false);
  const { busy, error, run } = useCommandAction(errorText);
  const reasonId = useId();
  const { blockingOutsideP10, unackedWarnings } = view.gates;
  // Asked before `readOnly`, so an approved version with a clean export shows its banner to
  // readers too. An approved version whose export is not clean shows nothing here. The hooks stand
  // above these returns because React needs them in the same order at every render.
  if (view.version.status === "approved")
    return view.export.clean && <Banner tone="success">{artifactTexts.approvedClean}</Banner>;
  if (view.readOnly) return null;

  async function confirm() {
    // Without a reply the dialog stays open, so that the teacher can try again or cancel.
    const reply = await run(approve);
    if (reply) setAsking(false);
  }

  const isBlocked = blockingOutsideP10 > 0 || unackedWarnings > 0;
  // A running job is named before the open violations. With no job and both counts at 0 this is
  // false, and then neither the note nor the reference to it is set.
  const reason = jobLock ?? (isBlocked && artifactTexts.approveBlocked(blockingOutsideP10, unackedWarnings));
  // Violations disable the button outright; a job only marks it with `aria-disabled`, so it keeps
  // the focus while the job runs.
  return (
    <>
      <div className="lx-check__approve">
        <Button
          leftIcon="check"
          disabled={isBlocked}
          aria-disabled={jobLock !== null}
          aria-describedby={reason ? reasonId : undefined}
          onKeyDown={keyGuard}
          onClick={() => setAsking(true)}
        >
          Duyệt
        </Button>
        {reason && (
          <p id={reasonId} className="lx-check__note">
            {reason}
          </p>
        )}
      </div>
      {error && <Banner tone="error">{error}</Banner>}
      {asking && (
        <ConfirmDialog
          title="Duyệt"
          message={artifactTexts.approveConfirm(`v${view.version.seq}`, view.artifact.title)}
          confirmLabel="Duyệt"
          busy={busy}
          onConfirmKeyDown={keyGuard}
          onConfirm={confirm}
          onCancel={() => setAsking(false)}
        />
      )}
    </>
  );
}
