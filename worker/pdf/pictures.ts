/** Where the pictures of a page lie, and how much of it they cover. */
import type { PDFPageProxy } from "pdfjs-dist";
import { MAX_PICTURE_PIXELS } from "#core/picture/gray.ts";
import { coveredShare } from "../coverage.ts";
import { type ImageRecord, toGrayPicture } from "../ocr/gray-picture.ts";
import type { Box, ReadOptions } from "../read-page.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { GraphicsStack, IDENTITY, type Matrix, type Operator, pageObject } from "./operators.ts";

/** One picture, however often it is painted. */
interface ImagePlacement {
  /** Its name among the page's objects, or the picture itself when it stands in the operator. */
  source: string | ImageRecord | undefined;
  /** In fractions of the page. */
  boxes: Box[];
  /** NaN when the operators do not say. */
  pixels: number;
  /** The place of the last operator that paints it. */
  lastPainted: number;
}

export const PICTURE_OPERATORS = [
  "paintImageXObject",
  "paintInlineImageXObject",
  "paintImageMaskXObject",
  "paintImageXObjectRepeat",
];

/** A picture fills the unit square of its matrix. */
function boxOf([a, b, c, d, e, f]: Matrix, view: number[]): Box {
  const xs = [e, a + e, c + e, a + c + e].map((x) => (x - view[0]!) / (view[2]! - view[0]!));
  const ys = [f, b + f, d + f, b + d + f].map((y) => (y - view[1]!) / (view[3]! - view[1]!));
  return { x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) };
}

function pixelCount({ name, args: [source, width, height] }: Operator) {
  if (name === "paintImageXObjectRepeat") return Number.NaN;
  const size = typeof source === "string" ? { width, height } : (source as ImageRecord | undefined);
  return Number(size?.width) * Number(size?.height);
}

export function imagePlacements(operators: Operator[], view: number[]): ImagePlacement[] {
  const graphics = GraphicsStack({ matrix: IDENTITY });
  const placements = new Map<string | number, ImagePlacement>();
  for (const [index, operator] of operators.entries()) {
    graphics.follow(operator);
    if (!PICTURE_OPERATORS.includes(operator.name)) continue;
    const source = operator.args[0] as ImagePlacement["source"];
    const key = typeof source === "string" ? source : index;
    const placement = placements.get(key) ?? { source, boxes: [], pixels: Number.NaN, lastPainted: index };
    placement.lastPainted = index;
    placement.pixels ||= pixelCount(operator);
    placement.boxes.push(boxOf(graphics.state.matrix, view));
    placements.set(key, placement);
  }
  return [...placements.values()];
}

export const coverageOf = (placements: ImagePlacement[]) => coveredShare(placements.flatMap(({ boxes }) => boxes));

/** The share of the page under pictures that may hold text. In doubt a picture does. */
export async function probedCoverage(
  page: PDFPageProxy,
  placements: ImagePlacement[],
  holdsText: NonNullable<ReadOptions["holdsText"]>,
  beat: () => void,
) {
  async function mayHoldText(placement: ImagePlacement) {
    const { source, pixels } = placement;
    if (coverageOf([placement]) < readingThresholds.minImageRatio || pixels > MAX_PICTURE_PIXELS) return true;
    beat();
    const picture = toGrayPicture((typeof source === "string" ? pageObject(page, source) : source) ?? {});
    return !picture || holdsText(picture, beat);
  }

  const counted: ImagePlacement[] = [];
  for (const placement of placements) if (await mayHoldText(placement).catch(() => true)) counted.push(placement);
  return coverageOf(counted);
}
