/** The parts of a read document, for tests and benchmarks. */
import type { Chunk } from "#core/documents/chunk.ts";
import type { DocumentBlock, DocumentPage, DocumentReading, DocumentSection } from "#core/documents/reading.ts";

/**
 * Builds the pages, blocks, sections, readings and chunks of a document from plain defaults, over
 * which the given fields are spread last. Ids are made from the document's id and a number, so a
 * test can refer to a block or section without holding it. The pieces do not adjust to each other:
 * a field that is replaced leaves those computed beside it as they were.
 */
export const testPage = (fields: Partial<DocumentPage> = {}): DocumentPage => ({
  pageNo: 1,
  pageLabel: null,
  width: 595.3,
  height: 842,
  slide: false,
  route: "text_ok",
  status: "ok",
  chars: 100,
  brokenRatio: 0,
  legacyEncoding: null,
  legacyRatio: 0,
  syllableRatio: 0.98,
  imageRatio: null,
  ...fields,
});

/**
 * Block 3 of page 2 gets the order 203, so blocks sort by page and then by number as long as a
 * page has at most 100.
 */
export const testBlock = (
  documentId: string,
  pageNo: number,
  number: number,
  fields: Partial<DocumentBlock> = {},
): DocumentBlock => ({
  id: `${documentId}:p${pageNo}:b${number}`,
  pageNo,
  docxPath: null,
  bbox: { x: 0.1, y: 0.1, w: 0.8, h: 0.05 },
  bboxQuality: "exact",
  type: "paragraph",
  level: null,
  order: pageNo * 100 + number,
  sectionId: null,
  text: "",
  latex: null,
  cells: null,
  uncertain: [],
  continuesFrom: null,
  continuesTo: null,
  source: "pdf_text",
  ...fields,
});

/**
 * By default the section covers one block, as lastBlock repeats the argument; a longer section
 * must give lastBlock and the pages itself.
 */
export const testSection = (
  documentId: string,
  number: number,
  firstBlock: string,
  fields: Partial<DocumentSection> = {},
): DocumentSection => ({
  id: `${documentId}:s${number}`,
  numbering: null,
  title: "",
  level: 1,
  parentId: null,
  order: number,
  firstBlock,
  lastBlock: firstBlock,
  firstPage: 1,
  lastPage: 1,
  summary: null,
  summaryEvidence: [],
  ...fields,
});

/**
 * The spread is shallow: a given report replaces the default one whole.
 */
export const testReading = (fields: Partial<DocumentReading> = {}): DocumentReading => ({
  pages: [testPage()],
  blocks: [],
  sections: [],
  nodes: [],
  edges: [],
  report: {
    pagesRead: 1,
    pagesTotal: 1,
    numberingGaps: [],
    orphanBlocks: [],
    tableColumnMismatches: [],
    unresolvedRefs: 0,
    stitchPending: [],
    objectsUnread: 0,
    pass: true,
  },
  status: "read_not_mapped",
  ...fields,
});

/**
 * The length is taken from the argument, so a text passed in fields needs its own chars. The
 * default block id is that of testBlock(documentId, 1, 1).
 */
export const testChunk = (documentId: string, order: number, text: string, fields: Partial<Chunk> = {}): Chunk => ({
  id: `${documentId}:c${order}`,
  sectionId: null,
  order,
  unit: "passage",
  label: null,
  path: "",
  text,
  chars: text.length,
  blockIds: [`${documentId}:p1:b1`],
  rows: null,
  firstPage: 1,
  lastPage: 1,
  positions: [{ page: 1, docxPath: null }],
  keywords: [],
  questions: [],
  enrichedBy: null,
  ...fields,
});
