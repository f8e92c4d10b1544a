import "./SuggestionChips.css";
import { useLayoutEffect, useRef, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { inPlace } from "../../kit/in-place.tsx";
import { repeatGuard } from "../../shell/key-guards.ts";
import { useIsTeacherPresent } from "../../shell/presence.ts";
import { OfferText } from "./OfferText.tsx";
import type { Suggestion } from "./suggestions.ts";

/** Slow enough to read and to hit, in pixels a second. */
const SLIDE_SPEED = 28;

/** How many seconds a round takes, of those that the stylesheet knows; null for chips that fit. */
export function slideSeconds(fullWidth: number, visibleWidth: number) {
  if (fullWidth <= visibleWidth + 1) return null;
  const wanted = fullWidth / SLIDE_SPEED;
  return wanted < 37 ? 30 : wanted < 52 ? 45 : wanted < 70 ? 60 : 80;
}

type Chips = { items: Suggestion[]; onPick: (item: Suggestion) => void; placement: "above" | "below" };

/** One line of ready questions. A line that is too long for its place slides by, while somebody is there to read it. */
export const SuggestionChips = (chips: Chips) =>
  chips.items.length > 0 && <ChipLine key={chips.items.map(({ text }) => text).join("\n")} {...chips} />;

function ChipLine({ items, onPick, placement }: Chips) {
  const group = useRef<HTMLFieldSetElement>(null);
  const [seconds, setSeconds] = useState<number | null>(null);
  const isWatched = useIsTeacherPresent();
  useLayoutEffect(() => {
    const line = group.current!;
    const firstSet = line.querySelector<HTMLElement>(".lx-as-suggest__set")!;
    const measure = () => setSeconds(slideSeconds(firstSet.offsetWidth, line.clientWidth));
    measure();
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(measure);
    // The chips change their width when the typeface arrives.
    for (const element of [line, firstSet]) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  const set = (isCopy: boolean) => (
    <div className="lx-as-suggest__set" aria-hidden={isCopy || undefined}>
      {inPlace(items, (item) => (
        <button type="button" tabIndex={isCopy ? -1 : undefined} onKeyDown={repeatGuard} onClick={() => onPick(item)}>
          <OfferText text={item.text} />
        </button>
      ))}
    </div>
  );
  return (
    <fieldset
      ref={group}
      aria-label="Gợi ý"
      className={classes(
        `lx-as-suggest lx-as-suggest--${placement}`,
        seconds !== null && `lx-as-suggest--slide lx-as-suggest--s${seconds}`,
        !isWatched && "lx-as-suggest--resting",
      )}
    >
      <div className="lx-as-suggest__track">
        {set(false)}
        {seconds !== null && set(true)}
      </div>
    </fieldset>
  );
}
