import "./Field.css";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";

export type FieldProps = {
  label: ReactNode;
  hint?: ReactNode;
  /** Why the field cannot take what it was given. It comes into sight, and is read aloud. */
  notice?: string | null;
  error?: boolean;
  required?: boolean;
};

/** To keep the label for screen readers only, pass it as `<span className="ui-unseen">`. */
export const Field = ({
  label,
  hint,
  error = false,
  required = false,
  controlId,
  notice,
  children,
}: FieldProps & { controlId: string; children?: ReactNode }) => (
  <div className="ui-field">
    <label className="ui-field__label" htmlFor={controlId}>
      {label}
      {required && <span aria-hidden="true"> *</span>}
    </label>
    {children}
    <FieldNotice controlId={controlId} notice={notice} />
    {hint && (
      <div id={hintId(controlId)} className={classes("ui-field__hint", error && "ui-field__hint--error")}>
        {hint}
      </div>
    )}
  </div>
);

export const FieldNotice = ({ controlId, notice }: Pick<FieldProps, "notice"> & { controlId: string }) =>
  notice && (
    <div ref={reveal} id={noticeId(controlId)} role="alert" className="ui-field__notice">
      {notice}
    </div>
  );

const reveal = (notice: HTMLElement | null) => void notice?.scrollIntoView?.({ block: "nearest" });

const noticeId = (controlId: string) => `${controlId}-notice`;
const hintId = (controlId: string) => `${controlId}-hint`;

/** What the control inside a `Field` says about itself. */
export const fieldAttributes = (controlId: string, { hint, notice, error, required }: FieldProps) => ({
  id: controlId,
  "aria-invalid": error || undefined,
  "aria-required": required || undefined,
  "aria-describedby": notice ? noticeId(controlId) : hint ? hintId(controlId) : undefined,
});
