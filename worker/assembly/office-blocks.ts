/** Gives the blocks of a Word document or a slide their repaired texts, and finds the headings that have no style. */
import type { BlockType } from "#core/documents/vocabulary.ts";
import type { BlockDraft } from "../block-draft.ts";
import type { ReadBlock } from "../read-page.ts";
import { classifyBlock, isContentsLine, isContentsTitle } from "../text/block-type.ts";
import type { RoutedPage } from "./page-route.ts";

/** A list item may turn out to be a heading, but nothing else. */
function typeOf({ type, headingLevel, bold, sizeRatio }: ReadBlock, text: string): BlockType {
  if (headingLevel !== null || (type !== "paragraph" && type !== "list_item")) return type;
  const classified = classifyBlock({ text, bold, sizeRatio, lines: 1 });
  return type === "paragraph" || classified === "heading" ? classified : type;
}

export function readOfficeBlocks(kind: "docx" | "pptx", { page, texts }: RoutedPage): BlockDraft[] {
  const repaired = texts.values();
  const nextText = () => repaired.next().value!;
  let inContents = false;
  return page.blocks.map((block) => {
    const { bbox, docxPath, sizeRatio, bold, headingLevel } = block;
    const text = nextText();
    const cells = block.cells?.map(({ font: _, ...cell }) => ({ ...cell, text: nextText() })) ?? null;
    const isEntry = block.tocEntry || (inContents && headingLevel === null && !cells && isContentsLine(text, true));
    inContents = isEntry || isContentsTitle(text);
    const type = isEntry ? "list_item" : typeOf(block, text);
    const { pageNo } = page;
    return {
      pageNo,
      type,
      text,
      cells,
      bbox,
      docxPath,
      source: kind,
      sizeRatio,
      bold,
      headingLevel,
      joinedToPrevious: false,
    };
  });
}
