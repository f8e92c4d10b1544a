/** Decides from a picture's header how large it is decoded: no larger than needed, and never beyond what memory holds. */
import { type ImageSize, imageSizeFromHeader, orientedImageSize, sniffFileKind } from "#core/documents/file-kind.ts";
import { OCR_IMAGE_MAX_SIDE, PAGE_VIEW_MAX_SIDE, type PageMode } from "#core/documents/page-image.ts";
import { longerSide, MAX_PICTURE_PIXELS, scaledSize } from "#core/picture/gray.ts";

/** It is no use to ask for this page again. The main process knows the error by its name. */
export class PageRefused extends Error {
  override name = "PageRefused";
}

export const tooLarge = () => new PageRefused("the image is too large to decode");

/** The size is that of a PNG as it is shown, and that of a JPEG as it is stored. */
export interface ImageDecodePlan extends ImageSize {
  type: "png" | "jpeg";
  /** That is the picture's full size. */
  whole: boolean;
}

/** A PNG is unpacked in full before it can be reduced. */
const MAX_PNG_PIXELS = 280_000_000;

const pixelsOf = ({ width, height }: ImageSize) => width * height;

function planPng(size: ImageSize, mode: PageMode): ImageDecodePlan {
  if (pixelsOf(size) > MAX_PNG_PIXELS) throw tooLarge();
  const ocrSide = pixelsOf(size) > MAX_PICTURE_PIXELS ? OCR_IMAGE_MAX_SIDE : Infinity;
  const factor = Math.min(1, (mode === "view" ? PAGE_VIEW_MAX_SIDE : ocrSide) / longerSide(size));
  return { type: "png", ...scaledSize(size, factor), whole: factor === 1 };
}

/** A JPEG can be decoded directly at any number of eighths of its size. */
function planJpeg({ width, height }: ImageSize, mode: PageMode): ImageDecodePlan {
  const fitting = [1, 2, 3, 4, 5, 6, 7, 8]
    .map((eighths) => ({
      width: Math.ceil((width * eighths) / 8),
      height: Math.ceil((height * eighths) / 8),
      whole: eighths === 8,
    }))
    .filter((size) => pixelsOf(size) <= MAX_PICTURE_PIXELS);
  const chosen = fitting.find((size) => mode === "view" && longerSide(size) >= PAGE_VIEW_MAX_SIDE) ?? fitting.at(-1);
  if (!chosen) throw tooLarge();
  return { type: "jpeg", ...chosen };
}

export function planImageDecode(bytes: Uint8Array, mode: PageMode) {
  const kind = sniffFileKind(bytes);
  const size = kind === "png" ? orientedImageSize(bytes, kind) : kind === "jpeg" && imageSizeFromHeader(bytes, kind);
  if (!size) throw new PageRefused("not an image file");
  return kind === "png" ? planPng(size, mode) : planJpeg(size, mode);
}
