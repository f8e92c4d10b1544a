/**
 * The tour's way through its steps. It is "going" while it opens a step's screen and waits for the anchor there, and
 * "shown" once the anchor can be pointed at. A step whose anchor does not come is skipped, and no longer counted.
 */
import type { OnboardingStopPoint } from "#core/app/onboarding.ts";
import { navigate } from "../../../shell/navigation.ts";
import type { TourEndReason } from "../../../shell/onboarding.ts";
import { formatRoute, parseRoute } from "../../../shell/routes.ts";
import { blockClicksBriefly, CLICK_GUARD_MS, findTourAnchor, isScreenLoading, scrollAnchorIntoView } from "./page.ts";
import { type TourRequest, type TourStep, tourStepRoute } from "./steps.ts";

const ANCHOR_WAIT_MS = 2000;
/** A slow machine needs longer for its first exam; while the screen still loads, the wait begins anew so often. */
const MORE_WAITS = 5;

type Direction = 1 | -1;
export type ShownStep = { step: TourStep; number: number; total: number; isFirst: boolean; isLast: boolean };

interface WalkListener {
  onGoing(): void;
  onShown(shown: ShownStep): void;
  onEnd(reason: TourEndReason, step: OnboardingStopPoint): void;
}

const currentRoute = () => formatRoute(parseRoute(location.hash));

export function TourWalk({ steps, sample }: TourRequest, listener: WalkListener) {
  let index = 0;
  let direction: Direction = 1;
  let phase: "going" | "shown" | "ended" = "going";
  let expectedRoute = "";
  let pressedAt = performance.now();
  /** Going has two stages: the wait for the anchor, then one frame in which the page scrolls to it. */
  let wait: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;
  const skipped = new Set<number>();
  const step = () => steps[index]!;
  const anchor = () => (currentRoute() === expectedRoute ? findTourAnchor(step().anchor) : null);

  function goTo(target: number, heading: Direction) {
    index = target;
    direction = heading;
    const route = tourStepRoute(step(), sample);
    if (route === undefined) return skip();
    expectedRoute = route ? formatRoute(route) : currentRoute();
    waitForAnchor();
    if (route && expectedRoute !== currentRoute()) navigate(route);
  }

  function waitForAnchor(waitsLeft = MORE_WAITS) {
    stopWaiting();
    phase = "going";
    listener.onGoing();
    wait = setTimeout(() => {
      if (waitsLeft > 0 && isScreenLoading()) return waitForAnchor(waitsLeft - 1);
      console.info("[Lessora] tour_step_skipped", step().code);
      skip();
    }, ANCHOR_WAIT_MS);
    lookForAnchor();
  }

  function lookForAnchor() {
    const found = anchor();
    if (!found) return;
    stopWaiting();
    skipped.delete(index);
    scrollAnchorIntoView(found);
    frame = requestAnimationFrame(show);
  }

  function stopWaiting() {
    clearTimeout(wait);
    wait = undefined;
    cancelAnimationFrame(frame);
  }

  function show() {
    if (!anchor()) return waitForAnchor();
    phase = "shown";
    const number = index + 1 - [...skipped].filter((at) => at < index).length;
    const total = steps.length - skipped.size;
    listener.onShown({ step: step(), number, total, isFirst: index === 0, isLast: index === steps.length - 1 });
  }

  function skip() {
    skipped.add(index);
    const next = index + direction;
    if (next >= steps.length) finish("done");
    else if (next < 0) goTo(index + 1, 1);
    else goTo(next, direction);
  }

  function stop() {
    stopWaiting();
    phase = "ended";
  }

  function finish(reason: TourEndReason) {
    stop();
    listener.onEnd(reason, step().code);
  }

  function end(reason: TourEndReason) {
    if (phase === "ended") return;
    if (reason === "done" || reason === "skip") blockClicksBriefly();
    finish(reason);
  }

  return {
    start: () => goTo(0, 1),
    end,
    /** Ends it without telling anyone. */
    stop,
    move(delta: Direction) {
      if (phase !== "shown") return;
      pressedAt = performance.now();
      if (index + delta >= steps.length) end("done");
      else if (index + delta >= 0) goTo(index + delta, delta);
    },
    /** To be called whenever the page or the route may have changed. */
    check() {
      if (wait !== undefined) return lookForAnchor();
      if (phase !== "shown") return;
      if (currentRoute() !== expectedRoute) return end("route");
      if (anchor()) return;
      direction = 1;
      waitForAnchor();
    },
    isShown: () => phase === "shown",
    /** A click now is most likely the second half of a double click. */
    wasJustPressed: () => performance.now() - pressedAt <= CLICK_GUARD_MS,
  };
}
export type TourWalk = ReturnType<typeof TourWalk>;
