/** What the tour asks of the page that it lies on. */

/** An anchor nearer than this to the top or the bottom of the window has no room for its ring. */
const EDGE = 12;
/** The second half of a double click comes within this time. */
export const CLICK_GUARD_MS = 400;
export const PRESS_EVENTS = ["pointerdown", "pointerup", "mousedown", "mouseup", "click", "dblclick"] as const;
const MODAL = '[aria-modal="true"]';

/** Only one that can be seen. In a page that is not laid out at all, as in tests, the markup decides. */
export function findTourAnchor(name: string) {
  const hasLayout = (element: Element) => element.getClientRects().length > 0;
  const isVisible = (anchor: Element) =>
    !anchor.closest("[hidden]") && (hasLayout(anchor) || !hasLayout(document.body));
  return [...document.querySelectorAll<HTMLElement>(`[data-tour="${name}"]`)].find(isVisible) ?? null;
}

/** The screen's code or its data is still on its way. */
export const isScreenLoading = () =>
  document.querySelector(".lx-shell__main:empty, .lx-shell__main .ui-loading") !== null;

export function scrollAnchorIntoView(anchor: HTMLElement) {
  const { top, bottom, left, right } = anchor.getBoundingClientRect();
  if (top < EDGE || bottom > innerHeight - EDGE || left < 0 || right > innerWidth)
    anchor.scrollIntoView?.({ block: "center", inline: "nearest" });
}

export const modalAround = (target: EventTarget | null) => (target instanceof Element ? target.closest(MODAL) : null);
export const openModals = () => [...document.querySelectorAll(MODAL)];

export function swallow(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}

/** A double click on the tour's last button must not press what lay under it. */
export function blockClicksBriefly() {
  const block = (event: Event) => modalAround(event.target) ?? swallow(event);
  for (const type of PRESS_EVENTS) document.addEventListener(type, block, true);
  const page = document;
  setTimeout(() => {
    for (const type of PRESS_EVENTS) page.removeEventListener(type, block, true);
  }, CLICK_GUARD_MS);
}

/** Into the top layer, above all that came there before. It leaves when it leaves the page. */
export function bringToTop(element: HTMLElement) {
  if (!("showPopover" in element)) return;
  element.popover = "manual";
  element.togglePopover(false);
  element.showPopover();
}
