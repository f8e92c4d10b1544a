/*
 * Joins an input to a `Field` through one id: the field draws the label, hint and notice, and
 * `fieldAttributes` points the input at them.
 */
import { type ComponentProps, useId } from "react";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";
import { useCutNotice } from "./use-cut-notice.ts";

export function Input({
  label,
  hint,
  notice,
  error,
  required,
  id,
  className,
  ...rest
}: ComponentProps<"input"> & FieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  const cut = useCutNotice(controlId, rest.value, rest.maxLength);
  // The caller's notice wins over the cut notice. Both uses below share this object, so
  // `aria-describedby` matches what is shown.
  const field = { label, hint, notice: notice ?? cut, error, required };
  return (
    <Field {...field} controlId={controlId}>
      <input
        {...fieldAttributes(controlId, field)}
        {...rest}
        className={classes("ui-input", error && "ui-input--error", className)}
      />
    </Field>
  );
}
