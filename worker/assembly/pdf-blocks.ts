/** Lays out pages of runs, which come from a PDF or from text recognition, into blocks. */
import type { BoundingBox } from "#core/documents/reading.ts";
import type { BlockDraft } from "../block-draft.ts";
import { orderColumns } from "../layout/columns.ts";
import { baseFontSize, boxOf, buildFragments, type PageBlock, type TextFragment } from "../layout/fragments.ts";
import { markPageFurniture } from "../layout/furniture.ts";
import { buildBlocks } from "../layout/paragraphs.ts";
import { takeRuledTables } from "../layout/ruled-tables.ts";
import type { Box, ReadPage } from "../read-page.ts";
import type { RoutedPage } from "./page-route.ts";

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
  const { tables, runs } = takeRuledTables(usable ? repaired : [], page.rules ?? []);
  return { tables, fragments: buildFragments(runs) };
}

/** The blocks of all pages in reading order, and for each page the number printed on it. */
export function readPdfBlocks(routed: readonly RoutedPage[]) {
  const pages = routed.map((each) => ({ ...each, ...fragmentsOf(each), ...sizeAsRead(each.page) }));
  const furniture = markPageFurniture(pages);
  const bodyOf = (fragments: TextFragment[]) => fragments.filter((fragment) => !furniture.has(fragment));
  const furnitureOf = (fragments: TextFragment[]) =>
    fragments.flatMap((fragment): PageBlock[] => {
      const { text, size, bold } = fragment;
      const type = furniture.get(fragment)?.kind;
      return type ? [{ type, text, cells: null, box: boxOf([fragment]), size, bold }] : [];
    });
  const baseSize = baseFontSize(pages.flatMap(({ fragments, tables }) => [...bodyOf(fragments), ...tables]));

  const blocks = pages.flatMap(({ page, width, height, fragments, tables, legacyEncoding }) =>
    [
      ...furnitureOf(fragments.filter(({ base }) => base < height / 2)),
      ...buildBlocks(orderColumns([...bodyOf(fragments), ...tables], width), baseSize),
      ...furnitureOf(fragments.filter(({ base }) => base >= height / 2)),
    ].map(
      ({ box, size, ...block }): BlockDraft => ({
        ...block,
        pageNo: page.pageNo,
        bbox: relativeBox(box, page),
        docxPath: null,
        source: legacyEncoding ? "pdf_text_converted" : "pdf_text",
        sizeRatio: size / baseSize,
        headingLevel: null,
        joinedToPrevious: false,
      }),
    ),
  );
  const printedNumbers = pages.map(({ fragments }) =>
    fragments.map((each) => furniture.get(each)?.label).find(Boolean),
  );
  return { blocks, printedNumbers };
}
