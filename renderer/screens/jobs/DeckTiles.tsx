import "./DeckTiles.css";
import { range } from "#core/base/lists.ts";
import { Icon } from "../../kit/icons.tsx";
import { PaperLines } from "../../kit/LoadingSkeleton.tsx";
import type { DeckWork, SlideTileState } from "./job-steps.ts";

const tileStateWords: Record<SlideTileState, string> = {
  written: "Đã viết",
  writing: "Đang viết",
  waiting: "Chờ viết",
  missed: "Cần xem lại",
};
const ghostTileCount = 8;

/** The slides of a deck as they are written. `settled`: the work is over, and a written slide need not say so. */
export function DeckTiles({
  work,
  onOpen,
  settled = false,
  still = false,
}: {
  work: Pick<DeckWork, "outlined" | "tiles">;
  onOpen?: (n: number) => void;
  settled?: boolean;
  still?: boolean;
}) {
  if (!work.outlined) {
    return (
      <div className="lx-work-deck" aria-hidden="true">
        {range(ghostTileCount).map((n) => (
          <div key={n} className="lx-work-deck__tile lx-work-deck__tile--ghost">
            <PaperLines still={still} />
          </div>
        ))}
      </div>
    );
  }
  return (
    <ol className="lx-work-deck" aria-label="Các slide">
      {work.tiles.map(({ n, title, state }) => {
        const className = `lx-work-deck__tile lx-work-deck__tile--${state}`;
        const isWritten = state === "written";
        const face = (
          <>
            <span className="lx-work-deck__accent" />
            <span className="lx-work-deck__title" title={title}>
              <b>{n}</b> {title}
            </span>
            {state !== "waiting" && <PaperLines still={state !== "writing"} />}
            {!(settled && isWritten) && (
              <span className="lx-work-deck__state">
                {isWritten && <Icon name="check" size={12} />}
                {tileStateWords[state]}
              </span>
            )}
          </>
        );
        return (
          <li key={n}>
            {isWritten && onOpen ? (
              <button
                type="button"
                className={className}
                aria-label={`Xem slide ${n}: ${title}`}
                onClick={() => onOpen(n)}
              >
                {face}
              </button>
            ) : (
              <div className={className}>{face}</div>
            )}
          </li>
        );
      })}
    </ol>
  );
}
