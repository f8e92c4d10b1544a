/** A block on its way into a reading. Until the assembly gives out ids, a block is named by its place in the list. */
import type { DocumentBlock } from "#core/documents/reading.ts";
import { PAGE_FURNITURE } from "#core/documents/vocabulary.ts";

export interface BlockDraft
  extends Pick<DocumentBlock, "pageNo" | "type" | "text" | "cells" | "bbox" | "docxPath" | "source"> {
  /** The font size as a multiple of the body text's. */
  sizeRatio: number | null;
  bold: boolean;
  /** The level that the file itself gives a heading. */
  headingLevel: number | null;
  /** It goes on from the last block of the page before. */
  joinedToPrevious: boolean;
  /** Set at an angle across the page. No sentence stops at it. */
  slanted?: boolean;
}

export const isFurniture = ({ type }: Pick<BlockDraft, "type">) => PAGE_FURNITURE.includes(type);
