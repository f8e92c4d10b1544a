/*
 * Puts a question with two buttons into a `Modal`, with room for more content and an error above
 * them. It holds no state of its own: the caller sets `busy` while the work runs, passes a failure
 * as `error`, and removes the dialog, since neither callback closes it here.
 */
import { type KeyboardEventHandler, type ReactNode, useId } from "react";
import { Banner } from "./Banner.tsx";
import { Button } from "./Button.tsx";
import { Modal } from "./Modal.tsx";

/** While busy it cannot be closed. */
export function ConfirmDialog({
  title,
  message,
  confirmLabel,
  cancelLabel = "Huỷ",
  tone = "default",
  busy = false,
  error = null,
  confirmDisabled = false,
  children,
  onConfirmKeyDown,
  onConfirm,
  onCancel,
}: {
  title: ReactNode;
  message: ReactNode;
  confirmLabel: ReactNode;
  cancelLabel?: ReactNode;
  tone?: "default" | "danger";
  busy?: boolean;
  error?: ReactNode;
  /**
   * Truly disables the button, whereas `busy` leaves it focusable and drops its clicks.
   */
  confirmDisabled?: boolean;
  children?: ReactNode;
  /**
   * Still called while busy, as `Button` holds back clicks only.
   */
  onConfirmKeyDown?: KeyboardEventHandler<HTMLButtonElement>;
  onConfirm: () => void;
  onCancel: () => void;
}) {
  const id = useId();
  return (
    <Modal
      labelledBy={`${id}-title`}
      describedBy={`${id}-message`}
      onRequestClose={() => {
        // The disabled cancel button stops only its own clicks; a request from the modal has to be
        // refused here.
        if (!busy) onCancel();
      }}
    >
      <h2 id={`${id}-title`} className="ui-dialog__title">
        {title}
      </h2>
      <p id={`${id}-message`} className="ui-dialog__message">
        {message}
      </p>
      {children && <div className="ui-dialog__body">{children}</div>}
      {error !== null && <Banner tone="error">{error}</Banner>}
      <footer className="ui-dialog__footer">
        <Button variant="secondary" disabled={busy} onClick={onCancel}>
          {cancelLabel}
        </Button>
        <Button
          variant={tone === "danger" ? "danger" : "primary"}
          busy={busy}
          disabled={confirmDisabled}
          onKeyDown={onConfirmKeyDown}
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
      </footer>
    </Modal>
  );
}
