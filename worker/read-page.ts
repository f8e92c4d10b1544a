/** What the reader of each kind of file is given, and what it hands to the assembly: pages of runs, or of blocks. */
import type { BlockTableCell, BoundingBox } from "#core/documents/reading.ts";
import type { BlockType, DocumentKind } from "#core/documents/vocabulary.ts";

export interface Box {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

/** A piece of PDF text, or a recognised line. In points from the page's top left corner, rotation applied. */
export interface TextRun {
  text: string;
  x: number;
  /** The baseline. */
  base: number;
  w: number;
  size: number;
  font: string;
  bold: boolean;
  /** Set at an angle across the page, as a watermark is. */
  slanted?: boolean;
}

/** A piece of a text. Its font tells whether it is in a legacy encoding; without one it is Unicode for certain. */
export interface Stretch {
  text: string;
  font: string | null;
}

export interface ReadCell extends BlockTableCell {
  font: string;
  stretches?: Stretch[];
}

/** A paragraph, table or object of a Word document or of a slide. */
export interface ReadBlock {
  type: BlockType;
  text: string;
  font: string;
  /** The text in pieces. Without them all of it is in `font`. */
  stretches?: Stretch[];
  cells: ReadCell[] | null;
  bbox: BoundingBox | null;
  docxPath: string | null;
  /** The font size as a multiple of the body text's. */
  sizeRatio: number | null;
  bold: boolean;
  headingLevel: number | null;
  /** An entry of a table of contents. */
  tocEntry?: boolean;
  /** The text only stands in for an object whose content was not read. */
  unread?: boolean;
}

export interface ReadPage {
  pageNo: number;
  width: number;
  height: number;
  slide: boolean;
  runs: TextRun[];
  /** The text is turned clockwise by so many quarters, and the runs are placed as if the page were turned back. */
  turn?: number;
  /** The runs are the very text that the page shows: neither a scanner's guess nor recognised lines. */
  typeset?: boolean;
  /** The thin lines that the page draws, placed like the runs. */
  rules?: Box[];
  blocks: ReadBlock[];
  /** The share of the page that pictures cover; null when it was not measured. */
  imageRatio: number | null;
  label: string | null;
  /** The page could not be read. */
  error?: "DOCUMENT_UNREADABLE";
  /** The page paints nothing, or only white. */
  blank?: true;
}

export interface ReadPages {
  kind: DocumentKind;
  pages: ReadPage[];
}

export interface ReadOptions {
  /** Pages that stalled an earlier attempt. */
  skip?: readonly number[];
  /** When a page begins, and again before each long step of it: a silent worker is taken for stalled. */
  onStart?: (page: number) => void;
  onPage?: (done: number, total: number) => void;
  /** Whether a decoded picture may hold text. Both probes are absent in a worker without an OCR engine. */
  holdsText?: (image: { width: number; height: number; data: Uint8Array }, beat: () => void) => Promise<boolean>;
  /** The same for a JPEG or PNG file. */
  pictureHoldsText?: (bytes: Uint8Array, beat: () => void) => Promise<boolean>;
}

/** In points. Stands in where a page's own size is not known. */
export const A4 = { width: 595, height: 842 };
