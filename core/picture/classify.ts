/**
 * Judges by its tones alone whether a picture looks like a document: one narrow paper tone, few others, and some marks.
 * That takes a moment, where recognition takes seconds.
 */
import { clamp } from "../base/numbers.ts";
import { boxFilter, type GrayImage, longerSide, paintGray, scaleToMaxSide, WHITE } from "./gray.ts";
import { type Observation, solveLeastSquares } from "./least-squares.ts";
import { histogram, sumOf } from "./levels.ts";

export interface PictureFeatures {
  /** The most common level: the paper. */
  ground: number;
  /** By how many levels the paper varies. */
  grain: number;
  /** The share of the pixels that lie in the four strongest clusters of levels. */
  tones: number;
  /** The share that lies far from the paper. */
  marks: number;
}

/** The longer side at which a picture is judged. */
export const CLASSIFY_SIDE = 1024;
/** Distances in levels. */
const GROUND_RADIUS = 2;
const GRAIN_RADIUS = 40;
const CLUSTER_RADIUS = 10;
const MARK_DISTANCE = 32;
const CLUSTERS = 4;

const looksLikeText = ({ tones, grain, marks }: PictureFeatures) => tones >= 0.82 && grain <= 4 && marks >= 0.00003;

const blur = (image: GrayImage) => boxFilter(image, 1, "mean");

const windowOf = (counts: Float64Array, level: number, radius: number) =>
  counts.subarray(Math.max(0, level - radius), level + radius + 1);

/** The first level with the most pixels around it. */
function peakOf(counts: Float64Array, radius: number) {
  let [peak, most, mass] = [0, -1, sumOf(counts.subarray(0, radius))];
  for (let level = 0; level <= WHITE; level++) {
    mass += (counts[level + radius] ?? 0) - (counts[level - radius - 1] ?? 0);
    if (mass > most) [peak, most] = [level, mass];
  }
  return peak;
}

/** The radius around the ground that holds half of the pixels near it. */
function grainOf(counts: Float64Array, ground: number) {
  const half = sumOf(windowOf(counts, ground, GRAIN_RADIUS)) / 2;
  let radius = 0;
  while (sumOf(windowOf(counts, ground, radius)) < half) radius += 1;
  return radius;
}

export function classifyPicture(image: GrayImage): PictureFeatures {
  const blurred = blur(scaleToMaxSide(image, CLASSIFY_SIDE));
  const counts = histogram(blurred.data);
  const smoothCounts = histogram(blur(blurred).data);
  const ground = peakOf(smoothCounts, GROUND_RADIUS);
  const unclustered = counts.slice();
  for (let found = 0; found < CLUSTERS; found++) {
    windowOf(unclustered, peakOf(unclustered, CLUSTER_RADIUS), CLUSTER_RADIUS).fill(0);
  }
  const shareWithout = (part: Float64Array) => 1 - sumOf(part) / blurred.data.length;
  return {
    ground,
    grain: grainOf(smoothCounts, ground),
    tones: shareWithout(unclustered),
    marks: shareWithout(windowOf(counts, ground, MARK_DISTANCE)),
  };
}

const BACKGROUND_CELLS = 32;
const MIN_CELL_SIDE = 8;
/** Twice the unknowns of the surface. */
const MIN_CELLS = 12;
const FITTING_PASSES = 4;
/** A cell whose tone is further from the surface than both of these shows a picture or ink, and is left out of the next fit. */
const OUTLIER = { levels: 8, medians: 4.5 };
/** A pixel further from the surface is a mark, and stays as it is. */
const MAX_LEVELLING = 40;

/** Of a quadratic surface. Places run from -0.5 to 0.5 across the picture. */
const termsAt = (x: number, y: number) => [1, x, y, x * x, x * y, y * y];

const surfaceValue = (weights: number[], terms: number[]) =>
  terms.reduce((sum, term, at) => sum + term * weights[at]!, 0);

/** The most common tone of each cell of a grid. */
function cellTones(image: GrayImage) {
  const side = Math.max(MIN_CELL_SIDE, Math.round(longerSide(image) / BACKGROUND_CELLS));
  const cells: Observation[] = [];
  for (let top = 0; top < image.height; top += side) {
    for (let left = 0; left < image.width; left += side) {
      const [width, height] = [Math.min(side, image.width - left), Math.min(side, image.height - top)];
      if (width * height < (side * side) / 4) continue;
      const cell = paintGray({ width, height }, (x, y) => image.data[(top + y) * image.width + left + x]!);
      cells.push({
        terms: termsAt((left + width / 2) / image.width - 0.5, (top + height / 2) / image.height - 0.5),
        value: peakOf(histogram(cell.data), GROUND_RADIUS),
      });
    }
  }
  return cells;
}

function fitSurface(cells: Observation[], used = cells, passes = FITTING_PASSES): number[] | null {
  const weights = solveLeastSquares(used);
  if (!weights || passes === 1) return weights;
  const residual = ({ terms, value }: Observation) => Math.abs(value - surfaceValue(weights, terms));
  const median = used.map(residual).sort((a, b) => a - b)[used.length >> 1]!;
  const limit = Math.max(OUTLIER.levels, OUTLIER.medians * median);
  const inliers = cells.filter((cell) => residual(cell) <= limit);
  return fitSurface(cells, inliers, passes - 1);
}

/** The picture as if its paper were lit everywhere as in its middle; null when no smooth light fits it. */
export function flattenBackground(image: GrayImage) {
  const work = scaleToMaxSide(image, CLASSIFY_SIDE);
  const cells = cellTones(blur(work));
  const weights = cells.length >= MIN_CELLS && fitSurface(cells);
  if (!weights) return null;
  const middle = weights[0]!;
  return paintGray(work, (x, y) => {
    const level = work.data[y * work.width + x]!;
    const paper = surfaceValue(weights, termsAt((x + 0.5) / work.width - 0.5, (y + 0.5) / work.height - 0.5));
    return Math.abs(level - paper) > MAX_LEVELLING ? level : clamp(level - paper + middle, 0, WHITE);
  });
}

/** A picture under uneven light gets a second look, with the light levelled. */
export function pictureLooksLikeText(image: GrayImage) {
  if (looksLikeText(classifyPicture(image))) return true;
  const levelled = flattenBackground(image);
  return levelled !== null && looksLikeText(classifyPicture(levelled));
}
