import "./EmptyState.css";
import type { ReactNode } from "react";

/** One sentence, and the next step when there is one. */
export const EmptyState = ({
  picture,
  sentence,
  action,
}: {
  /** Decoration. */
  picture?: ReactNode;
  sentence: ReactNode;
  action?: ReactNode;
}) => (
  <div className="ui-empty">
    {picture}
    <p>{sentence}</p>
    {action}
  </div>
);
