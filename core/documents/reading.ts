/**
 * What reading a document yields: the document worker sends it, the main process checks and stores it piece by piece,
 * the interface shows pages and report. Every piece is named by the document's id, a colon and a tag, so the first 36
 * characters of any id name its document.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, PositiveInt } from "../base/values.ts";
import {
  BlockSource,
  BlockType,
  BoxQuality,
  CHUNK_CHECK_MAX_BLOCKS,
  EdgeKind,
  EdgeResolver,
  LegacyEncoding,
  MAX_DOCUMENT_PAGES,
  NodeKind,
  PageRoute,
  PageStatus,
  ReadingStatus,
  StitchReason,
} from "./vocabulary.ts";

/** The source of the pattern that opens every id of a reading: a UUID in lower case. */
export const DOCUMENT_ID_PATTERN = "[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}";

/** The fourth block of page 3 ends in `:p3:b4`, the second section of the document in `:s2`. */
export const BLOCK_ID_PATTERN = new RegExp(`^${DOCUMENT_ID_PATTERN}:p\\d{1,3}:b\\d{1,5}$`);
export const SECTION_ID_PATTERN = new RegExp(`^${DOCUMENT_ID_PATTERN}:s\\d{1,5}$`);
export const NODE_ID_PATTERN = new RegExp(`^${DOCUMENT_ID_PATTERN}:n\\d{1,5}$`);

export const documentIdOf = (partId: string) => partId.split(":", 1)[0]!;

export const BlockId = z.string().regex(BLOCK_ID_PATTERN);
export type BlockId = z.infer<typeof BlockId>;

export const SectionId = z.string().regex(SECTION_ID_PATTERN);
export type SectionId = z.infer<typeof SectionId>;

export const NodeId = z.string().regex(NODE_ID_PATTERN);
export type NodeId = z.infer<typeof NodeId>;

export const PageNo = z.int().min(1).max(MAX_DOCUMENT_PAGES);
export type PageNo = z.infer<typeof PageNo>;

export const Fraction = z.number().min(0).max(1);
export type Fraction = z.infer<typeof Fraction>;

/** In fractions of the page's width and height, from its top left corner. */
export const BoundingBox = z.strictObject({ x: Fraction, y: Fraction, w: Fraction, h: Fraction });
export type BoundingBox = z.infer<typeof BoundingBox>;

/** Rows and columns count from 0. */
export const BlockTableCell = z.strictObject({
  row: Count,
  col: Count,
  rowSpan: PositiveInt,
  colSpan: PositiveInt,
  text: z.string(),
  header: z.boolean(),
});
export type BlockTableCell = z.infer<typeof BlockTableCell>;

/** A page, or a slide. */
export const DocumentPage = z.strictObject({
  pageNo: PageNo,
  /** The number printed on the page. */
  pageLabel: Utf16Text(0, 20).nullable(),
  /** In the units of the file: points of a PDF page, pixels of an image. A Word document is one page of 1 by 1. */
  width: z.number().positive(),
  height: z.number().positive(),
  slide: z.boolean(),
  route: PageRoute,
  status: PageStatus,
  /** White space not counted; the ratios below are shares of these characters, of the words or of the page. */
  chars: Count,
  brokenRatio: Fraction,
  /** What the text was converted from. */
  legacyEncoding: LegacyEncoding.nullable(),
  /** What still looks like legacy encoding. */
  legacyRatio: Fraction,
  /** Words that are valid Vietnamese syllables. */
  syllableRatio: Fraction,
  /** Null: not known. */
  imageRatio: Fraction.nullable(),
});
export type DocumentPage = z.infer<typeof DocumentPage>;

export const DocumentBlock = z.strictObject({
  id: BlockId,
  pageNo: PageNo,
  /** Where the block stands in a Word file, or `NOTES_PATH`. */
  docxPath: Utf16Text(1, 500).nullable(),
  bbox: BoundingBox.nullable(),
  bboxQuality: BoxQuality,
  type: BlockType,
  /** Only of a heading that opens a section. */
  level: z.int().min(1).max(9).nullable(),
  /** The place in the reading order of the whole document, from 0. */
  order: Count,
  /** The innermost section; null for page furniture and for blocks that no section holds. */
  sectionId: SectionId.nullable(),
  text: z.string(),
  latex: z.string().nullable(),
  cells: z.array(BlockTableCell).nullable(),
  /** Passages of the text that may be misread. */
  uncertain: z.array(z.string()),
  /** The other part of a sentence or table that a page break cut. */
  continuesFrom: BlockId.nullable(),
  continuesTo: BlockId.nullable(),
  source: BlockSource,
});
export type DocumentBlock = z.infer<typeof DocumentBlock>;

