import "./Pill.css";
import type { ReactNode } from "react";

export type PillTone = "good" | "warn" | "crit" | "info" | "neutral" | "brand" | "teal" | "coral" | "dark";

/** One word on the state or the kind of what it stands beside. */
export const Pill = ({ tone, children, title }: { tone: PillTone; children?: ReactNode; title?: string }) => (
  <span className={`ui-pill ui-pill--${tone}`} title={title}>
    <span className="ui-pill__dot" aria-hidden="true" />
    {children}
  </span>
);
