/**
 * The second half of a double click would press whatever has taken the first one's place: the next row's bin, a "Huỷ",
 * the veil of the dialog that has just opened. So the page does not hear of it, unless it comes down on the same thing,
 * which still looks the same. Enter, struck twice, is heard alike.
 */

/** Too short a time to see what the first press has brought, and to mean it. */
const ECHO_MS = 350;
/** The browser counts a new click from 3 pixels away, which an unsteady hand covers. */
const SLIP_PX = 8;

/** What a press is on, and how that looks. */
function aimOf({ target }: Event) {
  const button = target instanceof Element && target.closest("button, a");
  return button ? [button, button.outerHTML] : [target];
}

export function guardDoubleClicks() {
  let last: MouseEvent | KeyboardEvent | undefined;
  let aim: unknown[] = [];
  let isStray = false;

  const isSoon = ({ timeStamp }: Event) => last !== undefined && timeStamp - last.timeStamp < ECHO_MS;
  const hasSlipped = (from: MouseEvent, to: MouseEvent) =>
    isSoon(to) && Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) <= SLIP_PX;

  function missesAim(press: MouseEvent | KeyboardEvent, isSecond: boolean) {
    const now = aimOf(press);
    if (isSecond && now.some((part, at) => part !== aim[at])) return true;
    [last, aim] = [press, now];
    return false;
  }

  function guard(event: MouseEvent) {
    if (event.button !== 0) return;
    if (event.type === "mousedown")
      isStray = missesAim(event, event.detail >= 2 || (last instanceof MouseEvent && hasSlipped(last, event)));
    // A click by the keyboard or by a script has no count.
    if (!isStray || event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of ["mousedown", "mouseup", "click", "dblclick"] as const) addEventListener(type, guard, true);

  function guardEnter(event: KeyboardEvent) {
    const isSecond = last instanceof KeyboardEvent && last.key === "Enter" && event.key === "Enter" && isSoon(event);
    if (missesAim(event, isSecond)) event.preventDefault();
  }
  addEventListener("keydown", guardEnter, true);
}
