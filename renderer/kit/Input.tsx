import { type ComponentProps, useId } from "react";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";
import { useCutNotice } from "./use-cut-notice.ts";

export function Input({ label, hint, error, required, id, className, ...rest }: ComponentProps<"input"> & FieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  const field = { label, hint, error, required };
  const notice = useCutNotice(controlId, rest.value, rest.maxLength);
  return (
    <Field {...field} controlId={controlId} notice={notice}>
      <input
        {...fieldAttributes(controlId, field)}
        {...rest}
        className={classes("ui-input", error && "ui-input--error", className)}
      />
    </Field>
  );
}
