/**
 * The script inside every deck page; this folder is built into that one script and runs nowhere else. It fills the
 * page's empty sections with their slides, and gives slide scripts and hidden windows the global `LX`.
 */
import type { DeckFrameMode } from "../page-options.ts";
import { listenForClicks, listenForKeys } from "./controls.ts";
import { fmt, svg } from "./drawing.ts";
import { obeyHost } from "./editing.ts";
import { guarded, NO_SLIDE, report, reportUncaught } from "./errors.ts";
import { cleanFragment, noteAuthoredTags } from "./markup.ts";
import { measureSlide, quotedFamily } from "./measure.ts";
import { type DeckMotion, slideMotion } from "./motion.ts";
import { all, fontsLoaded, inFrame, painted } from "./page.ts";
import { prepareForPrint } from "./print.ts";
import { LiveSlide } from "./slide.ts";
import { Stage } from "./stage.ts";
import { addHidingStyle, takeTextBoxes } from "./text-boxes.ts";
import { addTurnButtons } from "./turn-buttons.ts";
import { threeLibrary, View3d, type View3dOptions } from "./view3d.ts";

export interface RuntimeOptions {
  mode: DeckFrameMode;
  start: number;
  /** Only a deck on the layout kit has it. */
  motion?: DeckMotion;
}

const MAX_ASKED_FONTS = 8;

/** Shows the first slide and starts what the mode needs. Settles as `LX.ready` does. */
async function boot(stage: Stage, { mode, start }: RuntimeOptions) {
  stage.fit();
  window.addEventListener("resize", stage.fit);
  const isInteractive = mode === "chieu" || mode === "sua";
  if (isInteractive) listenForKeys(stage, { presenting: mode === "chieu" });
  if (mode === "chieu") addTurnButtons(stage);
  if (mode === "chieu" && inFrame) window.focus();
  if (mode === "sua") obeyHost(stage);
  if (mode === "chup") {
    addHidingStyle();
    Object.assign(window, { lxTextBoxes: (n: number) => takeTextBoxes(stage.slides[n]?.section, stage.scale()) });
  }
  stage.show(start, 0, { enterLater: isInteractive });
  // A slide that is photographed stands still: its picture and its text boxes must show the same moment.
  if (isInteractive) stage.animate();
  await fontsLoaded();
  await painted();
}

/** Settles with the number of pages, also when not all of them could be prepared. */
async function bootForPrint(slides: LiveSlide[], countPages: () => number) {
  await fontsLoaded();
  await prepareForPrint(slides).catch((error) => report(NO_SLIDE, "in", error));
  return countPages();
}

/** `entries` are the slides in the order of the page's sections. */
export function SlideRuntime(options: RuntimeOptions, entries: { html: string }[]) {
  const { mode, motion } = options;
  document.documentElement.classList.add(`lx-mode-${mode}`);

  const element = document.getElementById("lx-stage")!;
  const sections = () => all(element, ":scope > section.lx-slide");
  const slides = sections().map((section, index) => {
    section.prepend(cleanFragment(entries[index]?.html ?? "", { keepForbidden: mode === "do" }));
    return LiveSlide(section);
  });
  if (mode === "sua") noteAuthoredTags(element);
  const stage = Stage(element, slides, mode === "chieu" && motion ? slideMotion(motion) : undefined);

  /** The id of the slide whose script the page is reading. */
  let loading: string | undefined;
  reportUncaught({ loading: () => loading, shown: () => stage.current()?.id });
  listenForClicks();

  // The slides' scripts follow this one, and have all run by then.
  const parsed = new Promise((resolve) => document.addEventListener("DOMContentLoaded", resolve, { once: true }));
  const ready = parsed.then<unknown>(() => {
    loading = undefined;
    return mode === "in" ? bootForPrint(slides, () => sections().length) : boot(stage, options);
  });

  async function finish(n: unknown) {
    await parsed;
    stage.show(n, Number.POSITIVE_INFINITY, { enterLater: false })?.finish();
    await fontsLoaded();
  }

  const LX = Object.freeze({
    define(id: unknown, script: unknown) {
      const slide = slides.find((each) => each.id === String(id));
      if (!slide) return report(NO_SLIDE, "dựng", `không có slide ${id}`);
      if (typeof script !== "function") return;
      guarded(slide.id, "dựng", () => {
        const hooks = script(slide.section, LX, threeLibrary());
        if (typeof hooks === "object" && hooks !== null) slide.hooks = hooks;
      });
    },
    go: stage.go,
    next: stage.next,
    prev: stage.prev,

    async showFinal(n: unknown) {
      await finish(n);
      await painted();
    },

    async check(n: unknown, fonts: unknown) {
      const asked = (Array.isArray(fonts) ? fonts : []).filter((font) => typeof font === "string");
      asked.splice(MAX_ASKED_FONTS);
      // The slide runs as it will in class, so that what fails only there fails here too.
      if (mode === "do") stage.animate();
      try {
        await finish(n);
        await Promise.allSettled(asked.map((font) => document.fonts.load(`16px ${quotedFamily(font)}`)));
        await painted();
      } catch (error) {
        report(stage.slideAt(n)?.id ?? NO_SLIDE, "kiểm tra", error);
      }
      return measureSlide(stage.slideAt(n), asked);
    },

    ready,

    view3d(el: HTMLElement, opts?: View3dOptions) {
      const slide = slides.findIndex(({ section }) => section.contains(el));
      const view = View3d(el, opts ?? {}, { slide, scale: stage.scale });
      slides[slide]?.views.push(view);
      view.resize();
      return view;
    },
    svg,
    fmt,
    scale: stage.scale,

    at(id: unknown) {
      loading = typeof id === "string" ? id : undefined;
    },
  });
  Object.defineProperty(window, "LX", { value: LX, enumerable: true });
}
