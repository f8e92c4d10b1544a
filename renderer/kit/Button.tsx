import "./Button.css";
import type { ComponentProps } from "react";
import { classes } from "./classes.ts";
import { Icon, type IconName } from "./icons.tsx";
import { Spinner } from "./Spinner.tsx";

/**
 * While it is busy, or `aria-disabled` is true, it ignores clicks but can still hold the focus. Prefer that to `disabled`
 * wherever the teacher may be standing on the button when it stops working.
 */
export function Button({
  variant = "primary",
  size = "md",
  busy = false,
  leftIcon,
  type = "button",
  disabled,
  "aria-disabled": ariaDisabled,
  onClick,
  className,
  children,
  ...rest
}: ComponentProps<"button"> & {
  variant?: "primary" | "secondary" | "ghost" | "danger";
  size?: "sm" | "md" | "lg";
  busy?: boolean;
  leftIcon?: IconName;
}) {
  const blocked = busy || ariaDisabled === true || ariaDisabled === "true";
  return (
    <button
      {...rest}
      type={type}
      className={classes("ui-btn", `ui-btn--${variant}`, `ui-btn--${size}`, busy && "ui-btn--busy", className)}
      disabled={disabled === true}
      aria-disabled={blocked || undefined}
      aria-busy={busy || undefined}
      onClick={(event) => (blocked ? event.preventDefault() : onClick?.(event))}
    >
      {busy && <Spinner className={leftIcon ? undefined : "ui-btn__cover"} />}
      {!busy && leftIcon && <Icon name={leftIcon} size={16} />}
      <span className="ui-btn__label">{children}</span>
    </button>
  );
}
