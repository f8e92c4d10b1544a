/*
 * The label wraps the input, so the two need no id; `className` goes to the label, the other props
 * to the input.
 */
import "./Checkbox.css";
import type { ComponentProps, ReactNode } from "react";
import { classes } from "./classes.ts";

export const Checkbox = ({ label, className, ...rest }: ComponentProps<"input"> & { label: ReactNode }) => (
  <label className={classes("ui-checkbox", className)}>
    <input {...rest} type="checkbox" />
    <span>{label}</span>
  </label>
);
