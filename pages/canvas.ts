/** The canvas that a page is drawn on, and what is made of it: a JPEG for the screen, or a gray image for recognition. */
import type { ImageSize } from "#core/documents/file-kind.ts";
import type { PageMode, PageOcrImage, PageViewImage } from "#core/documents/page-image.ts";
import { type GrayImage, rgbaToGray } from "#core/picture/gray.ts";
import { preparePageImage } from "#core/picture/prepare.ts";
import { enlargeSmallPrint } from "#core/picture/small-print.ts";

const JPEG_QUALITY = 0.85;
/** Pixels are read back so many at a time, so that no second copy of the whole page in colour is made. */
const STRIP_PIXELS = 2 ** 20;

export function whiteCanvas(size: ImageSize, mode: PageMode) {
  const canvas = Object.assign(document.createElement("canvas"), size);
  const context = canvas.getContext("2d", { willReadFrequently: mode === "ocr" })!;
  context.fillStyle = "white";
  context.fillRect(0, 0, size.width, size.height);
  return context;
}

function readCanvasGray(context: CanvasRenderingContext2D): GrayImage {
  const { width, height } = context.canvas;
  const rows = Math.max(1, Math.floor(STRIP_PIXELS / width));
  const data = new Uint8Array(width * height);
  for (let top = 0; top < height; top += rows) {
    data.set(rgbaToGray(context.getImageData(0, top, width, Math.min(rows, height - top)).data), top * width);
  }
  return { width, height, data };
}

async function encodeJpeg(canvas: HTMLCanvasElement) {
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/jpeg", JPEG_QUALITY));
  if (!file) throw new Error("the page could not be encoded");
  return new Uint8Array(await file.arrayBuffer());
}

export async function finishPageCanvas(
  context: CanvasRenderingContext2D,
  mode: PageMode,
  { photo }: { photo: boolean },
): Promise<PageViewImage | PageOcrImage> {
  const { canvas } = context;
  if (mode === "view") return { width: canvas.width, height: canvas.height, jpeg: await encodeJpeg(canvas) };
  const page = readCanvasGray(context);
  // Gives the canvas's memory back before the preparation takes its own.
  Object.assign(canvas, { width: 0, height: 0 });
  const { image: prepared, transform } = preparePageImage(page, photo);
  const image = photo ? enlargeSmallPrint(prepared) : prepared;
  return { width: image.width, height: image.height, gray: image.data, transform };
}
