/*
 * Renders native radio buttons whose choice is held by the caller. An input is checked when its
 * option equals `value`, and a change only reports the option through `onChange`, so the mark
 * stays put until the caller passes the new value back.
 */
import "./ChoiceGroup.css";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";

/** One of a few, all in sight. Without a value nothing is chosen yet. */
export const ChoiceGroup = <Value extends string>({
  legend,
  name,
  value,
  options,
  onChange,
  required = false,
  disabled = false,
  autoFocus = false,
}: {
  legend: ReactNode;
  /**
   * Must differ from that of other groups in the same form, or the browser joins them into one.
   */
  name: string;
  value: Value | null | undefined;
  /**
   * The values double as React keys, so they must be unique.
   */
  options: readonly { value: Value; label: ReactNode; disabled?: boolean }[];
  onChange: (value: Value) => void;
  required?: boolean;
  disabled?: boolean;
  /**
   * Reaches only the chosen option: without a `value`, no radio takes the focus.
   */
  autoFocus?: boolean;
}) => (
  <fieldset className="ui-choice-group" disabled={disabled}>
    <legend className="ui-choice-group__legend">
      {legend}
      {required && <span aria-hidden="true"> *</span>}
    </legend>
    <div className="ui-choice-group__options">
      {options.map((option) => (
        <label
          key={option.value}
          className={classes(
            "ui-choice",
            option.value === value && "ui-choice--on",
            (disabled || option.disabled) && "ui-choice--disabled",
          )}
        >
          <input
            type="radio"
            name={name}
            value={option.value}
            checked={option.value === value}
            // biome-ignore lint/a11y/noAutofocus: for a dialog whose fields arrive after it has opened
            autoFocus={autoFocus && option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
    </div>
  </fieldset>
);
