/** One live slide: its build steps, the hooks of its script and its 3D views. */
import { guarded } from "./errors.ts";
import { editableHtml, markTexts } from "./markup.ts";
import { all, clamp, isMotionReduced } from "./page.ts";
import { makeOptionsFocusable } from "./quiz.ts";
import { drawView, type View3d } from "./view3d.ts";

/** What a slide's script may return. */
interface SlideHooks {
  enter?(): void;
  leave?(): void;
  /** `dt` is in seconds, and at most `MAX_DT`. */
  tick?(dt: number): void;
}

const MAX_STEP = 20;
/** After a stall a motion goes on from where it was, without a jump. */
export const MAX_DT = 0.05;
/** Two seconds, in which the prompts ask every motion to come to its end. */
const FINAL_TICKS = 40;

const stepOf = (element: HTMLElement) => clamp(Number.parseInt(element.dataset.buoc ?? "", 10) || 1, 1, MAX_STEP);

/** `section` holds the authored slide, and no script has touched it yet. */
export function LiveSlide(section: HTMLElement) {
  const { id, classList } = section;
  const stepped = () => all(section, "[data-buoc]");
  let entered = false;
  let tickFailed = false;

  markTexts(section);
  const slide = {
    id,
    section,
    editableHtml: editableHtml(section),
    hooks: {} as SlideHooks,
    views: [] as View3d[],
    step: 0,
    maxStep: Math.max(0, ...stepped().map(stepOf)),

    showStep(step: number) {
      slide.step = clamp(step, 0, slide.maxStep);
      for (const element of stepped()) element.classList.toggle("lx-hien", stepOf(element) <= slide.step);
    },

    resizeViews() {
      for (const view of slide.views) guarded(id, "vẽ 3D", view.resize);
    },

    enter() {
      if (entered) return;
      entered = true;
      slide.resizeViews();
      guarded(id, "mở slide", () => slide.hooks.enter?.());
    },

    leave() {
      classList.remove("lx-on", "lx-cuoi");
      if (!entered) return;
      entered = false;
      guarded(id, "rời slide", () => slide.hooks.leave?.());
    },

    /** One display frame of the shown slide. */
    advance(dt: number) {
      if (!entered) return;
      tick(dt);
      draw(dt);
    },

    /** The state that is measured, printed and photographed: every step shown, every motion at its end. */
    finish() {
      classList.add("lx-cuoi");
      slide.showStep(slide.maxStep);
      slide.enter();
      slide.resizeViews();
      for (let count = 0; count < FINAL_TICKS; count += 1) tick(MAX_DT);
      draw(0);
    },
  };

  function tick(dt: number) {
    if (!tickFailed) tickFailed = !guarded(id, "chạy", () => slide.hooks.tick?.(dt));
  }

  function draw(dt: number) {
    const frozen = isMotionReduced() || classList.contains("lx-cuoi");
    for (const view of slide.views) guarded(id, "vẽ 3D", () => drawView(view, frozen ? 0 : dt));
  }

  slide.showStep(0);
  makeOptionsFocusable(section);
  return slide;
}
export type LiveSlide = ReturnType<typeof LiveSlide>;
