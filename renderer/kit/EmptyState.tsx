import "./EmptyState.css";
import type { ReactNode } from "react";

/** One sentence, and the next step when there is one. */
export const EmptyState = ({ sentence, action }: { sentence: ReactNode; action?: ReactNode }) => (
  <div className="ui-empty">
    <p>{sentence}</p>
    {action}
  </div>
);
