/**
 * On the full screen the browser itself hears Escape. Where that is refused, the key goes to the frame that has the focus,
 * and a slide that hangs there would swallow it: so a frame keeps the keys only for as long as it answers.
 */
import { DeckFrameMessage } from "#core/teach/deck-frame.ts";

/** A hang is noticed after one to two of these, about when the teacher notices it. Milliseconds. */
const ASK_EVERY = 400;

/** Answers a function that calls it off. */
export function takeKeysWhileSilent(frame: HTMLIFrameElement) {
  let isAsked = false;
  let isTaken = false;
  const timer = setInterval(() => {
    if (document.fullscreenElement) return;
    if (!isAsked) frame.contentWindow?.postMessage({ lx: "hoi" }, "*");
    else if (document.activeElement === frame) {
      frame.blur();
      isTaken = true;
    }
    isAsked = true;
  }, ASK_EVERY);

  function hear({ source, data }: MessageEvent) {
    if (source !== frame.contentWindow || DeckFrameMessage.safeParse(data).data?.lx !== "san-sang") return;
    if (isTaken && document.activeElement === document.body) frame.focus();
    isAsked = isTaken = false;
  }
  addEventListener("message", hear);
  return () => {
    clearInterval(timer);
    removeEventListener("message", hear);
  };
}
