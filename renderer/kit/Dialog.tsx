import { type ReactNode, useId } from "react";
import { Modal } from "./Modal.tsx";

/** A modal in its usual form: a title, a body and a row of buttons. While `blocking`, only its buttons close it. */
export function Dialog({
  title,
  size,
  blocking,
  footer,
  children,
  onClose,
}: {
  title: ReactNode;
  size?: "md" | "lg" | "xl";
  blocking?: boolean;
  footer: ReactNode;
  children: ReactNode;
  onClose: () => void;
}) {
  const titleId = useId();
  return (
    <Modal labelledBy={titleId} size={size} blocking={blocking} onRequestClose={onClose}>
      <h2 id={titleId} className="ui-dialog__title">
        {title}
      </h2>
      <div className="ui-dialog__body">{children}</div>
      <footer className="ui-dialog__footer">{footer}</footer>
    </Modal>
  );
}
