/** Makes the stored record of a page from what Tesseract found on it. Places are fractions of the prepared image. */
import { hash } from "node:crypto";
import { clamp } from "#core/base/numbers.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { codePointLength } from "#core/base/text.ts";
import type { ImageSize } from "#core/documents/file-kind.ts";
import {
  MAX_TILES,
  OCR_LINE_MAX,
  OCR_MAX_LINES,
  type OcrLine,
  type OcrTile,
  PAGE_PREP_VERSION,
  type PagePrep,
  TILE_MAX_CHARS,
  TILE_MIN_GAP,
  TILE_MIN_LINE_HEIGHT,
  TILE_REFERENCE_SIDE,
} from "#core/documents/page-image.ts";
import { longerSide } from "#core/picture/gray.ts";
import { type OcrWord, parseTsv } from "#worker/ocr/tsv.ts";
import type { PreparedImage } from "../engine/page-answers.ts";

/** A cut between two tiles may move so far to find a gap between lines. */
const CUT_REACH = 0.08;

const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals));
/**
 * Tesseract rates a word from 0 to 100. Without words the sum 0 is divided by 1, which gives 0 and
 * not NaN.
 */
const confidenceOf = (words: OcrWord[]) =>
  clamp(words.reduce((sum, { conf }) => sum + conf, 0) / (words.length || 1) / 100);

function ocrLines(words: OcrWord[], { width, height }: ImageSize): OcrLine[] {
  // Line numbers start again in each paragraph, so block and paragraph belong to the key. The
  // groups keep the order in which their first words came.
  const lines = Map.groupBy(words, ({ block, par, line }) => `${block}.${par}.${line}`);
  return [...lines.values()].slice(0, OCR_MAX_LINES).map((line) => {
    const left = Math.min(...line.map((word) => word.left));
    const top = Math.min(...line.map((word) => word.top));
    const right = Math.max(...line.map((word) => word.left + word.width));
    const bottom = Math.max(...line.map((word) => word.top + word.height));
    const [x, w] = [clamp(left / width), clamp((right - left) / width)];
    const [y, h] = [clamp(top / height), clamp((bottom - top) / height)];
    const text = truncateText(line.map((word) => word.text).join(" "), OCR_LINE_MAX);
    return { text, box: { x, y, w, h }, conf: confidenceOf(line) };
  });
}

/** Small print and much text each call for more tiles. */
function tileCount(lines: OcrLine[], image: ImageSize, chars: number) {
  // Back from fractions to pixels of the prepared image, since the limit for small print is a
  // height in pixels.
  const heights = lines.map(({ box }) => box.h * image.height).sort((a, b) => a - b);
  // Needs at least one line, which `ocrTiles` checks first. An image larger than the reference
  // side has its heights scaled down; a smaller one is not scaled up.
  const median = heights[heights.length >> 1]! * Math.min(1, TILE_REFERENCE_SIDE / longerSide(image));
  return clamp(Math.ceil(chars / TILE_MAX_CHARS), median < TILE_MIN_LINE_HEIGHT ? 2 : 1, MAX_TILES);
}

/** Bands of about equal text, cut where the fewest lines are. */
function ocrTiles(lines: OcrLine[], image: ImageSize, chars: number): OcrTile[] {
  const spans = lines.map(({ box }) => ({ top: box.y, bottom: box.y + box.h })).sort((a, b) => a.top - b.top);
  // The middle between each line and the one before it, which is why the spans must be sorted.
  // Where two lines overlap, it falls inside both and loses by its crossings.
  const gaps = spans.slice(1).map(({ top }, at) => (spans[at]!.bottom + top) / 2);
  // With no lines `last` is -Infinity, but the count is then 1 and no cut is computed from it.
  const [first, last] = [spans[0]?.top ?? 0, Math.max(...spans.map(({ bottom }) => bottom))];
  const crossing = (y: number) => spans.filter(({ top, bottom }) => top < y && y < bottom).length;
  const count = lines.length > 0 ? tileCount(lines, image, chars) : 1;

  const cuts: number[] = [];
  for (let tile = 1; tile < count; tile++) {
    const even = first + ((last - first) * tile) / count;
    const distance = (y: number) => Math.abs(y - even);
    const candidates = [even, ...gaps.filter((gap) => distance(gap) <= CUT_REACH)];
    // Fewest crossed lines win, then the shortest way. With lines from 0.02 to 0.81 and three
    // tiles, the first even cut 0.2833 runs through a line, so the gap at 0.275 wins over the one
    // at 0.295.
    const cut = candidates.sort((a, b) => crossing(a) - crossing(b) || distance(a) - distance(b))[0]!;
    // A cut too near an earlier one is dropped, so there may be fewer tiles than counted, and the
    // cuts stay in ascending order.
    if (cuts.every((earlier) => cut - earlier >= TILE_MIN_GAP)) cuts.push(cut);
  }
  const edge = (y: number) => rounded(clamp(y), 4);
  // Neighbours overlap by the whole minimum gap, half on each side: the cut 0.275 ends one tile at
  // 0.305 and starts the next at 0.245.
  return [0, ...cuts].map((start, at) => ({
    y0: edge(start - TILE_MIN_GAP / 2),
    y1: edge((cuts[at] ?? 1) + TILE_MIN_GAP / 2),
  }));
}

export function pageOcrRecord(
  pageNo: number,
  { image, transform }: PreparedImage,
  pgm: Uint8Array,
  tsv: string,
): PagePrep {
  const words = parseTsv(tsv);
  const lines = ocrLines(words, image);
  // Counts only the lines that were kept, after truncation, while `meanConf` below covers every
  // word.
  const chars = lines.reduce((sum, { text }) => sum + codePointLength(text), 0);
  return {
    version: PAGE_PREP_VERSION,
    pageNo,
    image: { width: image.width, height: image.height, sha256: hash("sha256", pgm) },
    transform,
    lines,
    chars,
    meanConf: rounded(confidenceOf(words), 3),
    tiles: ocrTiles(lines, image, chars),
  };
}
