/** Light and contrast: tells ink from paper, and makes the paper of a page evenly white. */
import { clamp } from "../base/numbers.ts";
import {
  boxFilter,
  type GrayImage,
  interpolate,
  longerSide,
  mapLevels,
  maxDownsample,
  paintGray,
  WHITE,
} from "./gray.ts";

/** How many pixels have each of the 256 levels. */
export function histogram(data: Uint8Array) {
  const counts = new Float64Array(256);
  for (let at = 0; at < data.length; at++) counts[data[at]!]! += 1;
  return counts;
}

export const sumOf = (values: Float64Array) => values.reduce((sum, value) => sum + value, 0);

/** The first level up to which there are so many pixels. */
function levelReaching(counts: Float64Array, pixels: number) {
  let reached = 0;
  for (let level = 0; level < WHITE; level++) {
    reached += counts[level]!;
    if (reached >= pixels) return level;
  }
  return WHITE;
}

export const percentileLevel = (data: Uint8Array, share: number) => levelReaching(histogram(data), share * data.length);

/** The level that best parts the dark pixels (it and below) from the bright ones, by Otsu's method. */
export function otsuThreshold({ data }: GrayImage) {
  const counts = histogram(data);
  const total = sumOf(counts.map((count, level) => count * level));
  let best = { level: 127, variance: 0 };
  for (let level = 0, dark = 0, darkTotal = 0; level <= WHITE; level++) {
    dark += counts[level]!;
    darkTotal += counts[level]! * level;
    const bright = data.length - dark;
    if (dark === 0 || bright === 0) continue;
    const variance = dark * bright * (darkTotal / dark - (total - darkTotal) / bright) ** 2;
    if (variance > best.variance) best = { level, variance };
  }
  return best.level;
}

/** The paper's brightness is estimated on a grid of about so many cells along the longer side. */
const PAPER_CELLS = 400;
/** In cells: the maximum wipes the ink out, the mean smooths what is left. */
const INK_REMOVAL_RADIUS = 3;
const PAPER_SMOOTHING_RADIUS = 6;
/** What is darker than this share of well-lit paper is a picture, not a shadow, and keeps its tones. */
const DARKEST_PAPER = 0.5;

/** Divides shadows out. */
export function flattenIllumination(image: GrayImage) {
  const cell = Math.max(1, Math.round(longerSide(image) / PAPER_CELLS));
  const inkless = boxFilter(maxDownsample(image, cell), INK_REMOVAL_RADIUS, "max");
  const background = boxFilter(inkless, PAPER_SMOOTHING_RADIUS, "mean");
  const wellLit = Math.max(1, percentileLevel(background.data, 0.95));
  const paper = mapLevels(background, (level) => (level < DARKEST_PAPER * wellLit ? WHITE : level));
  return paintGray(image, (x, y) => {
    const light = interpolate(paper, (x + 0.5) / cell - 0.5, (y + 0.5) / cell - 0.5);
    return Math.min(WHITE, (image.data[y * image.width + x]! * WHITE) / light);
  });
}

/** Ink is darker than the median by twice the paper's own grain, within these bounds. */
const INK_GAP = { min: 24, max: 48 };
/** Shares of the pixels. With scarce ink the darkest hundredth of the page would still be paper. */
const SCARCE_INK = 0.01;
const NO_INK = 0.0001;
/** To stretch fewer levels would make marks of noise. */
const MIN_RANGE = 16;

/** Makes the ink black and the paper white. */
export function stretchContrast(image: GrayImage) {
  const pixels = image.data.length;
  const counts = histogram(image.data);
  const median = levelReaching(counts, pixels / 2);
  const top = levelReaching(counts, 0.99 * pixels);
  const gap = clamp(2 * (top - median), INK_GAP.min, INK_GAP.max);
  const ink = sumOf(counts.subarray(0, Math.max(0, median - gap)));
  if (ink < NO_INK * pixels) return image;
  const dark = levelReaching(counts, ink < SCARCE_INK * pixels ? ink / 10 : SCARCE_INK * pixels);
  return top - dark < MIN_RANGE ? image : mapLevels(image, (level) => ((level - dark) * WHITE) / (top - dark));
}
