/**
 * Finds the sheet in a photograph, as its largest bright region, and measures how far that outline can be trusted. To cut
 * along a wrong outline loses text, so only a clean one is cut along.
 */
import type { ImageSize } from "../documents/file-kind.ts";
import { boxFilter, type GrayImage, negative, scaleToMaxSide, WHITE } from "./gray.ts";
import { otsuThreshold } from "./levels.ts";
import { cornerAngles, type Point, type Quad, quadArea, scaleQuad, sidesOf } from "./quad.ts";

export interface PageQuadCandidate {
  quad: Quad;
  /** The bright region with its holes, against the quad: 1 when it has exactly that shape. */
  fill: number;
  /** The quad, against the picture. */
  share: number;
  /** The share of the picture's edge that the region touches. */
  border: number;
  /** The share of busy pixels around the quad: in all, and in the busiest band along one of its sides. */
  outside: number;
  strip: number;
}

/** The longer side at which everything is measured; the lengths below are its pixels. */
const WORK_SIDE = 600;
const SMOOTHING_RADIUS = 2;
const CONTRAST_RADIUS = 2;
/** The sheet's own edge is busy, so the surroundings begin a little beyond it. */
const MARGIN = 8;
const BAND_DEPTH = 40;
/** Local contrasts. Next to the sheet even faint marks count: they may be its own text in a shadow. */
const BUSY_OUTSIDE = 40;
const BUSY_IN_BAND = 24;

export const isPlausibleQuad = ({ quad, fill, share }: PageQuadCandidate) =>
  fill >= 0.85 && fill <= 1.08 && share >= 0.25 && cornerAngles(quad).every((angle) => angle >= 55 && angle <= 125);

/** A whole sheet, with nothing around it that could be text. */
export function isStraightenableQuad(candidate: PageQuadCandidate) {
  const { share, border, outside, strip } = candidate;
  return isPlausibleQuad(candidate) && share <= 0.97 && border <= 0.02 && outside <= 0.005 && strip <= 0.01;
}

/** The open pixels that can be reached from the seeds in steps to the four neighbours. They are open no more after it. */
function flood(open: Uint8Array, width: number, seeds: number[]) {
  const reached: number[] = [];
  const visit = (at: number) => {
    if (!open[at]) return;
    open[at] = 0;
    reached.push(at);
  };
  seeds.forEach(visit);
  for (const at of reached) {
    if (at % width > 0) visit(at - 1);
    if (at % width < width - 1) visit(at + 1);
    if (at >= width) visit(at - width);
    if (at + width < open.length) visit(at + width);
  }
  return reached;
}

/** Its pixels, in row order. */
function largestBrightRegion(image: GrayImage) {
  const threshold = otsuThreshold(image);
  const bright = image.data.map((level) => Number(level > threshold));
  let largest: number[] = [];
  for (let at = bright.indexOf(1); at >= 0; at = bright.indexOf(1, at)) {
    const region = flood(bright, image.width, [at]);
    if (region.length > largest.length) largest = region;
  }
  return Int32Array.from(largest).sort();
}

function borderPixels({ width, height }: ImageSize) {
  const pixels = new Set<number>();
  for (let x = 0; x < width; x++) pixels.add(x).add((height - 1) * width + x);
  for (let y = 0; y < height; y++) pixels.add(y * width).add(y * width + width - 1);
  return [...pixels];
}

/** The pixels that lie furthest along each of the four diagonals. */
function cornersOf(region: Int32Array, width: number): Quad {
  const furthest = (right: number, down: number): Point => {
    const reach = (at: number) => right * (at % width) + down * Math.floor(at / width);
    const corner = region.reduce((best, at) => (reach(at) > reach(best) ? at : best));
    return [(corner % width) + 0.5, Math.floor(corner / width) + 0.5];
  };
  return [furthest(-1, -1), furthest(1, -1), furthest(1, 1), furthest(-1, 1)];
}

const Tally = () => ({ all: 0, busy: 0 });
const busyShare = ({ all, busy }: ReturnType<typeof Tally>) => all && busy / all;

function edgeClutter(image: GrayImage, quad: Quad) {
  const brightest = boxFilter(image, CONTRAST_RADIUS, "max").data;
  const darkestNegated = boxFilter(negative(image), CONTRAST_RADIUS, "max").data;
  const around = Tally();
  const sides = sidesOf(quad).map((side, at, all) => {
    // The bands reach half a sheet beyond the side.
    const reach = (all.at(at - 1)!.length + all[(at + 1) % 4]!.length) / 4;
    return { ...side, bands: Array.from({ length: Math.max(1, Math.ceil(reach / BAND_DEPTH)) }, Tally) };
  });
  for (let at = 0; at < brightest.length; at++) {
    const x = (at % image.width) + 0.5;
    const y = Math.floor(at / image.width) + 0.5;
    const contrast = brightest[at]! - (WHITE - darkestNegated[at]!);
    let isOutside = false;
    for (const side of sides) {
      const distance = side.beyond(x, y) - MARGIN;
      if (distance <= 0) continue;
      isOutside = true;
      const along = side.along(x, y);
      const band = side.bands[Math.floor(distance / BAND_DEPTH)];
      if (!band || along < 0 || along > side.length) continue;
      band.all += 1;
      band.busy += Number(contrast > BUSY_IN_BAND);
    }
    if (!isOutside) continue;
    around.all += 1;
    around.busy += Number(contrast > BUSY_OUTSIDE);
  }
  return { outside: busyShare(around), strip: Math.max(...sides.flatMap(({ bands }) => bands.map(busyShare))) };
}

/** Null when nothing in the picture is bright. */
export function findPageQuad(image: GrayImage): PageQuadCandidate | null {
  const work = scaleToMaxSide(image, WORK_SIDE);
  const region = largestBrightRegion(boxFilter(work, SMOOTHING_RADIUS, "mean"));
  if (region.length === 0) return null;

  const pixels = work.data.length;
  const notSheet = new Uint8Array(pixels).fill(1);
  for (const at of region) notSheet[at] = 0;
  const edge = borderPixels(work);
  const border = edge.filter((at) => !notSheet[at]).length / edge.length;
  // What cannot be reached from the edge is the sheet, with the text on it.
  const filled = pixels - flood(notSheet, work.width, edge).length;

  const corners = cornersOf(region, work.width);
  const area = quadArea(corners);
  return {
    quad: scaleQuad(corners, work, image),
    fill: area && filled / area,
    share: area / pixels,
    border,
    ...edgeClutter(work, corners),
  };
}
