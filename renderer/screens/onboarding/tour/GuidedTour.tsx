/** The tour as it is seen: a veil with an opening around the anchor, and a small dialog beside it. */
import "./GuidedTour.css";
import { useEffectEvent, useId, useLayoutEffect, useRef, useState } from "react";
import type { OnboardingStopPoint } from "#core/app/onboarding.ts";
import { useAssistant } from "../../../assistant/store.ts";
import { Button } from "../../../kit/Button.tsx";
import { repeatGuard } from "../../../shell/key-guards.ts";
import type { TourEndReason } from "../../../shell/onboarding.ts";
import { tourTexts } from "../../../texts/tour-texts.ts";
import { guardTour, hasOtherModal, type TourView } from "./guards.ts";
import { bringToTop, findTourAnchor, scrollAnchorIntoView } from "./page.ts";
import { placeDialog } from "./placement.ts";
import type { TourRequest, TourStep } from "./steps.ts";
import { type ShownStep, TourWalk } from "./walk.ts";

/**
 * The walk decides which step is due, and this component only draws it. The walk reports a step
 * through onShown, the state change renders the dialog, and the second layout effect then places
 * and focuses it. Buttons, keys and page changes go back to the walk, so no step is changed here
 * directly.
 */
export function GuidedTour({
  tour,
  onEnd,
}: {
  tour: TourRequest;
  onEnd: (reason: TourEndReason, step: OnboardingStopPoint) => void;
}) {
  const id = useId();
  const panel = useAssistant((store) => store.panel);
  const setPanel = useAssistant((store) => store.setPanel);
  const veil = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLDivElement>(null);
  const title = useRef<HTMLHeadingElement>(null);
  const walk = useRef<TourWalk>(null);
  const [shown, setShown] = useState<ShownStep | null>(null);

  // Without preventScroll the browser might scroll to the title and move the page under the ring.
  const focusTitle = () => title.current?.focus({ preventScroll: true });
  // The walk's effect runs once for each tour, so a plain closure made there would keep the first
  // value of shown, which is null. The effect event reads the latest one.
  const point = useEffectEvent(() => shown && pointAt(shown.step, veil.current!, dialog.current!));
  const ended = useEffectEvent(onEnd);
  const going = useEffectEvent(() => {
    setShown(null);
    // Expanded, the assistant hides the screen that holds the anchor.
    if (panel === "expanded") setPanel("open");
  });

  // Not a passive effect: a tour that is taken away must stop listening before a new dialog takes the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: one walk for each tour
  useLayoutEffect(() => {
    // Read before the walk starts, because the first shown step moves the focus to its title.
    const focusedBefore = document.activeElement;
    const listening = new AbortController();
    let frame = 0;
    const view: TourView = {
      veil: veil.current!,
      dialog: dialog.current!,
      focusTitle,
      // Scrolling, resizing and page changes can call this many times in one frame. Each call
      // replaces the pending one, so the anchor is measured once for a burst; a frame still
      // pending when the tour ends does nothing.
      follow() {
        cancelAnimationFrame(frame);
        frame = requestAnimationFrame(() => listening.signal.aborted || point());
      },
    };
    const own = TourWalk(tour, {
      onGoing: () => going(),
      onShown: setShown,
      onEnd(reason, step) {
        listening.abort();
        // After the other reasons the teacher has already turned to another dialog, place or
        // screen, and pulling the focus back would disturb that.
        if (reason === "done" || reason === "skip") returnFocus(focusedBefore);
        ended(reason, step);
      },
    });
    walk.current = own;
    bringToTop(view.veil);
    // Must listen before the start: that may open another screen, and hash and page changes are
    // what make the walk look for its anchor again.
    guardTour(own, view, listening.signal);
    if (hasOtherModal(view)) own.end("modal");
    else own.start();
    return () => {
      // Silent, unlike end: no reason is reported when the component is merely taken away.
      own.stop();
      listening.abort();
    };
  }, [tour]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each step that is shown
  useLayoutEffect(() => {
    // The order below matters. The veil goes up first so that the dialog lies above it, and the
    // dialog must be rendered and visible before it is measured, as a hidden one has no size. All
    // this happens before the browser paints.
    if (!shown) return;
    bringToTop(veil.current!);
    bringToTop(dialog.current!);
    point();
    focusTitle();
  }, [shown]);

  const button = { size: "sm", onKeyDown: repeatGuard } as const;
  // Veil, dialog and status line stay in the page between steps: the effect needs both elements
  // before any step is shown, and screen readers announce changes best in a status element that
  // already exists.
  return (
    <>
      <div ref={veil} className="lx-tour__veil" data-open={shown ? "" : undefined} aria-hidden="true">
        <div />
        <div />
        <div className="lx-tour__ring" />
        <div />
        <div />
      </div>
      <div
        ref={dialog}
        className="lx-tour"
        role="dialog"
        aria-modal="true"
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-text`}
        hidden={!shown}
      >
        {shown && (
          <>
            <p className="lx-tour__count">{tourTexts.count(shown.number, shown.total)}</p>
            <h2 ref={title} id={`${id}-title`} tabIndex={-1}>
              {shown.step.title}
            </h2>
            <p id={`${id}-text`} className="lx-tour__text">
              {shown.step.text}
            </p>
            <footer>
              <Button {...button} variant="ghost" onClick={() => walk.current!.end("skip")}>
                {tourTexts.skip}
              </Button>
              {!shown.isFirst && (
                <Button {...button} variant="secondary" onClick={() => walk.current!.move(-1)}>
                  {tourTexts.back}
                </Button>
              )}
              <Button {...button} onClick={() => walk.current!.move(1)}>
                {shown.isLast ? tourTexts.done : tourTexts.next}
              </Button>
            </footer>
          </>
        )}
      </div>
      <p className="ui-unseen" role="status">
        {shown && tourTexts.status(shown.number, shown.total, shown.step.title)}
      </p>
    </>
  );
}

/** Writes what it measures straight to the two elements: it runs in every frame of a scroll. */
function pointAt(step: TourStep, veil: HTMLElement, dialog: HTMLElement) {
  // The anchor can vanish while its step is shown. The last position then stays until the walk has
  // found it again or moved on.
  const anchor = findTourAnchor(step.anchor);
  if (!anchor) return;
  // Comes before measuring, since scrolling moves the box. It does nothing for an anchor already
  // well in view, so following a scroll does not normally start another.
  scrollAnchorIntoView(anchor);
  const box = anchor.getBoundingClientRect();
  for (const measure of ["left", "top", "width", "height"] as const)
    veil.style.setProperty(`--${measure}`, `${box[measure]}px`);
  const size = { width: dialog.offsetWidth, height: dialog.offsetHeight };
  const { left, top } = placeDialog(box, step.side, size, { width: innerWidth, height: innerHeight });
  // Centring can give half pixels: an anchor 33 wide at 700 and a dialog 340 wide give 546.5,
  // written as 547px.
  Object.assign(dialog.style, { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` });
}

/**
 * The body is the active element when nothing has the focus, and the element from before may have
 * left with its screen. In both cases the main heading is tried instead.
 */
function returnFocus(before: Element | null) {
  const isThere = before instanceof HTMLElement && before.isConnected && before !== document.body;
  (isThere ? before : document.querySelector<HTMLElement>(".lx-shell__main h1"))?.focus({ preventScroll: true });
}
