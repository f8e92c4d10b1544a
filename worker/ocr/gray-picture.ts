/** Brings decoded pixels into the form that probes read: gray, with dark marks on a light ground. */
import { type GrayImage, MAX_PICTURE_PIXELS, negative, paintGray, rgbaToGray, WHITE } from "#core/picture/gray.ts";

/** The kinds of pixels, as the PDF renderer numbers them. Rows of single bits are filled up to whole bytes. */
export const PIXEL_KIND = { bit: 1, rgb: 2, rgba: 3 };

export interface ImageRecord {
  width?: unknown;
  height?: unknown;
  kind?: unknown;
  data?: unknown;
}

const isSide = (value: unknown): value is number => typeof value === "number" && Number.isInteger(value) && value >= 1;

export const isDecodableSize = (width: number, height: number) =>
  isSide(width) && isSide(height) && width * height <= MAX_PICTURE_PIXELS;

/** What is drawn in light colours is laid on black, everything else on white: either way it can be seen. */
function flattenTransparency(rgba: Uint8Array | Uint8ClampedArray) {
  const gray = rgbaToGray(rgba);
  let [drawn, brightness] = [0, 0];
  for (let at = 0; at < gray.length; at++) {
    drawn += rgba[4 * at + 3]!;
    brightness += gray[at]! * rgba[4 * at + 3]!;
  }
  const backdrop = brightness > 127 * drawn ? 0 : WHITE;
  return gray.map((level, at) => (level * rgba[4 * at + 3]! + backdrop * (255 - rgba[4 * at + 3]!) + 127) / 255);
}

function grayLevels(width: number, height: number, kind: unknown, data: Uint8Array | Uint8ClampedArray) {
  const pixels = width * height;
  const rowBytes = Math.ceil(width / 8);
  if (kind === PIXEL_KIND.rgb && data.length >= 3 * pixels) return rgbaToGray(data.subarray(0, 3 * pixels), 3);
  if (kind === PIXEL_KIND.rgba && data.length >= 4 * pixels) return flattenTransparency(data.subarray(0, 4 * pixels));
  if (kind !== PIXEL_KIND.bit || data.length < rowBytes * height) return undefined;
  return paintGray({ width, height }, (x, y) => (data[y * rowBytes + (x >> 3)]! & (128 >> (x & 7)) ? WHITE : 0)).data;
}

/** Nothing for a record that is incomplete or too large. */
export function toGrayPicture({ width, height, kind, data: bytes }: ImageRecord): GrayImage | undefined {
  if (!isSide(width) || !isSide(height) || !isDecodableSize(width, height)) return undefined;
  if (!(bytes instanceof Uint8Array || bytes instanceof Uint8ClampedArray)) return undefined;
  const data = grayLevels(width, height, kind ?? PIXEL_KIND.bit, bytes);
  if (!data) return undefined;
  const isDark = data.reduce((sum, level) => sum + level, 0) < 128 * data.length;
  return isDark ? negative({ width, height, data }) : { width, height, data };
}
