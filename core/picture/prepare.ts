/** Makes of a scan or a photograph what text recognition reads best: the sheet alone, black on white, its lines level. */

import { clamp } from "../base/numbers.ts";
import type { ImageSize } from "../documents/file-kind.ts";
import { OCR_IMAGE_MAX_SIDE, type PageTransform } from "../documents/page-image.ts";
import { type GrayImage, longerSide, scaledSize, scaleToMaxSide } from "./gray.ts";
import { flattenIllumination, stretchContrast } from "./levels.ts";
import { findPageQuad, isPlausibleQuad, isStraightenableQuad } from "./outline.ts";
import { mapQuad, maskOutsideQuad, type Quad, sidesOf, skewMatchesQuad, warpQuad } from "./quad.ts";
import { acceptSkew, estimateSkew, rotateGray, SKEW_WORK_SIDE } from "./skew.ts";

function cutOutSheet(photo: GrayImage, quad: Quad) {
  const [top = 0, right = 0, bottom = 0, left = 0] = sidesOf(quad).map(({ length }) => length);
  const sheet = { width: (top + bottom) / 2, height: (left + right) / 2 };
  const { width, height } = scaledSize(sheet, Math.min(1, OCR_IMAGE_MAX_SIDE / longerSide(sheet)));
  return warpQuad(photo, quad, width, height);
}

/** The slope of what lies within an outline, so that the desk has no say; null when the outline's edges disagree. */
function skewWithin(page: GrayImage, outline: Quad, foundIn: ImageSize) {
  const skew = acceptSkew(estimateSkew(maskOutsideQuad(scaleToMaxSide(page, SKEW_WORK_SIDE), outline, foundIn)));
  return skewMatchesQuad(outline, skew) ? skew : null;
}

/** Only a `photo` is searched for a sheet with something around it. */
export function preparePageImage(input: GrayImage, photo: boolean): { image: GrayImage; transform: PageTransform } {
  const found = photo ? findPageQuad(input) : null;
  const cut = found && isStraightenableQuad(found) ? found.quad : null;
  const outline = found && !cut && isPlausibleQuad(found) ? found.quad : null;

  const sheet = cut ? cutOutSheet(input, cut) : scaleToMaxSide(input, OCR_IMAGE_MAX_SIDE);
  const page = stretchContrast(flattenIllumination(sheet));
  const skew = (outline && skewWithin(page, outline, input)) ?? acceptSkew(estimateSkew(page));
  const quad = cut && mapQuad(cut, ([x, y]) => [clamp(x / input.width), clamp(y / input.height)]);
  return { image: rotateGray(page, skew), transform: { quad, skew } };
}