export const DocumentSection = z.strictObject({
  id: SectionId,
  /** As written: "Chương 2", "1.3". */
  numbering: Utf16Text(1, 40).nullable(),
  title: Utf16Text(0, 500),
  level: z.int().min(1).max(12),
  parentId: SectionId.nullable(),
  order: Count,
  firstBlock: BlockId,
  lastBlock: BlockId,
  firstPage: PageNo,
  lastPage: PageNo,
  /** Written by the AI after the reading, with the blocks that it rests on. */
  summary: z.string().nullable(),
  summaryEvidence: z.array(BlockId),
});
export type DocumentSection = z.infer<typeof DocumentSection>;

/** A thing that the document names: an article, a numbered table, a defined term. */
export const DocumentNode = z.strictObject({
  id: NodeId,
  kind: NodeKind,
  label: Utf16Text(1, 200),
  /** Further facts, such as `definition` of a term or `external` of a regulation that is only cited. */
  props: z.record(z.string(), z.union([z.string(), z.number(), z.boolean()]).nullable()),
  evidence: z.array(BlockId),
});
export type DocumentNode = z.infer<typeof DocumentNode>;

/** A relation between blocks, sections and nodes. */
export const DocumentEdge = z.strictObject({
  from: Utf16Text(1, 60),
  /** Null: the document refers to something that was not found; `target` has its words. */
  to: Utf16Text(1, 60).nullable(),
  kind: EdgeKind,
  target: Utf16Text(1, 200).nullable(),
  evidence: z.array(BlockId),
  resolvedBy: EdgeResolver.nullable(),
});
export type DocumentEdge = z.infer<typeof DocumentEdge>;

/**
 * Whether the cut into chunks put every block into exactly one chunk of its own section, and every row of a long table
 * into exactly one run. A cut that failed altogether has no violations and does not pass.
 */
export const ChunkCheck = z
  .strictObject({
    chunks: Count,
    pass: z.boolean(),
    violations: Count,
    /** The first of the blocks that broke it, in reading order. */
    blocks: z.array(BlockId).max(CHUNK_CHECK_MAX_BLOCKS),
  })
  .refine((check) => !check.pass || check.violations === 0, { path: ["pass"], message: "pass cần violations bằng 0" });
export type ChunkCheck = z.infer<typeof ChunkCheck>;

/** What the reading could not settle. */
export const ReadingReport = z.strictObject({
  pagesRead: Count,
  pagesTotal: Count,
  /** Where a numbering skips, with the block that holds the later number. */
  numberingGaps: z.array(
    z.strictObject({
      kind: Utf16Text(1, 20),
      after: Utf16Text(0, 40),
      next: Utf16Text(0, 40),
      blockId: BlockId,
    }),
  ),
  /** Blocks in no section, page furniture aside. */
  orphanBlocks: z.array(BlockId),
  /** Tables that do not have the columns of the table they continue. */
  tableColumnMismatches: z.array(z.strictObject({ blockId: BlockId, expected: Count, found: Count })),
  unresolvedRefs: Count,
  /** Blocks on either side of a page break that may belong together. */
  stitchPending: z.array(z.strictObject({ from: BlockId, to: BlockId, reason: StitchReason })),
  /** Charts, formulas, embedded objects and the like; they do not keep the report from passing. */
  objectsUnread: Count,
  /** Every page is read and nothing above was found. */
  pass: z.boolean(),
  /** Added when the reading is cut into chunks. */
  g10: ChunkCheck.optional(),
});
export type ReadingReport = z.infer<typeof ReadingReport>;

/** The lists stand in reading order. */
export const DocumentReading = z.strictObject({
  pages: z.array(DocumentPage).max(MAX_DOCUMENT_PAGES),
  blocks: z.array(DocumentBlock),
  sections: z.array(DocumentSection),
  nodes: z.array(DocumentNode),
  edges: z.array(DocumentEdge),
  report: ReadingReport,
  status: ReadingStatus,
});
export type DocumentReading = z.infer<typeof DocumentReading>;

/** A document's pages by `PageRoute`. */
export const RouteCounts = z.strictObject({ text_ok: Count, converted: Count, mixed: Count, needs_ocr: Count });
export type RouteCounts = z.infer<typeof RouteCounts>;
