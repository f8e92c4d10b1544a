/*
 * Draws a group of toggle buttons in which the option equal to `value` is shown as pressed. It
 * keeps no state: a click reports the option's value, and the mark moves once the caller passes
 * that value back.
 */
import "./Segmented.css";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";

export const Segmented = <Value extends string>({
  label,
  value,
  options,
  onChange,
}: {
  label: string;
  value: Value;
  options: readonly { value: Value; label: ReactNode }[];
  /**
   * Also called when the option that is already on is clicked.
   */
  onChange: (value: Value) => void;
}) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset would ask for a legend in sight.
  <div className="ui-segmented" role="group" aria-label={label}>
    {options.map((option) => (
      <button
        key={option.value}
        type="button"
        className={classes("ui-segmented__button", option.value === value && "ui-segmented__button--on")}
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
      >
        {option.label}
      </button>
    ))}
  </div>
);
