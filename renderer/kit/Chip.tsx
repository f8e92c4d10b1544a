import "./Chip.css";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";

/** A filter that can be on or off; without `onClick` a plain word in the same shape. */
export function Chip({
  selected = false,
  onClick,
  disabled = false,
  children,
}: {
  selected?: boolean;
  onClick?: () => void;
  disabled?: boolean;
  children?: ReactNode;
}) {
  const className = classes("ui-chip", selected && "ui-chip--on");
  if (!onClick) return <span className={className}>{children}</span>;
  return (
    <button type="button" className={className} aria-pressed={selected} disabled={disabled} onClick={onClick}>
      {children}
    </button>
  );
}
