/*
 * Draws a native select inside a Field. The label, hint, error and required mark go both to Field
 * and, through `fieldAttributes`, to the control; all other select props pass straight through.
 */
import { type ComponentProps, useId } from "react";
import { classes } from "./classes.ts";
import { Field, type FieldProps, fieldAttributes } from "./Field.tsx";
import { Icon } from "./icons.tsx";

type SelectOption = { value: string; label: string; disabled?: boolean };

export function Select({
  label,
  options,
  hint,
  error,
  required,
  id,
  className,
  ...rest
}: ComponentProps<"select"> & Omit<FieldProps, "notice"> & { options: readonly SelectOption[] }) {
  // The hook has to run on every drawing, even when the caller's `id` wins. Field and control must
  // get the same id.
  const ownId = useId();
  const controlId = id ?? ownId;
  const field = { label, hint, error, required };
  return (
    <Field {...field} controlId={controlId}>
      <div className="ui-select-wrap">
        <select
          {...fieldAttributes(controlId, field)}
          {...rest}
          className={classes("ui-select", error && "ui-select--error", className)}
        >
          {options.map((option) => (
            <option key={option.value} value={option.value} disabled={option.disabled}>
              {option.label}
            </option>
          ))}
        </select>
        <Icon name="chevron-right" size={14} />
      </div>
    </Field>
  );
}
