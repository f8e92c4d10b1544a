import { type ComponentProps, useId } from "react";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";

export function Textarea({
  label,
  hint,
  error,
  required,
  id,
  className,
  ...rest
}: ComponentProps<"textarea"> & FieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  const field = { label, hint, error, required };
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
