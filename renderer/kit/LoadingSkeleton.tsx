import "./LoadingSkeleton.css";
import { range } from "#core/base/lists.ts";
import { classes } from "./classes.ts";

const blockCounts = { answer: 1, questions: 3, lesson: 3, slides: 4 };

/** The outline of what the AI is writing. Says nothing to a screen reader: the status beside it does. */
export const LoadingSkeleton = ({ kind }: { kind: keyof typeof blockCounts }) => (
  <div className={`lx-skeleton lx-skeleton--${kind}`} aria-hidden="true">
    {range(blockCounts[kind]).map((block) => (
      <div key={block} className="lx-skeleton__block">
        <PaperLines />
        {kind === "questions" && (
          <div className="lx-skeleton__options">
            {range(4).map((option) => (
              <span key={option} className="lx-line lx-line--shine" />
            ))}
          </div>
        )}
      </div>
    ))}
  </div>
);

/** Two lines of a text that is not written yet. */
export function PaperLines({ still = false }: { still?: boolean }) {
  const line = classes("lx-line", !still && "lx-line--shine");
  return (
    <span className="lx-lines" aria-hidden="true">
      <span className={line} />
      <span className={line} />
    </span>
  );
}
