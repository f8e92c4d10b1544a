/**
 * The hidden page in which the main process has PDF pages and pictures drawn. It reaches neither network nor files:
 * everything is pushed into it as Base64. It expects one call at a time.
 */
import type { PageMode } from "#core/documents/page-image.ts";
import { finishPageCanvas } from "./canvas.ts";
import { decodeImageToCanvas } from "./decode-image.ts";
import { FileChunks, fromBase64 } from "./file-chunks.ts";
import { PdfPages } from "./pdf-pages.ts";

const files = FileChunks();
const assets = new Map<string, Uint8Array>();
const pdf = PdfPages(files.assembleFile, assets);

const lxPages = {
  put: files.put,
  asset(name: string, base64: string) {
    assets.set(name, fromBase64(base64));
  },
  async drop(key: string) {
    files.drop(key);
    await pdf.drop(key);
  },
  renderPdf: async (key: string, pageNo: number, mode: PageMode) =>
    finishPageCanvas(await pdf.draw(key, pageNo, mode), mode, { photo: false }),
  decodeImage: async (key: string, mode: PageMode) =>
    finishPageCanvas(await decodeImageToCanvas(files.assembleFile(key), mode), mode, { photo: true }),
};

Object.assign(globalThis, { lxPages, lxPagesReady: true });
