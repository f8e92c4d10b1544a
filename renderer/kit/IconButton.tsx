import "./IconButton.css";
import type { ComponentProps } from "react";
import { classes } from "./classes.ts";
import { Icon, type IconName } from "./icons.tsx";

/** Its label is read aloud and shown as a tooltip. */
export const IconButton = ({
  icon,
  label,
  type = "button",
  className,
  ...rest
}: ComponentProps<"button"> & { icon: IconName; label: string }) => (
  <button title={label} {...rest} type={type} className={classes("ui-icon-btn", className)} aria-label={label}>
    <Icon name={icon} size={18} />
  </button>
);
