/** Reads a presentation as one page a slide: its title, its other shapes from the top down, then the speaker's notes. */

import { clamp } from "#core/base/numbers.ts";
import type { ImageSize } from "#core/documents/file-kind.ts";
import type { BoundingBox } from "#core/documents/reading.ts";
import { NOTES_PATH } from "#core/documents/vocabulary.ts";
import { coveredShare } from "../../coverage.ts";
import type { ReadOptions, ReadPage, ReadPages } from "../../read-page.ts";
import { readingThresholds } from "../../reading-thresholds.ts";
import { PictureProbe, readDiagramTexts } from "../content.ts";
import {
  type OfficePackage,
  PRESENTATION_PART,
  presentationSlides,
  type Relationships,
  readPackageXml,
  readPackageXmlIfPresent,
  readRelationships,
} from "../package.ts";
import { descendantsNamed, firstChildNamed, intAttribute, textsNamed, type XmlNode } from "../xml.ts";
import type { ZipArchive } from "../zip.ts";
import { type Box, placeholderType, readShapeTree, type SlideGraphics, type SlideShape } from "./shapes.ts";
import { readTextBody } from "./text.ts";

/** In EMU, 16 : 9. */
const DEFAULT_SLIDE = { width: 12_192_000, height: 6_858_000 };
/**
 * A picture of another format, such as a vector drawing, is not probed and so counts as one that
 * may hold text.
 */
const RASTER_PICTURE = /\.(png|jpe?g|gif|bmp|tiff?)$/i;

/**
 * Each side falls back on its own when it is missing, zero or negative, so `toFractions` never
 * divides by zero.
 */
function slideSize(presentation: XmlNode): ImageSize {
  const side = (name: string) => Math.max(0, intAttribute(firstChildNamed(presentation, "p:sldSz"), name) ?? 0);
  return { width: side("cx") || DEFAULT_SLIDE.width, height: side("cy") || DEFAULT_SLIDE.height };
}

/**
 * Every number is clamped by itself, after division by the side of its own axis: 120 on a width of
 * 1000 gives 0.12.
 */
const toFractions = ({ x, y, w, h }: Box, { width, height }: ImageSize): BoundingBox => ({
  x: clamp(x / width),
  y: clamp(y / height),
  w: clamp(w / width),
  h: clamp(h / height),
});

/**
 * The difference is 1 when only `b` is a title, which puts `b` first. A shape without a box sorts
 * as if at the top left, and equal places keep the order of the slide's XML, because the sort is
 * stable.
 */
const inReadingOrder = (a: SlideShape, b: SlideShape) =>
  Number(b.title ?? false) - Number(a.title ?? false) ||
  (a.box?.y ?? 0) - (b.box?.y ?? 0) ||
  (a.box?.x ?? 0) - (b.box?.x ?? 0);

/**
 * Expects boxes in fractions of the slide. Shapes without a box add nothing.
 */
const coverageOf = (shapes: SlideShape[]) =>
  coveredShare(
    shapes.flatMap(({ box }) => box ?? []).map(({ x, y, w, h }) => ({ x0: x, x1: x + w, y0: y, y1: y + h })),
  );

/** A slide full of photographs has lost no text, so where pictures cover much, only those that may hold text count. */
async function imageRatioOf(
  pictures: SlideShape[],
  links: Relationships,
  holdsText: (path: string) => Promise<boolean>,
) {
  const coverage = coverageOf(pictures);
  // Below this limit the exact cause does not matter, so no picture has to be probed.
  if (coverage < readingThresholds.maxImageRatio) return coverage;
  const counted: SlideShape[] = [];
  for (const picture of pictures) {
    // A picture whose link is missing gets an empty path, fails the pattern and is therefore
    // counted.
    const path = links.get(picture.media ?? "")?.path ?? "";
    // Small pictures are counted unprobed, each measured alone and not by what they cover
    // together.
    const isProbed = RASTER_PICTURE.test(path) && coverageOf([picture]) >= readingThresholds.minImageRatio;
    if (!isProbed || (await holdsText(path))) counted.push(picture);
  }
  // Measured afresh from what is left: a single photograph without text that covers 0.5625 brings
  // the result down to 0.
  return coverageOf(counted);
}

