/** Made-up scans and photographs. */
import { paintGray } from "../picture/gray.ts";

/** Whether a place of a sheet of 600 by 800 is ink: rows of short bars stand for lines of words. */
export const isInk = (x: number, y: number) => x > 60 && x < 540 && y > 80 && y < 720 && y % 32 < 6 && x % 40 < 30;

/** Its lines fall to the right by `slope` degrees. `light` tells how bright the paper is, from left (0) to right (1). */
export function scannedSheet({ slope = 0, light = (_across: number): number => 240 } = {}) {
  const fall = Math.tan((slope * Math.PI) / 180);
  return paintGray({ width: 600, height: 800 }, (x, y) => light(x / 600) * (isInk(x, y - fall * x) ? 0.2 : 1));
}

/** Smooth tones of every level, and no marks. */
export const landscape = (width: number, height: number) =>
  paintGray({ width, height }, (x, y) => 128 + 60 * Math.sin((9 * x) / width) + 60 * Math.sin((13 * y) / height));
