/** How much of a page its pictures cover. Pictures overlap, so the page is cut into a grid and the cells are counted. */
import type { PDFPageProxy } from "pdfjs-dist";
import { MAX_PICTURE_PIXELS } from "#core/picture/gray.ts";
import { type ImageRecord, toGrayPicture } from "../ocr/gray-picture.ts";
import type { ReadOptions } from "../read-page.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { GraphicsStack, IDENTITY, type Matrix, type Operator, pageObject } from "./operators.ts";

/** One picture, however often it is painted. */
interface ImagePlacement {
  /** Its name among the page's objects, or the picture itself when it stands in the operator. */
  source: string | ImageRecord | undefined;
  cells: Set<number>;
  /** NaN when the operators do not say. */
  pixels: number;
  /** The place of the last operator that paints it. */
  lastPainted: number;
}

const GRID = 64;

export const PICTURE_OPERATORS = [
  "paintImageXObject",
  "paintInlineImageXObject",
  "paintImageMaskXObject",
  "paintImageXObjectRepeat",
];

function gridRange(places: number[], from: number, to: number) {
  const cells = places.map((place) => (GRID * (place - from)) / (to - from));
  return { first: Math.max(0, Math.floor(Math.min(...cells))), end: Math.min(GRID, Math.ceil(Math.max(...cells))) };
}

/** A picture fills the unit square of its matrix. */
function markCells(cells: Set<number>, [a, b, c, d, e, f]: Matrix, view: number[]) {
  const columns = gridRange([e, a + e, c + e, a + c + e], view[0]!, view[2]!);
  const rows = gridRange([f, b + f, d + f, b + d + f], view[1]!, view[3]!);
  for (let row = rows.first; row < rows.end; row += 1) {
    for (let column = columns.first; column < columns.end; column += 1) cells.add(row * GRID + column);
  }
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
    const placement = placements.get(key) ?? { source, cells: new Set(), pixels: Number.NaN, lastPainted: index };
    placement.lastPainted = index;
    placement.pixels ||= pixelCount(operator);
    markCells(placement.cells, graphics.state.matrix, view);
    placements.set(key, placement);
  }
  return [...placements.values()];
}

export const coverageOf = (placements: ImagePlacement[]) =>
  new Set(placements.flatMap(({ cells }) => [...cells])).size / GRID ** 2;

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