/**
 * Loads the linked parts ahead, because `readShapeTree` runs synchronously and cannot wait for the
 * archive. Both maps are keyed by relationship id, the same id that the frames on the slide carry.
 */
async function readSlideGraphics(zip: ZipArchive, slide: XmlNode, links: Relationships) {
  const graphics: SlideGraphics = { diagrams: new Map(), charts: new Map() };
  const linked = (name: string, attribute: string) =>
    descendantsNamed(slide, name).flatMap(({ attrs: { [attribute]: id = "" } }) => {
      const path = links.get(id)?.path;
      return path ? { id, path } : [];
    });
  for (const { id, path } of linked("dgm:relIds", "r:dm")) graphics.diagrams.set(id, await readDiagramTexts(zip, path));
  for (const { id, path } of linked("c:chart", "r:id")) {
    // The first title in the part is taken, as axes can have elements of the same name. A chart
    // whose part is absent still gets an entry.
    const [title] = descendantsNamed((await readPackageXmlIfPresent(zip, path)) ?? undefined, "c:title");
    graphics.charts.set(id, textsNamed(title, "a:t").trim());
  }
  return graphics;
}

/** The page of notes also shows the slide and its number, in placeholders of other types. */
async function readSlideNotes(zip: ZipArchive, links: Relationships) {
  // A slide without notes gives no blocks, but notes that are linked and cannot be parsed fail the
  // whole read.
  const notes = [...links.values()].find(({ type }) => type === "notesSlide");
  return descendantsNamed(notes && (await readPackageXml(zip, notes.path)), "p:sp")
    .filter((shape) => placeholderType(shape) === "body")
    .flatMap((shape) => readTextBody(firstChildNamed(shape, "p:txBody")))
    .map((block) => ({ ...block, docxPath: NOTES_PATH }));
}

/**
 * Size, slide order and picture probe are set up once for the presentation, then the slides are
 * read one after another. An unreadable slide rejects the whole call, so there are no partial
 * results.
 */
export async function readPptx({ zip }: OfficePackage, options: ReadOptions = {}): Promise<ReadPages> {
  const size = slideSize(await readPackageXml(zip, PRESENTATION_PART));
  const paths = await presentationSlides(zip);
  const probePictureText = PictureProbe(zip, options);

  async function readSlide(path: string, pageNo: number): Promise<ReadPage> {
    const slide = await readPackageXml(zip, path);
    const links = await readRelationships(zip, path);
    // Sorting uses the places as stored, before clamping could make different places equal.
    const shapes = readShapeTree(descendantsNamed(slide, "p:spTree")[0], await readSlideGraphics(zip, slide, links))
      .sort(inReadingOrder)
      .map((shape) => ({ ...shape, box: shape.box && toFractions(shape.box, size) }));
    const pictures = shapes.filter(({ picture }) => picture);
    // Needs the boxes already turned into fractions, as the thresholds are shares of the slide.
    const imageRatio = await imageRatioOf(pictures, links, (media) => probePictureText(media, pageNo));
    // All blocks of a shape share its box, since paragraphs have no place of their own.
    const shown = shapes.flatMap(({ blocks, box }) => blocks.map((block) => ({ ...block, bbox: box })));
    // The notes are added after the sort, so their places on the notes page cannot mix them with
    // the slide's shapes.
    const blocks = [...shown, ...(await readSlideNotes(zip, links))];
    return { pageNo, ...size, slide: true, runs: [], blocks, imageRatio, label: null };
  }

  const pages: ReadPage[] = [];
  for (const path of paths) {
    // Counts from 1, and is right only because each page is pushed before the next slide starts.
    // Reading slides in parallel would break it, and the order of the callbacks too.
    const pageNo = pages.length + 1;
    options.onStart?.(pageNo);
    pages.push(await readSlide(path, pageNo));
    options.onPage?.(pageNo, paths.length);
  }
  return { kind: "pptx", pages };
}
