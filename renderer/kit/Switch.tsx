/*
 * Draws a switch without state of its own: a click reports the opposite of `checked`, and the
 * caller has to pass it back.
 */
import "./Switch.css";
import { classes } from "./classes.ts";

export const Switch = ({
  checked,
  onChange,
  label,
  disabled = false,
  busy = false,
  size = "sm",
}: {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: string;
  disabled?: boolean;
  /**
   * Ignores clicks but, unlike `disabled`, leaves the button able to hold the focus.
   */
  busy?: boolean;
  size?: "sm" | "lg";
}) => (
  <button
    type="button"
    role="switch"
    className={classes("ui-switch", `ui-switch--${size}`, checked && "ui-switch--on")}
    aria-checked={checked}
    aria-label={label}
    disabled={disabled}
    aria-disabled={busy || undefined}
    aria-busy={busy || undefined}
    onClick={() => {
      if (!busy) onChange(!checked);
    }}
  />
);
