/**
 * Pages as pictures: the page window makes them, the main process keeps what text recognition found on them and shows
 * pages to the interface.
 */
import { z } from "zod";
import type { CommandEntry } from "../base/command.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Sha256Hex, Uuid } from "../base/values.ts";
import { BoundingBox, Fraction, PageNo } from "./reading.ts";

/** Stands in every stored preparation. When it changes, those that no longer pass these records are made anew. */
export const PAGE_PREP_VERSION = 1;
/** A PDF page is drawn for recognition at this resolution, or at less where a side would pass the maximum. */
export const OCR_RENDER_DPI = 300;
export const OCR_IMAGE_MAX_SIDE = 3600;
export const OCR_MAX_LINES = 2000;
export const OCR_LINE_MAX = 4000;
/** The longer side, in pixels, of a page on the screen. */
export const PAGE_VIEW_MAX_SIDE = 1600;
/** After so many failures a page is given up. */
export const PAGE_PREP_MAX_TRIES = 3;

/** Small print and dense pages are recognised in tiles. Lines are measured as if the longer side had so many pixels… */
export const TILE_REFERENCE_SIDE = 2576;
/** …and below this median height a page needs two tiles at least. */
export const TILE_MIN_LINE_HEIGHT = 18;
export const TILE_MAX_CHARS = 2500;
export const MAX_TILES = 3;
/** The least distance of two cuts, as a fraction of the height. A tile reaches half of it beyond each of its cuts. */
export const TILE_MIN_GAP = 0.06;

const Point = z.tuple([Fraction, Fraction]);

/** How a page was straightened before it was recognised. */
export const PageTransform = z.strictObject({
  /** The corners of the sheet in a photograph, clockwise from the top left; null when it was not flattened. */
  quad: z.tuple([Point, Point, Point, Point]).nullable(),
  /** Degrees that made the lines level. */
  skew: z.number().min(-15).max(15),
});
export type PageTransform = z.infer<typeof PageTransform>;

/** The page window draws a page for the screen or for text recognition. */
export type PageMode = "view" | "ocr";

export interface PageViewImage {
  width: number;
  height: number;
  jpeg: Uint8Array;
}

export interface PageOcrImage {
  width: number;
  height: number;
  /** A byte a pixel. */
  gray: Uint8Array;
  transform: PageTransform;
}

export const OcrLine = z.strictObject({ text: Utf16Text(1, OCR_LINE_MAX), box: BoundingBox, conf: Fraction });
export type OcrLine = z.infer<typeof OcrLine>;

/** A horizontal band of the page. */
export const OcrTile = z
  .strictObject({ y0: Fraction, y1: Fraction })
  .refine((tile) => tile.y0 < tile.y1, { path: ["y1"], message: "y1 sau y0" });
export type OcrTile = z.infer<typeof OcrTile>;

const OcrImageSide = z.int().min(1).max(OCR_IMAGE_MAX_SIDE);

/** What text recognition found on a page. */
export const PagePrep = z.strictObject({
  version: z.literal(PAGE_PREP_VERSION),
  pageNo: PageNo,
  /** The image that was recognised. */
  image: z.strictObject({ width: OcrImageSide, height: OcrImageSide, sha256: Sha256Hex }),
  transform: PageTransform,
  lines: z.array(OcrLine).max(OCR_MAX_LINES),
  /** Code points of all lines. */
  chars: z
    .int()
    .min(0)
    .max(OCR_MAX_LINES * OCR_LINE_MAX),
  meanConf: Fraction,
  tiles: z.array(OcrTile).min(1).max(MAX_TILES),
});
export type PagePrep = z.infer<typeof PagePrep>;

/** "refused": the page cannot be drawn, and is not tried again before the application is updated. */
export const PAGE_PREP_FAILURES = ["refused", "failed"] as const;

export const PagePrepFailure = z.strictObject({
  version: z.literal(PAGE_PREP_VERSION),
  failure: z.enum(PAGE_PREP_FAILURES),
  tries: z.int().min(0).max(PAGE_PREP_MAX_TRIES),
});
export type PagePrepFailure = z.infer<typeof PagePrepFailure>;

const PageImageSide = z.int().min(1).max(PAGE_VIEW_MAX_SIDE);

export const PageImage = z.strictObject({
  pageNo: PageNo,
  width: PageImageSide,
  height: PageImageSide,
  dataUrl: Utf16Text(0, 4_000_000).regex(/^data:image\/jpeg;base64,[A-Za-z0-9+/]+=*$/),
});
export type PageImage = z.infer<typeof PageImage>;

export const PAGE_IMAGE_COMMANDS = {
  /** Null for a Word or PowerPoint document and for a page that cannot be drawn. */
  getPageImage: {
    input: z.strictObject({ documentId: Uuid, pageNo: PageNo }),
    output: z.strictObject({ image: PageImage.nullable() }),
  },
} satisfies Record<string, CommandEntry>;
