/**
 * A double click does what one click does. Its second half would hit whatever has taken the first one's place: the next
 * row's bin, a "Huỷ", the veil of the dialog that has just opened. So the page does not hear of it, unless it comes down
 * on the same text or field, or on the same control marked `data-repeats`: a pager, a stepper, where every click counts.
 */
const ACTING = 'button, a[href], summary, [role="button"], [role="menuitem"], [role="option"], [role="tab"]';

/** What a press on `target` may be repeated on; null where once is enough. */
function repeatable(target: EventTarget | null) {
  if (!(target instanceof Element)) return null;
  return target.closest("[data-repeats], label") ?? (target.closest(ACTING) ? null : target);
}

export function guardDoubleClicks() {
  let first: Element | null = null;
  let isEcho = false;

  function guard(event: MouseEvent) {
    if (event.type === "mousedown") {
      const pressed = repeatable(event.target);
      if (event.detail < 2) first = pressed;
      isEcho = event.detail >= 2 && (pressed === null || pressed !== first);
    }
    // A click by the keyboard or by a script has no count.
    if (!isEcho || event.detail < 2) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of ["mousedown", "mouseup", "click", "dblclick"] as const) addEventListener(type, guard, true);
}
