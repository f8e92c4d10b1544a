/** The last stage of a read: from the pages of any kind of file to the reading that the main process stores. */

import { truncateText } from "#core/base/plain-text.ts";
import type { DocumentBlock, DocumentPage, DocumentReading, DocumentSection } from "#core/documents/reading.ts";
import { type BlockDraft, isFurniture } from "../block-draft.ts";
import { buildDocumentGraph } from "../graph/document-graph.ts";
import type { GraphRef } from "../graph/draft.ts";
import { findNumberingGaps } from "../graph/numbering-gaps.ts";
import { buildSections, type SectionEntry, type SectionTree } from "../graph/sections.ts";
import { type CrossPageLink, findTableColumnMismatches, linkAcrossPages } from "../layout/continuation.ts";
import type { OcrPageLines } from "../messages.ts";
import type { ReadPages } from "../read-page.ts";
import { readOfficeBlocks } from "./office-blocks.ts";
import { provenOfficeFonts } from "./office-runs.ts";
import { pageRoute, type RoutedPage } from "./page-route.ts";
import { clampFraction, readPdfBlocks } from "./pdf-blocks.ts";
import { takeRecognisedText } from "./recognised-text.ts";

const MAX_PAGE_LABEL = 20;
const MAX_GAP_LABEL = 40;
/**
 * Limits only the level written on a heading block. A section at level 12 gives its heading block
 * level 9, while its section record keeps 12.
 */
const MAX_HEADING_LEVEL = 9;

/** From places in the lists to ids. Blocks are counted anew on each page. */
function Ids(documentId: string, drafts: readonly BlockDraft[]) {
  let number = 0;
  const blockIds = drafts.map(({ pageNo }, index) => {
    // Drafts on pages 1, 1, 2 get b1, b2, b1. Only the draft just before is compared, so the
    // drafts of a page must stand together: a page that came back later would start at b1 again
    // and repeat ids. The first draft has none before it and starts at 1.
    number = drafts[index - 1]?.pageNo === pageNo ? number + 1 : 1;
    return `${documentId}:p${pageNo}:b${number}`;
  });
  // The names block, section and node are also the values of "of" in a GraphRef, which lets
  // assembleReading pick the right function with ids[of].
  return {
    block: (index: number) => blockIds[index]!,
    section: (index: number) => `${documentId}:s${index + 1}`,
    node: (index: number) => `${documentId}:n${index + 1}`,
  };
}
type Ids = ReturnType<typeof Ids>;

function pageRecord(routed: RoutedPage, printedNumber: string | null | undefined): DocumentPage {
  const { page, route, status, chars, legacyEncoding } = routed;
  const { pageNo, width, height, slide, imageRatio } = page;
  // A number found printed on the page wins over the label that came with the page. For Word and
  // PowerPoint files the list of printed numbers is empty, so the lookup gives undefined and the
  // page's own label is used.
  const label = printedNumber ?? page.label;
  return {
    pageNo,
    pageLabel: label === null ? null : truncateText(label, MAX_PAGE_LABEL),
    width,
    height,
    slide,
    route,
    status,
    chars,
    brokenRatio: clampFraction(routed.brokenRatio),
    legacyEncoding,
    legacyRatio: clampFraction(routed.legacyRatio),
    syllableRatio: routed.syllableRatio,
    imageRatio: imageRatio === null ? null : clampFraction(imageRatio),
  };
}

/**
 * Turns drafts into stored blocks. Sections and links speak of a draft by its place in the list,
 * and that place also becomes the block's order, so the drafts must be in the same order here as
 * when the tree and the links were made.
 */
function blockRecords(drafts: BlockDraft[], { sectionOf }: SectionTree, links: CrossPageLink[], ids: Ids) {
  // Both maps hold the same links, read from either end: a link from 4 to 7 gives block 7 the id
  // of 4 in continuesFrom, and block 4 the id of 7 in continuesTo.
  const continuesFrom = new Map(links.map(({ from, to }) => [to, ids.block(from)]));
  const continuesTo = new Map(links.map(({ from, to }) => [from, ids.block(to)]));
  return drafts.map(({ pageNo, docxPath, bbox, type, text, cells, source }, order): DocumentBlock => {
    const section = sectionOf[order];
    // Recognised text is tested first, so its box counts as approximate even where there is one. A
    // level is given only to a heading that opens its section; other headings get null.
    return {
      id: ids.block(order),
      pageNo,
      docxPath,
      bbox,
      bboxQuality: source === "ocr" ? "approx" : bbox ? "exact" : "none",
      type,
      level: type === "heading" && section?.first === order ? Math.min(MAX_HEADING_LEVEL, section.level) : null,
      order,
      sectionId: section ? ids.section(section.index) : null,
      text,
      latex: null,
      cells,
      uncertain: [],
      continuesFrom: continuesFrom.get(order) ?? null,
      continuesTo: continuesTo.get(order) ?? null,
      source,
    };
  });
}

