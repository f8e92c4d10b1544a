/**
 * How a slide of the layout kit arrives while it is presented. The deck's style chooses the manner once for all slides,
 * which bring no motion of their own. Nothing here changes a slide: every animation ends in the state that it has anyway.
 */
import type { DeckStyle } from "#core/teach/deck-look.ts";
import { all, isMotionReduced, STAGE } from "./page.ts";
import type { SlideChange } from "./stage.ts";

export type DeckMotion = Pick<DeckStyle, "chuyen" | "vao">;

const CHANGE_MS = 420;
const ENTRY_MS = 480;
const MORPH_MS = 660;
/** Between one block of a slide and the next. */
const STAGGER_MS = 70;
const EASING = "cubic-bezier(.2, .7, .2, 1)";

/** Where content comes from. Only `translate` and `scale` move, which leaves a figure's own `transform` alone. */
const ENTRIES = { mo: { opacity: 0 }, len: { opacity: 0, translate: "0 28px" }, khong: undefined };
const PROMINENT_ENTRY = { opacity: 0, scale: 0.85 };

/** The element that two neighbouring slides share, as each of them shows it. */
function sharedElement(from: HTMLElement, to: HTMLElement) {
  for (const now of all(to, "[data-lx-noi]")) {
    const before = all(from, "[data-lx-noi]").find(({ dataset }) => dataset.lxNoi === now.dataset.lxNoi);
    if (before) return { before, now };
  }
  return undefined;
}

/** What puts `now` into the place and size of `before`. */
function morphStart(before: Element, now: Element, scale: number): Keyframe {
  const [a, b] = [before.getBoundingClientRect(), now.getBoundingClientRect()];
  const translate = `${(a.left - b.left) / scale}px ${(a.top - b.top) / scale}px`;
  return { translate, scale: a.height / b.height || 1, transformOrigin: "0 0", transformBox: "fill-box" };
}

export function slideMotion({ chuyen, vao }: DeckMotion): SlideChange {
  let running: Animation[] = [];
  /** The slide that was left, which stays on the stage until the new one has covered it. */
  let leaving: HTMLElement | undefined;

  function play(element: Element, keyframes: Keyframe[], duration: number, delay = 0) {
    const animation = element.animate(keyframes, { duration, delay, easing: EASING, fill: "backwards" });
    running.push(animation);
    return animation;
  }

  function bringContentIn(section: HTMLElement, shared: Element | undefined) {
    const entry = ENTRIES[vao];
    const moves = (element: Element) => !element.matches("[data-buoc]") && !element.contains(shared ?? null);
    const blocks = entry ? all(section, ":scope > .lx-than > *").filter(moves) : [];
    for (const [place, block] of blocks.entries()) {
      play(block, [{ ...entry, offset: 0 }], ENTRY_MS, (place + 1) * STAGGER_MS);
    }
    const prominent = section.querySelector('[data-vao="phong"]');
    if (prominent && moves(prominent)) play(prominent, [{ ...PROMINENT_ENTRY, offset: 0 }], ENTRY_MS, CHANGE_MS / 2);
  }

  return ({ from, to, forward }) => {
    // A teacher who hurries through the deck waits for nothing.
    for (const animation of running) animation.cancel();
    running = [];
    leaving?.classList.remove("lx-roi");
    if (isMotionReduced()) return;
    leaving = from;
    from.classList.add("lx-roi");

    const shared = sharedElement(from, to);
    if (shared) {
      const start = morphStart(shared.before, shared.now, to.getBoundingClientRect().width / STAGE.width);
      play(shared.now, [start, { ...start, translate: "0 0", scale: 1 }], MORPH_MS);
      // A figure comes from outside its frame, which would cut it.
      const frame = shared.now.parentElement?.closest(".lx-khung-hinh");
      if (frame) play(frame, [{ overflow: "visible" }, { overflow: "visible" }], MORPH_MS);
    }
    const pushes = chuyen === "day" && !shared;
    const side = forward ? 100 : -100;
    if (pushes) play(from, [{ translate: `${-side}%` }], CHANGE_MS);
    const arrival = play(to, [{ ...(pushes ? { translate: `${side}%` } : { opacity: 0 }), offset: 0 }], CHANGE_MS);
    arrival.onfinish = () => from.classList.remove("lx-roi");
    if (forward) bringContentIn(to, shared?.now);
  };
}
