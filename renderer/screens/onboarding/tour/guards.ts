/** While the tour runs, keys, pointer and focus are its own; what shows that the teacher wants something else ends it. */
import { keepTabInside } from "../../../kit/tab-stops.ts";
import { modalAround, openModals, PRESS_EVENTS, swallow } from "./page.ts";
import type { TourWalk } from "./walk.ts";

/** They would scroll the page from under the ring. */
const INERT_KEYS = ["PageUp", "PageDown", "Home", "End", "ArrowUp", "ArrowDown"];

export interface TourView {
  veil: HTMLElement;
  dialog: HTMLElement;
  focusTitle(): void;
  /** The anchor may have moved. */
  follow(): void;
}

export const hasOtherModal = ({ dialog }: TourView) => openModals().some((modal) => modal !== dialog);

/** Listens until `signal` is aborted. */
export function guardTour(walk: TourWalk, view: TourView, signal: AbortSignal) {
  const isIn = (element: HTMLElement, { target }: Event) => target instanceof Node && element.contains(target);
  const isInOtherModal = (event: Event) => (modalAround(event.target) ?? view.dialog) !== view.dialog;

  function onKey(event: KeyboardEvent) {
    if (isInOtherModal(event)) return;
    const { key } = event;
    if (key === "Escape") {
      swallow(event);
      walk.end("skip");
    } else if (key === "ArrowRight" || key === "ArrowLeft") {
      swallow(event);
      if (!event.repeat) walk.move(key === "ArrowRight" ? 1 : -1);
    } else if (isIn(view.dialog, event)) {
      if (INERT_KEYS.includes(key)) swallow(event);
      if (key === "Tab") keepTabInside(view.dialog, event);
    } else if (key === "Tab" && walk.isShown()) {
      swallow(event);
      view.focusTitle();
    }
  }

  function onPress(event: Event) {
    if (isIn(view.dialog, event)) return;
    if (walk.wasJustPressed()) return swallow(event);
    // The veil stays for the whole click, which would otherwise end on what lies under it.
    const leaves = isIn(view.veil, event) ? event.type === "click" : event.type === "pointerdown" && walk.isShown();
    if (leaves) walk.end("outside");
  }

  function onFocus(event: FocusEvent) {
    if (isInOtherModal(event)) walk.end("modal");
    else if (walk.isShown() && !isIn(view.dialog, event)) view.focusTitle();
  }

  const options = { capture: true, passive: false, signal };
  document.addEventListener("keydown", onKey, options);
  for (const type of PRESS_EVENTS) document.addEventListener(type, onPress, options);
  document.addEventListener("focusin", onFocus, options);
  document.addEventListener("wheel", (event) => isIn(view.dialog, event) || event.preventDefault(), options);
  addEventListener("scroll", view.follow, options);
  addEventListener("resize", view.follow, options);
  addEventListener("hashchange", walk.check, options);

  const observer = new MutationObserver(() => {
    if (hasOtherModal(view)) return walk.end("modal");
    walk.check();
    view.follow();
  });
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ["hidden", "data-tour", "class"],
  });
  signal.addEventListener("abort", () => observer.disconnect());
}
