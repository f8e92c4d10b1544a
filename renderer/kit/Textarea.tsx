import { type ComponentProps, useId } from "react";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";
import { useCutNotice } from "./use-cut-notice.ts";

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
  const notice = useCutNotice(controlId, rest.value, rest.maxLength);
  return (
    <Field {...field} controlId={controlId} notice={notice}>
      <textarea
        {...fieldAttributes(controlId, field)}
        {...rest}
        className={classes("ui-textarea", error && "ui-textarea--error", className)}
      />
    </Field>
  );
}
