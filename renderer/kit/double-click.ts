/**
 * A double click does what one click does. Its second half would hit whatever has taken the first one's place: the next
 * row's bin, a "Huỷ", the veil of the dialog that has just opened. So the page does not hear of it, unless it comes down
 * on the same text or field, or on the same control marked `data-repeats`: a pager, a stepper, where every click counts.
 * Enter, struck twice, likewise presses one button.
 */
const ACTING = 'button, a[href], summary, [role="button"], [role="menuitem"], [role="option"], [role="tab"]';

/** Too short a time to see what the first press has brought, and to mean it. */
const ECHO_MS = 350;
/** The browser counts a new click from 3 pixels away, which an unsteady hand covers. */
const SLIP_PX = 8;

/** What a press on `target` may be repeated on; null where once is enough. */
function repeatable(target: EventTarget | null) {
  if (!(target instanceof Element)) return null;
  return target.closest("[data-repeats], label") ?? (target.closest(ACTING) ? null : target);
}

/** Where the mouse has stood still, the browser's own count holds: it knows the system's speed for a double click. */
function hasSlipped(from: MouseEvent, to: MouseEvent) {
  const distance = Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY);
  return distance > 0 && distance <= SLIP_PX && to.timeStamp - from.timeStamp < ECHO_MS;
}

export function guardDoubleClicks() {
  let first: Element | null = null;
  let lastPress: MouseEvent | undefined;
  let lastKey: KeyboardEvent | undefined;
  let isEcho = false;

  function guard(event: MouseEvent) {
    if (event.type === "mousedown" && event.button === 0) {
      const pressed = repeatable(event.target);
      const isSecond = event.detail >= 2 || (lastPress !== undefined && hasSlipped(lastPress, event));
      if (!isSecond) first = pressed;
      isEcho = isSecond && (pressed === null || pressed !== first);
      [lastPress, lastKey] = [event, undefined];
    }
    // A click by the keyboard or by a script has no count.
    if (!isEcho || event.detail === 0 || event.button !== 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of ["mousedown", "mouseup", "click", "dblclick"] as const) addEventListener(type, guard, true);

  function guardEnter(event: KeyboardEvent) {
    const isSecond = event.key === "Enter" && lastKey?.key === "Enter" && event.timeStamp - lastKey.timeStamp < ECHO_MS;
    if (isSecond && event.target instanceof HTMLButtonElement && !repeatable(event.target)) event.preventDefault();
    else [lastPress, lastKey] = [undefined, event];
  }
  addEventListener("keydown", guardEnter, true);
}
