/** Which slide is shown, and how large: the stage of 1600 × 900 px is scaled into the window, never laid out anew. */
import { clamp, nextFrame, postSlide, STAGE } from "./page.ts";
import { type LiveSlide, MAX_DT } from "./slide.ts";

/** Told when one slide has taken the place of another. */
export type SlideChange = (change: { from: HTMLElement; to: HTMLElement; forward: boolean }) => void;

export function Stage(element: HTMLElement, slides: LiveSlide[], onChange?: SlideChange) {
  let index = -1;
  let scale = 1;
  let animating = false;
  const current = () => slides[index];

  /** Slide scripts and the host may pass anything as a slide's number. */
  const safeIndex = (n: unknown) => clamp(Math.floor(Number(n)) || 0, 0, slides.length - 1);

  function show(n: unknown, step: number, { enterLater = true } = {}) {
    const target = safeIndex(n);
    const [before, slide] = [current(), slides[target]];
    if (!slide) return undefined;
    const forward = target > index;
    if (slide !== before) {
      before?.leave();
      index = target;
      slide.section.classList.add("lx-on");
      postSlide(index);
      if (enterLater) nextFrame().then(() => current() === slide && slide.enter());
    }
    slide.showStep(step);
    if (before && slide !== before) onChange?.({ from: before.section, to: slide.section, forward });
    return slide;
  }

  return {
    slides,
    current,
    show,
    index: () => index,
    scale: () => scale,
    slideAt: (n: unknown) => slides[safeIndex(n)],
    go: (n: unknown) => void show(n, 0),

    next() {
      const slide = current();
      if (slide && slide.step < slide.maxStep) slide.showStep(slide.step + 1);
      else if (index < slides.length - 1) show(index + 1, 0);
    },

    prev() {
      const slide = current();
      if (slide && slide.step > 0) slide.showStep(slide.step - 1);
      else if (index > 0) show(index - 1, Number.POSITIVE_INFINITY);
    },

    /** Centres the stage in the window, as large as it fits. */
    fit() {
      const { clientWidth, clientHeight } = document.documentElement;
      const [width, height] = [clientWidth || innerWidth || STAGE.width, clientHeight || innerHeight || STAGE.height];
      scale = Math.min(width / STAGE.width, height / STAGE.height);
      const [x, y] = [(-STAGE.width / 2) * scale, (-STAGE.height / 2) * scale];
      element.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
      current()?.resizeViews();
    },

    /** Starts the page's one animation loop, which drives the shown slide alone. */
    animate() {
      if (animating) return;
      animating = true;
      let last: number | undefined;
      requestAnimationFrame(function frame(now) {
        requestAnimationFrame(frame);
        current()?.advance(clamp((now - (last ?? now)) / 1000, 0, MAX_DT));
        last = now;
      });
    },
  };
}
export type Stage = ReturnType<typeof Stage>;
