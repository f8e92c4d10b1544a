/**
 * Gives a newly shown heading the focus, so that it is read out, unless the teacher is busy elsewhere. Goes straight to
 * `ref`; the heading has `tabIndex={-1}`. The page does not move: who works far down in a list stays there.
 */
export function focusIfIdle(element: HTMLElement | null) {
  const holder = document.activeElement;
  if (!holder || holder === document.body || !holder.isConnected) element?.focus({ preventScroll: true });
}
