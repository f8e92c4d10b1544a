/** Checking and exporting slides, against the least that a hidden window must do for the same page. */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { MAX_SLIDES } from "#core/teach/deck-model.ts";
import type { Slide } from "#core/teach/slide.ts";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { PrintAssets } from "#main/export/print-assets.ts";
import { SlideChecker } from "#main/teach/slides/checker.ts";
import { deckExportBytes } from "#main/teach/slides/export-bytes.ts";
import { deckPage } from "#main/teach/slides/page.ts";
import type { DeckFrameMode } from "#main/teach/slides/page-options.ts";
import { textBoxScript } from "#main/teach/slides/page-scripts.ts";
import { openDeckCheckWindow } from "#main/windows/deck-check-window.ts";
import { PrintServices } from "#main/windows/print-services.ts";
import { sampleDeck } from "../backend/answers/deck/sample.ts";
import { buildPages } from "../prepare.ts";
import type { Row, Run } from "./row.ts";

const assets = PrintAssets({ isPackaged: false }).deckAssets;
const sample = sampleDeck();
const appearance = { look: sample.giaoDien, template: null };

/**
 * The first slide whose script mentions THREE stands for the 3D slides. The sample must contain
 * one.
 */
const scene = sample.slides.find(({ js }) => js.includes("THREE"))!;
const flat = sample.slides.filter((slide) => slide !== scene);
/**
 * The first of the other slides that has a script, so the checking row does not measure a page
 * without one.
 */
const plot = flat.find(({ js }) => js !== "")!;
/**
 * Every sixth slide is the 3D one: 0, 6, … 54 make ten of 60. The others take turns by their
 * position. The new id comes after the spread and replaces the sample's, as repeated slides would
 * otherwise share one.
 */
const sixty = Array.from({ length: MAX_SLIDES }, (_, at) => ({
  ...(at % 6 === 0 ? scene : flat[at % flat.length]!),
  id: `s${1000 + at}`,
}));

let folder: string;
let windows: HiddenWindows;
const barePage = () => join(folder, "bare.html");

/**
 * Gives a row its setup and teardown, to be spread into it. Nothing is made when the module loads.
 * The folder and the windows come with the setup, before the row's first run.
 */
const withPage = (slides: Slide[], mode: DeckFrameMode) => ({
  async setup() {
    buildPages();
    folder = await mkdtemp(join(tmpdir(), "bench-slides-"));
    windows = HiddenWindows({ executable: findBrowser(), profile: join(folder, "hidden") });
    // The page is built and written here, so the baselines only load it.
    await writeFile(barePage(), await deckPage(assets, { ...appearance, slides, mode, start: 0, watermark: false }));
  },
  async teardown() {
    // The browser's profile lies in the folder, so the windows close first.
    await windows.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 });
  },
});

/** The shell prepares its next window afterwards, which must not slow down what is measured next. */
const thenRest =
  (work: () => Promise<unknown>): Run =>
  async (clock) => {
    // The clock needs no start, because time counts from the call of the run. If the work fails,
    // the error passes through and there is no rest.
    await work();
    clock.stop();
    await sleep(500);
  };

export const slideRows: Row[] = [
  {
    name: "checking a slide, against loading the same page in a fresh hidden window",
    aim: 1.5,
    ...withPage([plot], "do"),
    ours: thenRest(() =>
      SlideChecker({ assets, tempDir: folder, open: openDeckCheckWindow(windows.open) }).checkSlide({
        ...appearance,
        slide: plot,
      }),
    ),
    baseline: thenRest(async () => {
      // A new window for each run, destroyed within the measured time.
      const window = await windows.open({ width: 1600, height: 900 });
      await window.loadFile(barePage());
      await window.evaluate("LX.ready");
      window.destroy();
    }),
  },
  {
    name: "60 slides, ten with 3D, to PPTX, against 60 bare captures",
    aim: 1.3,
    ...withPage(sixty, "chup"),
    ours: thenRest(() => {
      // Both sides open their windows through the same browser, so its own start is not what sets
      // them apart.
      const shell = PrintServices({ open: windows.open, textBoxScript });
      // No slide here uses a template, which matches the null in the appearance that the bare page
      // was built with.
      const exporter = deckExportBytes({ shell, assets, cacheDir: folder, templateOf: () => null });
      return exporter.bytes({ ...sample, slides: sixty }, "pptx", { draft: false });
    }),
    baseline: thenRest(async () => {
      // At a scale of 1.2, 1600 × 900 gives captures of 1920 × 1080 pixels.
      const window = await windows.open({ width: 1600, height: 900, scale: 1.2 });
      await window.loadFile(barePage());
      // One window serves all the slides: the page is loaded once, then shows slide 0 to 59 in
      // turn and is captured after each.
      for (const at of sixty.keys()) {
        // With void the expression yields undefined, so no result of the call is sent back from
        // the page.
        await window.evaluate(`void LX.showFinal(${at})`);
        await window.capture();
      }
      window.destroy();
    }),
  },
];
