/** Finds by how much the lines of a page slope, and turns the page. Angles are degrees. */
import { OCR_IMAGE_MAX_SIDE } from "../documents/page-image.ts";
import { type GrayImage, paintGray, sampleBilinear, scaleToMaxSide } from "./gray.ts";
import { otsuThreshold, percentileLevel } from "./levels.ts";

/** The longer side at which the slope is measured. */
export const SKEW_WORK_SIDE = 1000;
/** With fewer dark pixels there are no lines to follow; with more than this share, the page is a negative or a picture. */
const MIN_DARK_PIXELS = 200;
const MAX_DARK_SHARE = 0.5;
/** Steps to either side: 10 degrees around level, then half a degree around the best of those. */
const SEARCHES = [
  { steps: 20, step: 0.5 },
  { steps: 10, step: 0.05 },
];
/** Turning blurs a page a little, so it must be worth it. */
const MIN_SKEW = 0.1;
const MIN_CONFIDENCE = 1.05;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

export interface SkewEstimate {
  /** The turn that makes the lines level: negative for lines that fall to the right. */
  angle: number;
  /** How many times sharper the lines stand out at that angle than as they are. */
  confidence: number;
}

/** Seen along its lines, a page's ink piles up in few rows: the angle with the highest piles is the lines' own. */
export function estimateSkew(image: GrayImage): SkewEstimate {
  const work = scaleToMaxSide(image, SKEW_WORK_SIDE);
  const { width, height, data } = work;
  const threshold = otsuThreshold(work);
  const dark: number[] = [];
  for (let at = 0; at < data.length; at++) if (data[at]! <= threshold) dark.push(at);
  if (dark.length < MIN_DARK_PIXELS || dark.length > MAX_DARK_SHARE * data.length) return { angle: 0, confidence: 1 };

  const xs = Int32Array.from(dark, (at) => at % width);
  const ys = Int32Array.from(dark, (at) => at / width);
  function scoreOf(angle: number) {
    const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))];
    const piles = new Int32Array(2 * (width + height) + 1);
    for (let i = 0; i < xs.length; i++) piles[Math.floor(ys[i]! * cos - xs[i]! * sin + 0.5) + width + height]! += 1;
    return piles.reduce((score, pile) => score + pile * pile, 0);
  }

  const baseline = scoreOf(0);
  let best = { angle: 0, score: baseline };
  for (const { steps, step } of SEARCHES) {
    const centre = best.angle;
    for (let i = -steps; i <= steps; i++) {
      const angle = centre + i * step;
      const score = scoreOf(angle);
      if (score > best.score) best = { angle, score };
    }
  }
  return { angle: Math.round(-best.angle * 100) / 100, confidence: best.score / baseline };
}

export const acceptSkew = ({ angle, confidence }: SkewEstimate) =>
  Math.abs(angle) >= MIN_SKEW && confidence >= MIN_CONFIDENCE ? angle : 0;

/** Nothing is cut off: the picture grows, or shrinks to `limit`, and its new corners take the paper's tone. */
export function rotateGray(image: GrayImage, angle: number, limit = OCR_IMAGE_MAX_SIDE) {
  if (angle === 0) return image;
  const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))];
  const boxWidth = image.width * Math.abs(cos) + image.height * Math.abs(sin);
  const boxHeight = image.width * Math.abs(sin) + image.height * Math.abs(cos);
  const scale = Math.min(1, limit / Math.max(boxWidth, boxHeight));
  // A rounding error must not add a pixel to a side that is at the limit.
  const pixels = (side: number) => Math.max(1, Math.ceil(side * scale - 1e-6));
  const [width, height] = [pixels(boxWidth), pixels(boxHeight)];
  const paper = percentileLevel(image.data, 0.5);
  return paintGray({ width, height }, (x, y) => {
    const u = (x + 0.5 - width / 2) / scale;
    const v = (y + 0.5 - height / 2) / scale;
    const fromX = cos * u + sin * v + image.width / 2 - 0.5;
    const fromY = -sin * u + cos * v + image.height / 2 - 0.5;
    return sampleBilinear(image, fromX, fromY, paper);
  });
}
