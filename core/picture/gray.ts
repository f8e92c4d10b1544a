/**
 * Gray pictures and their geometry. Pixel (x, y) has its centre at (x + 0.5, y + 0.5). No operation changes its input;
 * one that has nothing to do answers the input itself.
 */
import { clamp } from "../base/numbers.ts";
import type { ImageSize } from "../documents/file-kind.ts";

/** A byte a pixel, row by row from the top; 0 is black. */
export interface GrayImage {
  width: number;
  height: number;
  data: Uint8Array;
}

export const WHITE = 255;

/** No picture of more pixels is ever decoded: it would take 160 MB in colour. */
export const MAX_PICTURE_PIXELS = 40_000_000;

export const longerSide = ({ width, height }: ImageSize) => Math.max(width, height);

export const scaledSize = ({ width, height }: ImageSize, factor: number): ImageSize => ({
  width: Math.max(1, Math.round(width * factor)),
  height: Math.max(1, Math.round(height * factor)),
});

/** A new picture from the level of each pixel, which is rounded here. */
export function paintGray({ width, height }: ImageSize, levelAt: (x: number, y: number) => number): GrayImage {
  const data = new Uint8Array(width * height);
  // The byte array drops the fraction.
  for (let y = 0, at = 0; y < height; y++) for (let x = 0; x < width; x++) data[at++] = levelAt(x, y) + 0.5;
  return { width, height, data };
}

/** A new picture in which each level is replaced by another. */
export function mapLevels(image: GrayImage, map: (level: number) => number): GrayImage {
  const table = Uint8Array.from({ length: 256 }, (_, level) => Math.round(clamp(map(level), 0, WHITE)));
  const data = new Uint8Array(image.data.length);
  for (let at = 0; at < data.length; at++) data[at] = table[image.data[at]!]!;
  return { ...image, data };
}

export const negative = (image: GrayImage) => mapLevels(image, (level) => WHITE - level);

/** The brightness of colour pixels of `channels` bytes each. An alpha channel is not looked at. */
export function rgbaToGray(pixels: Uint8Array | Uint8ClampedArray, channels = 4) {
  const gray = new Uint8Array(Math.floor(pixels.length / channels));
  for (let at = 0, from = 0; at < gray.length; at++, from += channels) {
    gray[at] = (299 * pixels[from]! + 587 * pixels[from + 1]! + 114 * pixels[from + 2]! + 500) / 1000;
  }
  return gray;
}

/** The simplest file that text recognition reads. */
export function toPgm({ width, height, data }: GrayImage) {
  const header = new TextEncoder().encode(`P5\n${width} ${height}\n255\n`);
  const file = new Uint8Array(header.length + data.length);
  file.set(header);
  file.set(data, header.length);
  return file;
}

const mix = (from: number, to: number, share: number) => from + (to - from) * share;

/** The level between pixels, not rounded. Beyond the edge the picture goes on as it ends. */
export function interpolate({ width, height, data }: GrayImage, atX: number, atY: number) {
  const x = clamp(atX, 0, width - 1);
  const y = clamp(atY, 0, height - 1);
  const left = x | 0;
  const top = y | 0;
  const at = top * width + left;
  const right = left + 1 < width ? 1 : 0;
  const below = at + (top + 1 < height ? width : 0);
  return mix(mix(data[at]!, data[at + right]!, x - left), mix(data[below]!, data[below + right]!, x - left), y - top);
}

const levelOr = ({ width, height, data }: GrayImage, x: number, y: number, fill: number) =>
  x >= 0 && y >= 0 && x < width && y < height ? data[y * width + x]! : fill;

/** The level between pixels of a picture that lies on a ground of `fill`. */
export function sampleBilinear(image: GrayImage, x: number, y: number, fill = WHITE) {
  const left = Math.floor(x);
  const top = Math.floor(y);
  const upper = mix(levelOr(image, left, top, fill), levelOr(image, left + 1, top, fill), x - left);
  const lower = mix(levelOr(image, left, top + 1, fill), levelOr(image, left + 1, top + 1, fill), x - left);
  return Math.floor(mix(upper, lower, y - top) + 0.5);
}

/** For each of `count` new samples: the first old one that it covers, and the weight of that one and the next ones. */
function areaWeights(oldCount: number, count: number) {
  const ratio = oldCount / count;
  return Array.from({ length: count }, (_, at) => {
    const [start, end] = [at * ratio, Math.min(oldCount, (at + 1) * ratio)];
    const first = Math.floor(start);
    const overlap = (old: number) => Math.min(end, old + 1) - Math.max(start, old);
    return {
      first,
      weights: Float64Array.from({ length: Math.ceil(end) - first }, (_, i) => overlap(first + i) / ratio),
    };
  });
}

/** One old row at a time, so that a large photograph needs no second copy in real numbers. */
function averageAreas(image: GrayImage, width: number, height: number): GrayImage {
  const columns = areaWeights(image.width, width);
  const data = new Uint8Array(width * height);
  const sums = new Float64Array(width);
  areaWeights(image.height, height).forEach((rows, y) => {
    sums.fill(0.5);
    rows.weights.forEach((rowWeight, row) => {
      const start = (rows.first + row) * image.width;
      for (let x = 0; x < width; x++) {
        const { first, weights } = columns[x]!;
        let sum = 0;
        for (let i = 0; i < weights.length; i++) sum += image.data[start + first + i]! * weights[i]!;
        sums[x]! += sum * rowWeight;
      }
    });
    data.set(sums, y * width);
  });
  return { width, height, data };
}

/** A smaller picture averages what each pixel covers, so that thin strokes fade and do not vanish. */
export function resizeGray(image: GrayImage, width: number, height: number) {
  if (width === image.width && height === image.height) return image;
  if (width <= image.width && height <= image.height) return averageAreas(image, width, height);
  return paintGray({ width, height }, (x, y) =>
    interpolate(image, ((x + 0.5) * image.width) / width - 0.5, ((y + 0.5) * image.height) / height - 0.5),
  );
}

export function scaleToMaxSide(image: GrayImage, limit: number) {
  const { width, height } = scaledSize(image, Math.min(1, limit / longerSide(image)));
  return resizeGray(image, width, height);
}

/** The brightest pixel of each block of `side` by `side`. */
export function maxDownsample(image: GrayImage, side: number): GrayImage {
  const [width, height] = [Math.ceil(image.width / side), Math.ceil(image.height / side)];
  const data = new Uint8Array(width * height);
  for (let y = 0, at = 0; y < image.height; y++) {
    const row = Math.floor(y / side) * width;
    for (let x = 0; x < image.width; x++, at++) {
      const cell = row + Math.floor(x / side);
      data[cell] = Math.max(data[cell]!, image.data[at]!);
    }
  }
  return { width, height, data };
}

/** Filters the rows and writes them as columns: done twice, both directions are filtered and the picture is upright. */
function filterAndTranspose({ width, height, data }: GrayImage, radius: number, kind: "max" | "mean") {
  return paintGray({ width: height, height: width }, (y, x) => {
    const first = y * width + Math.max(0, x - radius);
    const last = y * width + Math.min(width - 1, x + radius);
    let value = 0;
    for (let at = first; at <= last; at++) value = kind === "max" ? Math.max(value, data[at]!) : value + data[at]!;
    return kind === "max" ? value : value / (last - first + 1);
  });
}

/** Each pixel becomes the maximum or the mean of the square around it, as far as that lies in the picture. */
export const boxFilter = (image: GrayImage, radius: number, kind: "max" | "mean") =>
  filterAndTranspose(filterAndTranspose(image, radius, kind), radius, kind);
