/**
 * A page that went through a messenger has so few pixels that a tone mark gets two or three of them. Recognition reads
 * it far better enlarged; print that is large enough only gains noise by that.
 */
import { OCR_IMAGE_MAX_SIDE } from "../documents/page-image.ts";
import { type GrayImage, longerSide, resizeGray } from "./gray.ts";
import { otsuThreshold } from "./levels.ts";

/** In pixels, from the top of a line's ink to its bottom. Anything lower than the first is a rule or a speck. */
const MIN_LINE_HEIGHT = 5;
const SMALL_LINE_HEIGHT = 20;
const ENLARGEMENT = 2;
/** Lines are measured in upright strips, so that a frame or a second column spoils only its own. */
const STRIPS = 8;

/** The median over a page whose lines are level; undefined without any. */
function lineHeight(page: GrayImage) {
  const threshold = otsuThreshold(page);
  const stripWidth = Math.floor(page.width / STRIPS);
  const heights: number[] = [];
  for (let strip = 0; strip < STRIPS; strip++) {
    for (let y = 0, inked = 0; y < page.height; y++) {
      const start = y * page.width + strip * stripWidth;
      const hasInk = page.data.subarray(start, start + stripWidth).some((level) => level <= threshold);
      if (!hasInk && inked >= MIN_LINE_HEIGHT) heights.push(inked);
      inked = hasInk ? inked + 1 : 0;
    }
  }
  return heights.sort((a, b) => a - b)[heights.length >> 1];
}

export function enlargeSmallPrint(page: GrayImage) {
  if (longerSide(page) * ENLARGEMENT > OCR_IMAGE_MAX_SIDE) return page;
  const height = lineHeight(page);
  if (height === undefined || height >= SMALL_LINE_HEIGHT) return page;
  return resizeGray(page, page.width * ENLARGEMENT, page.height * ENLARGEMENT);
}
