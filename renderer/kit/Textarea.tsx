/*
 * Draws a textarea inside a Field, tied together by the caller's `id` or else a generated one.
 */
import { type ComponentProps, useId } from "react";
import { fullFieldText } from "../texts/limit-texts.ts";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";

export function Textarea({
  label,
  hint,
  notice,
  error,
  required,
  id,
  className,
  ...rest
}: ComponentProps<"textarea"> & FieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  // A notice from the caller comes first, even an empty text; otherwise `fullFieldText` works one
  // out from the value and `maxLength`.
  const field = { label, hint, notice: notice ?? fullFieldText(rest.value, rest.maxLength), error, required };
  return (
    <Field {...field} controlId={controlId}>
      <textarea
        {...fieldAttributes(controlId, field)}
        {...rest}
        className={classes("ui-textarea", error && "ui-textarea--error", className)}
      />
    </Field>
  );
}
