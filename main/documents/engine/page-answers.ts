/** The page window runs code over files from anywhere, so none of its answers is believed unchecked. */
import { z } from "zod";
import {
  OCR_IMAGE_MAX_SIDE,
  PAGE_VIEW_MAX_SIDE,
  PageTransform,
  type PageViewImage,
} from "#core/documents/page-image.ts";
import { type GrayImage, longerSide } from "#core/picture/gray.ts";

/**
 * Thrown when the longer side, the transform or the JPEG's length is refused; an unusable size or
 * missing bytes give the plain error of `noImage`.
 */
class PageAnswerOutOfBounds extends Error {
  override name = "PageAnswerOutOfBounds";
  constructor() {
    super("the page window answered out of bounds");
  }
}

/** As a data URL this still fits a `PageImage`. */
const MAX_JPEG_BYTES = 2_990_000;

const Side = z.int().min(1).max(20_000);
/**
 * Loose, so that `gray`, `jpeg` and `transform` survive the parse for the callers of `checkSize`;
 * a plain object schema would strip them.
 */
const Sized = z.looseObject({ width: Side, height: Side });

const noImage = () => new Error("the page window gave no image");

function checkSize(answer: unknown, maxSide: number) {
  const sized = Sized.safeParse(answer).data;
  if (!sized) throw noImage();
  if (longerSide(sized) > maxSide) throw new PageAnswerOutOfBounds();
  return sized;
}

export interface PreparedImage {
  image: GrayImage;
  transform: PageTransform;
}

export function checkOcrAnswer(answer: unknown): PreparedImage {
  const { width, height, gray, transform: given } = checkSize(answer, OCR_IMAGE_MAX_SIDE);
  // One byte for each pixel: 2 by 1 needs 2 bytes, and 2 bytes for 2 by 2 are refused.
  if (!(gray instanceof Uint8Array) || gray.length !== width * height) throw noImage();
  // A missing transform means no quad and no skew. Only undefined takes these defaults; any other
  // value goes on to the schema.
  const { quad = null, skew = 0 } = (given ?? {}) as Partial<PageTransform>;
  const transform = PageTransform.safeParse({ quad, skew }).data;
  if (!transform) throw new PageAnswerOutOfBounds();
  return { image: { width, height, data: gray }, transform };
}

export function checkViewAnswer(answer: unknown): PageViewImage {
  const { width, height, jpeg } = checkSize(answer, PAGE_VIEW_MAX_SIDE);
  if (!(jpeg instanceof Uint8Array)) throw noImage();
  if (jpeg.length > MAX_JPEG_BYTES) throw new PageAnswerOutOfBounds();
  return { width, height, jpeg };
}
