/** The four corners of a sheet seen in perspective, and what can be done to a picture with them. */

import { clamp } from "../base/numbers.ts";
import type { ImageSize } from "../documents/file-kind.ts";
import { type GrayImage, paintGray, sampleBilinear, WHITE } from "./gray.ts";

export type Point = [x: number, y: number];
/** Top left, top right, bottom right, bottom left. */
export type Quad = [Point, Point, Point, Point];

export const mapQuad = (quad: Quad, map: (corner: Point) => Point) => quad.map(map) as Quad;

/** From the coordinates of a picture of one size to those of another. */
export const scaleQuad = (quad: Quad, from: ImageSize, to: ImageSize) =>
  mapQuad(quad, ([x, y]) => [(x * to.width) / from.width, (y * to.height) / from.height]);

const cornerAt = (quad: Quad, at: number) => quad[at % 4]!;
const degrees = (radians: number) => (radians * 180) / Math.PI;

/** Twice the area; negative when the corners run the other way round. */
const shoelace = (quad: Quad) =>
  quad.reduce((sum, [x, y], at) => sum + x * cornerAt(quad, at + 1)[1] - cornerAt(quad, at + 1)[0] * y, 0);

export const quadArea = (quad: Quad) => Math.abs(shoelace(quad)) / 2;

/** Top, right, bottom, left. */
export function sidesOf(quad: Quad) {
  const outward = shoelace(quad) < 0 ? -1 : 1;
  return quad.map(([startX, startY], at) => {
    const [endX, endY] = cornerAt(quad, at + 1);
    const length = Math.hypot(endX - startX, endY - startY);
    const [ux, uy] = [(endX - startX) / (length || 1), (endY - startY) / (length || 1)];
    return {
      length,
      direction: [ux, uy] as Point,
      /** How far a point lies outside this side; negative inside. */
      beyond: (x: number, y: number) => outward * ((x - startX) * uy - (y - startY) * ux),
      /** How far along the side it lies, from the side's start. */
      along: (x: number, y: number) => (x - startX) * ux + (y - startY) * uy,
    };
  });
}

export const cornerAngles = (quad: Quad) =>
  sidesOf(quad).map(({ direction: [x, y] }, at, sides) => {
    const [arrivingX, arrivingY] = sides.at(at - 1)!.direction;
    return degrees(Math.acos(clamp(-(x * arrivingX + y * arrivingY), -1, 1)));
  });

/** The quad's content as a rectangle, by Heckbert's mapping of the unit square onto a quadrilateral. */
export function warpQuad(image: GrayImage, quad: Quad, width: number, height: number) {
  const [[x0, y0], [x1, y1], [x2, y2], [x3, y3]] = quad;
  const [sumX, sumY] = [x0 - x1 + x2 - x3, y0 - y1 + y2 - y3];
  const denominator = (x1 - x2) * (y3 - y2) - (x3 - x2) * (y1 - y2);
  const g = denominator && (sumX * (y3 - y2) - (x3 - x2) * sumY) / denominator;
  const h = denominator && ((x1 - x2) * sumY - sumX * (y1 - y2)) / denominator;
  return paintGray({ width, height }, (column, row) => {
    const u = (column + 0.5) / width;
    const v = (row + 0.5) / height;
    const depth = g * u + h * v + 1;
    const x = ((x1 - x0 + g * x1) * u + (x3 - x0 + h * x3) * v + x0) / depth;
    const y = ((y1 - y0 + g * y1) * u + (y3 - y0 + h * y3) * v + y0) / depth;
    return sampleBilinear(image, x - 0.5, y - 0.5);
  });
}

/** Whitens all around a quad that was found in a picture of the size `foundIn`. */
export function maskOutsideQuad(image: GrayImage, quad: Quad, foundIn: ImageSize) {
  const sides = sidesOf(scaleQuad(quad, foundIn, image));
  return paintGray(image, (x, y) =>
    sides.some((side) => side.beyond(x + 0.5, y + 0.5) > 0) ? WHITE : image.data[y * image.width + x]!,
  );
}

const SKEW_AGREEMENT_DEGREES = 1;

/** Whether the turn that levels the lines also levels the sheet's top or bottom edge. */
export function skewMatchesQuad([topLeft, topRight, bottomRight, bottomLeft]: Quad, skew: number) {
  const levels = ([x0, y0]: Point, [x1, y1]: Point) =>
    Math.abs(degrees(Math.atan2(y1 - y0, x1 - x0)) + skew) <= SKEW_AGREEMENT_DEGREES;
  return levels(topLeft, topRight) || levels(bottomLeft, bottomRight);
}
