/**
 * Gives a newly shown heading the focus, so that it is read out, unless the teacher is busy elsewhere. Goes straight to
 * `ref`; the heading has `tabIndex={-1}`.
 */
export function focusIfIdle(element: HTMLElement | null) {
  const holder = document.activeElement;
  if (!holder || holder === document.body || !holder.isConnected) element?.focus();
}
