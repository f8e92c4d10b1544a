import "./LevelBar.css";
import { Fragment } from "react";
import { range, sum } from "#core/base/lists.ts";
import { MUC_DO_LEVELS, MUC_DO_NAMES, type MucDo } from "#core/base/subjects.ts";
import { classes } from "../../kit/classes.ts";

/** One segment for each question, from the easiest level to the hardest, and the same in words. */
export function LevelBar({ counts }: { counts: readonly number[] }) {
  const countOf = (level: MucDo) => counts[level - 1]!;
  return (
    <div className="lx-levels">
      <div
        className={classes("lx-levels__bar", sum(counts) > MOST_SEPARATE && "lx-levels__bar--joined")}
        aria-hidden="true"
      >
        {MUC_DO_LEVELS.flatMap((level) =>
          range(countOf(level)).map((n) => <span key={`${level} ${n}`} className={`lx-level-${level}`} />),
        )}
      </div>
      <p>
        {MUC_DO_LEVELS.map((level) => (
          <Fragment key={level}>
            {level > 1 && " · "}
            <span className={`lx-level-${level}`}>
              {MUC_DO_NAMES[level]} {countOf(level)}
            </span>
          </Fragment>
        ))}
      </p>
    </div>
  );
}

/** More segments than these would be thinner than the gaps between them. */
const MOST_SEPARATE = 50;
