/** Prints documents, photographs slides and draws figures, each in a hidden window that is destroyed afterwards. */
import type { ShellServices } from "../host/shell-services.ts";
import { SlideTextBox } from "../host/slide-text-box.ts";
import { type HiddenWindow, isHang, type OpenHiddenWindow } from "./hidden-window.ts";

const PRINT_TIMEOUT_MS = 60_000;
export const printTimeoutText = "Không in được tài liệu: cửa sổ in không phản hồi. Hãy thử xuất lại.";

/** The whole of an operation has this long; what it left running is the caller's to end. */
async function withPrintTimeout<T>(operation: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(printTimeoutText)), PRINT_TIMEOUT_MS);
  });
  try {
    return await Promise.race([operation, late]);
  } finally {
    clearTimeout(timer);
  }
}

/** The size of an A4 sheet, in which a document is laid out before it is printed. */
const SHEET = { width: 794, height: 1123 };
/** A slide, captured at 1920 × 1080. */
const SLIDE = { width: 1600, height: 900, scale: 1.2 };
const MAX_PAGES = 10_000;

const FONTS = "document.fonts.ready.then(() => true)";
const FRAMES = "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(true))))";

const BLANK_IMAGE_PAGE = `<!doctype html><meta charset="utf-8">
<meta http-equiv="content-security-policy" content="default-src 'none'; img-src data:"><body bgcolor="white">`;

/** Shows a slide as it is at its end, with every step revealed. */
const deckExportScript = (slide: number) =>
  `(async () => { await LX.ready; await LX.showFinal(${slide}); document.body.offsetHeight; await ${FONTS}; return ${FRAMES}; })()`;

const pageCount = (value: unknown) =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= MAX_PAGES ? Number(value) : null;

const textBoxes = (value: unknown) =>
  (Array.isArray(value) ? value : []).flatMap((box) => SlideTextBox.safeParse(box).data ?? []);

type Services = Pick<ShellServices, "printToPdf" | "captureSlides" | "rasterizeSvgs">;

/** `textBoxScript` measures the texts of a slide, hides them, and answers a list of `SlideTextBox`. */
export function PrintServices(deps: { open: OpenHiddenWindow; textBoxScript: (slide: number) => string }): Services {
  /** A page may still be busy when its work is done, or hang: it is ended by force, not asked. */
  async function inWindow<T>(size: Parameters<OpenHiddenWindow>[0], work: (window: HiddenWindow) => Promise<T>) {
    let window: HiddenWindow | undefined;
    let late = false;
    const end = () => {
      window?.crash();
      window?.destroy();
    };
    const operation = async () => {
      window = await deps.open(size);
      if (late) end();
      return work(window);
    };
    try {
      return await withPrintTimeout(operation());
    } catch (error) {
      throw isHang(error) ? new Error(printTimeoutText) : error;
    } finally {
      late = true;
      end();
    }
  }

  return {
    printToPdf: (path, { ready } = {}) =>
      inWindow(ready === undefined ? SHEET : SLIDE, async (window) => {
        await window.loadFile(path);
        await window.evaluate(FONTS);
        const pages = ready === undefined ? null : pageCount(await window.evaluate(ready));
        return { pdf: await window.printToPdf(), pages };
      }),

    captureSlides: (path, count) =>
      inWindow(SLIDE, async (window) => {
        await window.loadFile(path);
        await window.evaluate(FONTS);
        const images: Uint8Array[] = [];
        const texts: SlideTextBox[][] = [];
        for (let slide = 0; slide < count; slide += 1) {
          await window.evaluate(deckExportScript(slide));
          texts.push(textBoxes(await window.evaluate(deps.textBoxScript(slide))));
          images.push(await window.capture());
        }
        return { images, texts };
      }),

    async rasterizeSvgs(figures) {
      if (figures.length === 0) return [];
      return inWindow({ ...SLIDE, scale: 2 }, async (window) => {
        await window.loadText(BLANK_IMAGE_PAGE);
        const images: Uint8Array[] = [];
        for (const { svg, w, h } of figures) {
          const size = { width: Math.max(1, Math.round(w)), height: Math.max(1, Math.round(h)) };
          const source = `data:image/svg+xml;base64,${Buffer.from(svg).toString("base64")}`;
          const show = `(async () => {
            const image = new Image(${size.width}, ${size.height});
            image.src = ${JSON.stringify(source)};
            image.style = "position: absolute; left: 0; top: 0";
            document.body.replaceChildren(image);
            await image.decode();
            return ${FRAMES};
          })()`;
          // A figure that cannot be drawn is missing from the export; the others are not.
          const drawn = window.evaluate(show).then(() => window.capture(size));
          images.push(await drawn.catch(() => new Uint8Array()));
        }
        return images;
      });
    },
  };
}
