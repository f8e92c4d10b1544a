/** What every part of the runtime knows of the page that it runs in: its measures, its host and its display frames. */
import type { DeckFrameMessage } from "#core/teach/deck-frame.ts";

export const STAGE = { width: 1600, height: 900 };

/** The template's logo and the draft mark, which the page builder writes into every slide. They are no content. */
export const OVERLAYS = ".lx-logo, .lx-wm";
export const FORMULAS = ".lx-tex, .katex";

export const inFrame = window.parent !== window;

/** The hidden windows show the page at top level, where nobody listens. */
export function post(message: DeckFrameMessage, transfer: Transferable[] = []) {
  if (inFrame) window.parent.postMessage(message, "*", transfer);
}

let trail: MessageChannel | undefined;

/**
 * A message to the host leaves in a later task, and never when the new slide hangs before that. What goes over a port
 * leaves at once, so the first message brings the host one that repeats every number.
 */
export function postSlide(n: number) {
  const isFirst = !trail;
  trail ??= new MessageChannel();
  post({ lx: "slide", n }, isFirst ? [trail.port2] : []);
  trail.port1.postMessage(n);
}

const reducedMotion = matchMedia("(prefers-reduced-motion: reduce)");
export const isMotionReduced = () => reducedMotion.matches;

export const nextFrame = () => new Promise(requestAnimationFrame);

/** What was changed before has been laid out and painted when this settles. */
export async function painted() {
  await nextFrame();
  await nextFrame();
}

/** A font is asked for only when a text is laid out in it. One that fails counts as done. */
export async function fontsLoaded() {
  document.body.getBoundingClientRect();
  await document.fonts.ready.catch(() => {});
}

export const all = <Found extends Element = HTMLElement>(root: ParentNode, selector: string) => [
  ...root.querySelectorAll<Found>(selector),
];

/** The nearest element of a kind around the place where an event happened. */
export const around = ({ target }: Event, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

export const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));
