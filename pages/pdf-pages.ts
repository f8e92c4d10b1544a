/** Draws the pages of a PDF. One document stays open, since its pages are asked for one after another. */
import { getDocument, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
// Announces the renderer's parser in this page's own scope, so that the renderer starts no worker for it.
import "pdfjs-dist/legacy/build/pdf.worker.mjs";
import { OCR_IMAGE_MAX_SIDE, OCR_RENDER_DPI, PAGE_VIEW_MAX_SIDE, type PageMode } from "#core/documents/page-image.ts";
import { longerSide, MAX_PICTURE_PIXELS, scaledSize } from "#core/picture/gray.ts";
import { whiteCanvas } from "./canvas.ts";

/** No page of this file can be drawn. The main process knows the error by its name. */
class FileUnreadable extends Error {
  override name = "FileUnreadable";
}

const POINTS_PER_INCH = 72;

const scaleFor = (mode: PageMode, points: number) =>
  mode === "view"
    ? PAGE_VIEW_MAX_SIDE / points
    : Math.min(OCR_RENDER_DPI / POINTS_PER_INCH, OCR_IMAGE_MAX_SIDE / points);

/** `assets` are the renderer's decoders, fonts and character maps, each named by its kind, a slash and its file name. */
export function PdfPages(assembleFile: (key: string) => Uint8Array, assets: ReadonlyMap<string, Uint8Array>) {
  let cached: { key: string; document: PDFDocumentProxy } | undefined;

  class PageAssetProvider {
    async fetch({ kind, filename }: { kind: string; filename: string }) {
      const bytes = assets.get(`${kind}/${filename}`);
      if (!bytes) throw new Error(`no ${kind} ${filename}`);
      return bytes;
    }
  }

  const pdfOpenOptions = {
    verbosity: 0,
    BinaryDataFactory: PageAssetProvider,
    wasmUrl: "wasmUrl/",
    standardFontDataUrl: "standardFontDataUrl/",
    cMapUrl: "cMapUrl/",
    isOffscreenCanvasSupported: false,
    canvasMaxAreaInBytes: 4 * MAX_PICTURE_PIXELS,
  };

  async function close() {
    const closing = cached;
    cached = undefined;
    await closing?.document.loadingTask.destroy();
  }

  async function openCachedPdf(key: string) {
    if (cached?.key === key) return cached.document;
    const data = assembleFile(key);
    await close();
    const task = getDocument({ ...pdfOpenOptions, data });
    try {
      cached = { key, document: await task.promise };
      return cached.document;
    } catch {
      await task.destroy();
      throw new FileUnreadable("the PDF renderer cannot open the file");
    }
  }

  return {
    async draw(key: string, pageNo: number, mode: PageMode) {
      const page = await (await openCachedPdf(key)).getPage(pageNo);
      try {
        const viewport = page.getViewport({ scale: scaleFor(mode, longerSide(page.getViewport({ scale: 1 }))) });
        const context = whiteCanvas(scaledSize(viewport, 1), mode);
        await page.render({ canvas: context.canvas, viewport, background: "white" }).promise;
        return context;
      } finally {
        page.cleanup();
      }
    },
    async drop(key: string) {
      if (cached?.key === key) await close();
    },
  };
}
