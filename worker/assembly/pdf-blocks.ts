/** Lays out pages of runs, which come from a PDF or from text recognition, into blocks. */
import type { BoundingBox } from "#core/documents/reading.ts";
import type { BlockType } from "#core/documents/vocabulary.ts";
import type { BlockDraft } from "../block-draft.ts";
import { orderColumns } from "../layout/columns.ts";
import { baseFontSize, boxOf, buildFragments, type PageBlock, type TextFragment } from "../layout/fragments.ts";
import { markPageFurniture } from "../layout/furniture.ts";
import { buildBlocks } from "../layout/paragraphs.ts";
import { takeRuledTables } from "../layout/ruled-tables.ts";
import type { Box, ReadPage } from "../read-page.ts";
import type { RoutedPage } from "./page-route.ts";

type PlacedDraft = BlockDraft & { bbox: BoundingBox };

export const clampFraction = (value: number) => (value > 0 ? Math.min(1, value) : 0);

/** The size of the page on which its runs are placed. */
const sizeAsRead = ({ width, height, turn = 0 }: ReadPage) =>
  turn % 2 === 0 ? { width, height } : { width: height, height: width };

/** In fractions of the page as it is shown. */
function relativeBox({ x0, x1, y0, y1 }: Box, page: ReadPage): BoundingBox {
  const { width, height } = sizeAsRead(page);
  let [x, y, w, h] = [x0 / width, y0 / height, (x1 - x0) / width, (y1 - y0) / height];
  for (let quarter = 0; quarter < (page.turn ?? 0); quarter += 1) [x, y, w, h] = [1 - y - h, x, h, w];
  return { x: clampFraction(x), y: clampFraction(y), w: clampFraction(w), h: clampFraction(h) };
}

function fragmentsOf({ page, texts, usable }: RoutedPage) {
  // A soft hyphen that no conversion made a letter was painted, and so is a hyphen.
  const repaired = page.runs.map((run, index) => ({ ...run, text: texts[index]!.replaceAll("\u00ad", "-") }));
  const shown = usable ? repaired : [];
  const level = shown.filter(({ slanted }) => !slanted);
  const { tables, runs } = takeRuledTables(level, page.rules ?? []);
  return { tables, fragments: buildFragments(runs), slanted: buildFragments(shown.filter(({ slanted }) => slanted)) };
}

const blockOf = (type: BlockType, fragment: TextFragment): PageBlock => {
  const { text, size, bold } = fragment;
  return { type, text, cells: null, box: boxOf([fragment]), size, bold };
};

/** The blocks of each page in reading order, and the number printed on it. */
function layOut(routed: readonly RoutedPage[], recognised: boolean) {
  const pages = routed.map((each) => ({ ...each, ...fragmentsOf(each), ...sizeAsRead(each.page) }));
  const furniture = markPageFurniture(pages);
  const bodyOf = (fragments: TextFragment[]) => fragments.filter((fragment) => !furniture.has(fragment));
  const furnitureOf = (fragments: TextFragment[]) =>
    fragments.flatMap((fragment) => {
      const type = furniture.get(fragment)?.kind;
      return type ? blockOf(type, fragment) : [];
    });
  const baseSizeOf = (some: typeof pages) =>
    baseFontSize(some.flatMap(({ fragments, tables }) => [...bodyOf(fragments), ...tables]));
  const commonSize = baseSizeOf(pages);

  return pages.map((each) => {
    const { page, width, height, fragments, slanted, tables, legacyEncoding } = each;
    // Every page of a scan was taken from a distance of its own.
    const baseSize = recognised ? baseSizeOf([each]) : commonSize;
    const draftOf = ({ box, size, ...block }: PageBlock): PlacedDraft => ({
      ...block,
      pageNo: page.pageNo,
      bbox: relativeBox(box, page),
      docxPath: null,
      source: recognised ? "ocr" : legacyEncoding ? "pdf_text_converted" : "pdf_text",
      sizeRatio: size / baseSize,
      headingLevel: null,
      joinedToPrevious: false,
    });
    const blocks = [
      ...furnitureOf(fragments.filter(({ base }) => base < height / 2)),
      ...buildBlocks(orderColumns([...bodyOf(fragments), ...tables], width), baseSize),
      ...furnitureOf(fragments.filter(({ base }) => base >= height / 2)),
    ];
    const marks = slanted.map((fragment) => ({ ...draftOf(blockOf("paragraph", fragment)), slanted: true }));
    return {
      pageNo: page.pageNo,
      blocks: interleave(marks, blocks.map(draftOf)),
      printedNumber: fragments.map((each) => furniture.get(each)?.label).find(Boolean),
    };
  });
}

/** Both lists keep their order; a block of the page's own comes before the first recognised one that begins below it. */
function interleave(own: readonly PlacedDraft[], recognised: readonly PlacedDraft[]) {
  const [left, blocks] = [[...recognised], [] as PlacedDraft[]];
  for (const block of own) {
    while (left[0] && left[0].bbox.y < block.bbox.y) blocks.push(left.shift()!);
    blocks.push(block);
  }
  return [...blocks, ...left];
}

/**
 * The blocks of all pages in reading order, and for each page the number printed on it. Recognised text is laid out
 * apart from a page's own, so that no watermark gets into its sentences.
 */
export function readPdfBlocks(routed: readonly RoutedPage[]) {
  const scans = layOut(
    routed.flatMap(({ recognised }) => recognised ?? []),
    true,
  );
  const scanOf = new Map(scans.map((scan) => [scan.pageNo, scan]));
  const pages = layOut(routed, false);
  return {
    blocks: pages.flatMap(({ pageNo, blocks }): BlockDraft[] => interleave(blocks, scanOf.get(pageNo)?.blocks ?? [])),
    printedNumbers: pages.map(({ pageNo, printedNumber }) => printedNumber ?? scanOf.get(pageNo)?.printedNumber),
  };
}
