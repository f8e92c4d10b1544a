import "./Spinner.css";
import { classes } from "./classes.ts";

/** Says nothing to a screen reader: what it belongs to does. */
export const Spinner = ({ className }: { className?: string }) => (
  <span className={classes("ui-spinner", className)} aria-hidden="true" />
);
