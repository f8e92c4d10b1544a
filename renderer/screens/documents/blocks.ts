/** What the viewer of source documents works out from a document's blocks, boxes and sections. */
import { mathSpans } from "#core/artifact/math-spans.ts";
import { collapseSpaces, truncateText } from "#core/base/plain-text.ts";
import type { BlockView, DocumentView } from "#core/documents/view.ts";
import { PAGE_FURNITURE } from "#core/documents/vocabulary.ts";

/** The side of the overlay's view box, and the margin around a block in it. */
const VIEW_SIZE = 1000;
const MARGIN = 8;

const toOneDecimal = (value: number) => Math.round(value * 10) / 10;

/**
 * The frame of a block in an overlay of 1000 × 1000 that is stretched over the page image. Its margin is equally wide on
 * all sides of the image as shown.
 */
export function pageBoxRect({ x, y, w, h }: NonNullable<BlockView["bbox"]>, width: number, height: number) {
  const verticalMargin = (MARGIN * width) / height;
  const left = Math.max(0, VIEW_SIZE * x - MARGIN);
  const top = Math.max(0, VIEW_SIZE * y - verticalMargin);
  const right = Math.min(VIEW_SIZE, VIEW_SIZE * (x + w) + MARGIN);
  const bottom = Math.min(VIEW_SIZE, VIEW_SIZE * (y + h) + verticalMargin);
  return {
    x: toOneDecimal(left),
    y: toOneDecimal(top),
    width: toOneDecimal(right - left),
    height: toOneDecimal(bottom - top),
  };
}

const PREVIEW_MAX = 160;

/** A formula that the cut would part is kept whole, since half of it cannot be typeset. */
export function shortLine(text: string, max: number, hasFormulas: boolean) {
  const line = collapseSpaces(text);
  const parted = hasFormulas && [...mathSpans(line, 0)].find(({ end }) => end > max);
  const length = parted && parted.start < max ? parted.end : max;
  return line.length > length ? `${truncateText(line, length)}…` : line;
}

/** A block on one line. */
export const blockPreviewText = (
  { text, cells }: Pick<BlockView, "text" | "cells">,
  hasFormulas = false,
  max = PREVIEW_MAX,
) => shortLine(cells ? cells.map((cell) => cell.text).join(" | ") : text, max, hasFormulas);

export function sectionWithDescendants({ sections }: Pick<DocumentView, "sections">, sectionId: string) {
  const found = new Set([sectionId]);
  let before: number;
  do {
    before = found.size;
    for (const { id, parentId } of sections) if (parentId !== null && found.has(parentId)) found.add(id);
  } while (found.size > before);
  return found;
}

export const isBodyBlock = ({ type }: Pick<BlockView, "type">) => !PAGE_FURNITURE.includes(type);

/** Stand where the viewer otherwise names a section or block by its id, and can be neither. */
export const viewerBusyTargets = { recut: "recut", frontMatter: "front-matter" } as const;