/**
 * Ids count from one and order from zero: the first section of document d is "d:s1" with order 0.
 * A section at the top has no parent, and its parentId stays empty.
 */
const sectionRecord = (section: SectionEntry, ids: Ids): DocumentSection => ({
  id: ids.section(section.index),
  numbering: section.numbering,
  title: section.title,
  level: section.level,
  parentId: section.parent && ids.section(section.parent.index),
  order: section.index,
  firstBlock: ids.block(section.first),
  lastBlock: ids.block(section.last),
  firstPage: section.firstPage,
  lastPage: section.lastPage,
  summary: null,
  summaryEvidence: [],
});

/**
 * One pending page makes the whole reading partial, whatever the others gave, so that test comes
 * first. Furniture does not count as text, but a table does even when its own text is empty. A
 * file of blank pages that are all "ok" still ends as "read_not_mapped".
 */
function readingStatus(pages: RoutedPage[], drafts: BlockDraft[]) {
  if (pages.some(({ status }) => status === "pending")) return "partial";
  // Where nothing could be read there is no summary to wait for.
  const hasText = drafts.some((draft) => !isFurniture(draft) && (draft.text !== "" || draft.cells));
  const gaveNothing = !hasText && pages.some(({ status }) => status !== "ok");
  return gaveNothing ? "ok_flagged" : "read_not_mapped";
}

/**
 * Until the ids are made, all stages refer to blocks by their index in drafts. Text is repaired
 * and joined with recognised lines first, then blocks are formed, linked across pages, put into
 * sections and made into a graph; each stage needs the result of those before it.
 */
export function assembleReading(
  { kind, pages }: ReadPages,
  documentId: string,
  ocr: readonly OcrPageLines[] = [],
): DocumentReading {
  const linesOf = new Map(ocr.map(({ pageNo, lines }) => [pageNo, lines]));
  // Fonts are judged over all pages before any page is repaired, so a page with too little text to
  // show its encoding is read by what the others proved.
  const fonts = provenOfficeFonts(pages);
  const routed = pages.map((page) => takeRecognisedText(pageRoute(kind, page, fonts), linesOf.get(page.pageNo)));
  const { blocks: drafts, printedNumbers } =
    kind === "docx" || kind === "pptx"
      ? { blocks: routed.flatMap((page) => readOfficeBlocks(kind, page)), printedNumbers: [] }
      : readPdfBlocks(routed);
  // Every slide stands for itself.
  const { links, pending } = kind === "pptx" ? { links: [], pending: [] } : linkAcrossPages(drafts);
  const tree = buildSections(drafts);
  const { nodes, edges } = buildDocumentGraph(drafts, tree, links);

  const ids = Ids(documentId, drafts);
  const idOf = ({ of, index }: GraphRef) => ids[of](index);
  const blocks = blockRecords(drafts, tree, links, ids);
  // The pass mark below goes through each list in this object, so a list added here also makes a
  // reading fail as soon as it has an entry.
  const findings = {
    numberingGaps: findNumberingGaps(tree.sections, nodes).map((gap) => ({
      kind: gap.kind,
      after: truncateText(gap.after, MAX_GAP_LABEL),
      next: truncateText(gap.next, MAX_GAP_LABEL),
      blockId: ids.block(gap.first),
    })),
    orphanBlocks: blocks.filter((block) => block.sectionId === null && !isFurniture(block)).map(({ id }) => id),
    tableColumnMismatches: findTableColumnMismatches(drafts).map(({ index, ...widths }) => ({
      blockId: ids.block(index),
      ...widths,
    })),
    stitchPending: pending.map(({ from, to, reason }) => ({ from: ids.block(from), to: ids.block(to), reason })),
  };
  // An edge whose target was not found keeps null in "to". It stays in the stored edges and is
  // counted here, and a single one prevents a pass.
  const unresolvedRefs = edges.filter(({ to }) => to === null).length;
  // A flagged page counts as read; only a pending one does not. With three pages of which one is
  // pending, pagesRead is 2 and the reading cannot pass.
  const pagesRead = routed.filter(({ status }) => status !== "pending").length;
  const isWhole = pagesRead === pages.length;
  return {
    pages: routed.map((page, index) => pageRecord(page, printedNumbers[index])),
    blocks,
    sections: tree.sections.map((section) => sectionRecord(section, ids)),
    nodes: nodes.map((node, index) => ({ ...node, id: ids.node(index), evidence: node.evidence.map(ids.block) })),
    edges: edges.map((edge) => ({
      ...edge,
      from: idOf(edge.from),
      to: edge.to && idOf(edge.to),
      evidence: edge.evidence.map(ids.block),
    })),
    report: {
      pagesRead,
      pagesTotal: pages.length,
      ...findings,
      unresolvedRefs,
      objectsUnread: pages.flatMap((page) => page.blocks).filter(({ unread }) => unread).length,
      pass: isWhole && unresolvedRefs === 0 && Object.values(findings).every((list) => list.length === 0),
    },
    status: readingStatus(routed, drafts),
  };
}
