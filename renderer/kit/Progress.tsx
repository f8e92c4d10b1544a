import "./Progress.css";

/** A picture of a ratio whose words stand beside it. Without a ratio only the level is known: over, or not. */
export const Progress = ({ ratio, level }: { ratio: string | null; level: "ok" | "near" | "over" }) => (
  <div className="ui-progress" aria-hidden="true">
    <div className={`ui-progress__fill ui-progress__fill--${level}`} style={{ width: `${percent(ratio, level)}%` }} />
  </div>
);

function percent(ratio: string | null, level: string) {
  if (ratio === null) return level === "over" ? 100 : 0;
  const number = Number.parseFloat(ratio);
  return Number.isFinite(number) ? Math.min(100, Math.max(0, number)) : 0;
}
