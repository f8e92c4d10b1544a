/** Gives the blocks of a Word document or a slide their repaired texts, and finds the headings that have no style. */
import type { BlockType } from "#core/documents/vocabulary.ts";
import type { BlockDraft } from "../block-draft.ts";
import { classifyBlock, isContentsLine, isContentsTitle, MAX_HEADING_CHARS, opensArticle } from "../text/block-type.ts";
import { parseClauseMarker, parseNumberingMarker } from "../text/markers.ts";
import { endsSentence } from "../text/strings.ts";
import type { RoutedPage } from "./page-route.ts";

type RepairedBlock = ReturnType<typeof withRepairedTexts>[number];

const MIN_ARTICLES_OF_LAW = 3;

/** A list item may turn out to be a heading, but nothing else. */
function typeOf({ type, text, headingLevel, bold, sizeRatio }: RepairedBlock): BlockType {
  if (headingLevel !== null || (type !== "paragraph" && type !== "list_item")) return type;
  const classified = classifyBlock({ text, bold, sizeRatio, lines: 1 });
  return type === "paragraph" || classified === "heading" ? classified : type;
}

function withRepairedTexts({ page, texts }: RoutedPage) {
  const repaired = texts.values();
  const nextText = () => repaired.next().value!;
  return page.blocks.map((block) => ({
    ...block,
    text: nextText(),
    cells:
      block.cells?.map(({ font: _font, stretches: _stretches, ...cell }) => ({ ...cell, text: nextText() })) ?? null,
  }));
}

/**
 * In a law the numbering says how the parts nest, and the heading styles do not: typists give one style to parts and
 * chapters alike, forget it here, and let it run on into a clause there. A title without a number stays one.
 */
function withoutStylesOfLaw(blocks: RepairedBlock[]): RepairedBlock[] {
  const articles = blocks.filter(({ text }) => opensArticle(text)).length;
  const otherHeadings = blocks.filter(({ text, headingLevel }) => headingLevel !== null && !opensArticle(text)).length;
  if (articles < MIN_ARTICLES_OF_LAW || articles < otherHeadings) return blocks;
  const isNumbered = (text: string) => parseNumberingMarker(text) ?? parseClauseMarker(text);
  const isTitle = (text: string) => text.length <= MAX_HEADING_CHARS && !endsSentence(text) && !isNumbered(text);
  return blocks.map((block) =>
    block.headingLevel === null
      ? block
      : { ...block, type: isTitle(block.text) ? "heading" : "paragraph", headingLevel: null },
  );
}

export function readOfficeBlocks(kind: "docx" | "pptx", routed: RoutedPage): BlockDraft[] {
  const { pageNo } = routed.page;
  const blocks = withRepairedTexts(routed);
  let inContents = false;
  return (kind === "docx" ? withoutStylesOfLaw(blocks) : blocks).map((block) => {
    const { text, cells, bbox, docxPath, sizeRatio, bold, headingLevel } = block;
    const isEntry = block.tocEntry || (inContents && headingLevel === null && !cells && isContentsLine(text, true));
    inContents = isEntry || isContentsTitle(text);
    const type = isEntry ? "list_item" : typeOf(block);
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
