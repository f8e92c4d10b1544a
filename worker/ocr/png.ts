/** Decodes a PNG for a probe. No native decoder is used, since its crash would take the whole application with it. */
import { inflateSync } from "node:zlib";
import { pngChunks } from "#core/documents/file-kind.ts";
import { isDecodableSize, PIXEL_KIND, toGrayPicture } from "./gray-picture.ts";

const PALETTE_TYPE = 3;
/** By colour type: gray, RGB, palette, gray with alpha, RGB with alpha. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, [PALETTE_TYPE]: 1, 4: 2, 6: 4 };
const DEPTHS = [1, 2, 4, 8, 16];

function paeth(left: number, above: number, aboveLeft: number) {
  const fromLeft = Math.abs(above - aboveLeft);
  const fromAbove = Math.abs(left - aboveLeft);
  const fromAboveLeft = Math.abs(left + above - 2 * aboveLeft);
  return fromLeft <= fromAbove && fromLeft <= fromAboveLeft ? left : fromAbove <= fromAboveLeft ? above : aboveLeft;
}

/** By a row's filter byte: the guess, from three neighbours, to which each stored byte is the difference. */
const PREDICTORS: (typeof paeth | undefined)[] = [
  undefined,
  (left) => left,
  (_, above) => above,
  (left, above) => (left + above) >> 1,
  paeth,
];

/** The rows of the inflated data, without their filter bytes and with the filters undone in place. */
function* unfilteredRows(data: Uint8Array, rowBytes: number, pixelBytes: number) {
  let above: Uint8Array = new Uint8Array(rowBytes);
  for (let start = 0; start < data.length; start += rowBytes + 1) {
    const row = data.subarray(start + 1, start + 1 + rowBytes);
    const predict = PREDICTORS[data[start]!];
    for (let at = 0; predict && at < rowBytes; at++) {
      const left = at - pixelBytes;
      row[at]! += left < 0 ? predict(0, above[at]!, 0) : predict(row[left]!, above[at]!, above[left]!);
    }
    yield row;
    above = row;
  }
}

function sampleAt(row: Uint8Array, index: number, depth: number) {
  if (depth === 8) return row[index]!;
  if (depth === 16) return (row[2 * index]! << 8) | row[2 * index + 1]!;
  const bit = index * depth;
  return (row[bit >> 3]! >> (8 - depth - (bit & 7))) & ((1 << depth) - 1);
}

/** Nothing for an interlaced or too large picture; damaged data gives nothing or throws. */
export function decodePng(bytes: Uint8Array) {
  const chunks = Map.groupBy(pngChunks(bytes), ({ type }) => type);
  const content = (type: string) => Buffer.concat(chunks.get(type)?.map(({ data }) => data) ?? []);
  const [header, palette, transparency] = [content("IHDR"), content("PLTE"), content("tRNS")];
  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)];
  const [depth = 0, colourType = 0, , , interlaced] = header.subarray(8);
  const channels = CHANNELS[colourType];
  if (interlaced !== 0 || !channels || !DEPTHS.includes(depth) || !isDecodableSize(width, height)) return undefined;
  if (colourType === PALETTE_TYPE && !chunks.has("PLTE")) return undefined;

  const rowBytes = Math.ceil((width * channels * depth) / 8);
  const size = (rowBytes + 1) * height;
  const inflated = inflateSync(content("IDAT"), { maxOutputLength: size });
  if (inflated.length < size) return undefined;

  const level = (sample: number) => (depth === 16 ? sample >> 8 : Math.round((sample * 255) / (2 ** depth - 1)));
  /** Without an alpha channel, one colour may be named as transparent. */
  const keyAt = (colour: number) => ((transparency[2 * colour] ?? 0) << 8) | (transparency[2 * colour + 1] ?? 0);
  const [hasAlpha, hasKey] = [channels % 2 === 0, chunks.has("tRNS")];
  const data = new Uint8Array(4 * width * height);
  let to = 0;
  for (const row of unfilteredRows(inflated, rowBytes, Math.ceil((channels * depth) / 8))) {
    for (let first = 0; first < width * channels; first += channels) {
      if (colourType === PALETTE_TYPE) {
        const index = sampleAt(row, first, depth);
        for (let colour = 0; colour < 3; colour++) data[to++] = palette[3 * index + colour] ?? 0;
        data[to++] = transparency[index] ?? 255;
        continue;
      }
      let isKey = hasKey;
      for (let colour = 0; colour < 3; colour++) {
        const channel = channels < 3 ? 0 : colour;
        const sample = sampleAt(row, first + channel, depth);
        isKey &&= sample === keyAt(channel);
        data[to++] = level(sample);
      }
      data[to++] = hasAlpha ? level(sampleAt(row, first + channels - 1, depth)) : isKey ? 0 : 255;
    }
  }
  return toGrayPicture({ width, height, kind: PIXEL_KIND.rgba, data });
}
