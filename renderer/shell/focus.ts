/**
 * Gives a newly shown heading the focus, so that it is read out, unless the teacher is busy elsewhere. Goes straight to
 * `ref`; the heading has `tabIndex={-1}`. The page does not move: who works far down in a list stays there.
 */
export function focusIfIdle(element: HTMLElement | null) {
  if (isFocusLost()) element?.focus({ preventScroll: true });
}

export function isFocusLost() {
  const holder = document.activeElement;
  return !holder || holder === document.body || !holder.isConnected;
}

/** While one is open, the keys of the screen behind it rest. */
export const hasOpenDialog = () => document.querySelector('[role="dialog"]') !== null;

/** Asked when a late reply comes: whether the teacher is still on the screen, and so may be taken to another one. */
export function screenStays() {
  const { hash } = location;
  return () => location.hash === hash && !hasOpenDialog();
}

/** The same for the control that she pressed, and for the focus. */
export function focusStays() {
  const pressed = document.activeElement;
  return () => isFocusLost() || document.activeElement === pressed;
}

/** Scrolls no further than it takes to show the element. Goes straight to `ref`. */
export function bringIntoView(element: HTMLElement | null) {
  element?.scrollIntoView?.({ block: "nearest", inline: "nearest" });
}

/** Gives a field the focus, and shows it with its label and its hint. */
export function goToField(control: HTMLElement) {
  control.focus({ preventScroll: true });
  bringIntoView(control.closest(".ui-field"));
}
