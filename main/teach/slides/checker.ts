/**
 * Runs a slide once in a hidden window before it is stored, and tells what went wrong there. Each check has a window, a
 * process and a file of its own, so a slide that hangs takes no other with it. Checks take turns: side by side they
 * would share a weak machine, and a sound 3D slide would use up its time on the others.
 */
import { DEFAULT_SLIDE_CHECK, SLIDE_CODE_MAX, type Slide, type SlideCheck } from "#core/teach/slide.ts";
import { withPageFile } from "../../export/page-file.ts";
import type { DeckCheckWindow, ShellServices } from "../../host/shell-services.ts";
import { normaliseSlideCheck, SlideCheckReport } from "./check-report.ts";
import { type DeckAssetSource, deckPage } from "./page.ts";
import type { DeckAppearance } from "./page-options.ts";
import { slideCheckScript } from "./page-scripts.ts";

/** For loading, the slide's script and the measurement together; not for waiting until it is the slide's turn. */
const HANG_MS = 8000;
const HUNG = Symbol("hung");

const failed = (reason: string): SlideCheck => ({ ...DEFAULT_SLIDE_CHECK, trangThai: "can_xem", loi: [reason] });
const HUNG_CHECK = { ...failed("Slide chạy quá lâu, có thể bị treo"), treo: true };
export const UNMEASURED_CHECK = failed("Không đo được slide này");

/** The catalogue's fonts travel inside the page; only a template's own can be missing. */
const fontsToProbe = (template: DeckAppearance["template"]) =>
  template ? [...new Set([template.phong.tieuDe.trim(), template.phong.than.trim()])].filter(Boolean) : [];

/** Whatever the page answers; nothing when it fails to. */
async function ask(window: DeckCheckWindow, file: string, script: string) {
  const { promise: late, resolve } = Promise.withResolvers<typeof HUNG>();
  const timer = setTimeout(resolve, HANG_MS, HUNG);
  // A page that did not load well may still answer, and one that does not is unmeasured.
  const ignore = () => undefined;
  const evaluated = window
    .load(file)
    .catch(ignore)
    .then(() => window.evaluate(script))
    .catch(ignore);
  const answer = await Promise.race([evaluated, late]);
  clearTimeout(timer);
  if (answer === HUNG) window.crash();
  window.destroy();
  return answer;
}

interface CheckerNeeds {
  assets: DeckAssetSource;
  tempDir: string;
  open: ShellServices["openDeckCheckWindow"];
}

type CheckRequest = DeckAppearance & { slide: Slide };

export function SlideChecker({ assets, tempDir, open }: CheckerNeeds) {
  let lastCheck: Promise<unknown> = Promise.resolve();

  async function check({ slide, ...appearance }: CheckRequest): Promise<{ check: SlideCheck; html: string }> {
    // A slide that once hung gets another chance.
    const slides = [{ ...slide, kiemTra: DEFAULT_SLIDE_CHECK }];
    const page = await deckPage(assets, { ...appearance, slides, mode: "do", start: 0, watermark: false });
    const script = slideCheckScript(fontsToProbe(appearance.template));
    const answer = await withPageFile(tempDir, "deck-check-", page, async (file) => ask(await open(), file, script));

    const report = SlideCheckReport.safeParse(answer).data;
    if (!report) return { check: answer === HUNG ? HUNG_CHECK : UNMEASURED_CHECK, html: slide.html };
    return {
      check: normaliseSlideCheck(report),
      html: report.html.length <= SLIDE_CODE_MAX ? report.html : slide.html,
    };
  }

  return {
    /** `html` is the slide's own with its editable texts numbered. Throws when there is no page, file or window. */
    checkSlide(request: CheckRequest) {
      const result = lastCheck.then(() => check(request));
      // A failure is its own caller's, not the next one's.
      lastCheck = result.catch(() => {});
      return result;
    },
  };
}
export type SlideChecker = ReturnType<typeof SlideChecker>;
