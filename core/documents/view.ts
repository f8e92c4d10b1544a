/** What the main process tells the interface about imported documents: a project's list, and one document as read. */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, Sha256Hex, Timestamp, Uuid } from "../base/values.ts";
import {
  BlockId,
  BlockTableCell,
  BoundingBox,
  DocumentPage,
  PageNo,
  ReadingReport,
  RouteCounts,
  SectionId,
} from "./reading.ts";
import {
  BlockSource,
  BlockType,
  BoxQuality,
  DOCUMENT_NAME_MAX,
  DocumentKind,
  DocumentReadError,
  Genre,
  GenreSource,
  ReadingStatus,
} from "./vocabulary.ts";

export const DocumentRow = z.strictObject({
  id: Uuid,
  projectId: Uuid,
  name: Utf16Text(1, DOCUMENT_NAME_MAX),
  kind: DocumentKind,
  bytes: Count,
  /** A project holds one document per digest. */
  sha256: Sha256Hex,
  pageCount: Count,
  pagesRead: Count,
  status: ReadingStatus,
  routes: RouteCounts,
  /** Pages that wait for text recognition, and how far their preparation is. */
  pagesUnread: Count,
  pagesPrepared: Count,
  pagesPrepRefused: Count,
  pagesPrepFailed: Count,
  /** Pages that wait no longer, and gave no text. */
  pagesWithoutText: Count,
  blockCount: Count,
  objectsUnread: Count,
  /** Why the last read failed. */
  readError: DocumentReadError.nullable(),
  genre: Genre.nullable(),
  genreSource: GenreSource.nullable(),
  createdAt: Timestamp,
  updatedAt: Timestamp,
});
export type DocumentRow = z.infer<typeof DocumentRow>;

export const BlockView = z.strictObject({
  id: BlockId,
  pageNo: PageNo,
  type: BlockType,
  level: z.int().min(1).max(9).nullable(),
  text: z.string(),
  cells: z.array(BlockTableCell).nullable(),
  source: BlockSource,
  sectionId: SectionId.nullable(),
  /** The sections from the outermost to the block's own, by numbering or title; then a table's or figure's label. */
  sectionPath: z.string(),
  continuesFrom: BlockId.nullable(),
  continuesTo: BlockId.nullable(),
  docxPath: Utf16Text(1, 500).nullable(),
  bbox: BoundingBox.nullable(),
  bboxQuality: BoxQuality,
});
export type BlockView = z.infer<typeof BlockView>;

export const SectionView = z.strictObject({
  id: SectionId,
  numbering: z.string().nullable(),
  title: z.string(),
  level: z.int().min(1).max(12),
  parentId: SectionId.nullable(),
  firstPage: PageNo,
  lastPage: PageNo,
  summary: Utf16Text(0, 2000).nullish(),
});
export type SectionView = z.infer<typeof SectionView>;

/** A reference in the document that points nowhere, as written. */
export const UnresolvedReference = z.strictObject({
  blockId: BlockId,
  target: Utf16Text(1, 200),
  sectionPath: z.string(),
});
export type UnresolvedReference = z.infer<typeof UnresolvedReference>;

export const DocumentView = z.strictObject({
  document: DocumentRow,
  /** AI is off for the project, so scanned pages stay unread. */
  aiOff: z.boolean(),
  pages: z.array(DocumentPage),
  sections: z.array(SectionView),
  blocks: z.array(BlockView),
  unresolved: z.array(UnresolvedReference),
  /** Null until a reading is stored. */
  report: ReadingReport.nullable(),
  /** What the AI wrote of the whole document. */
  overview: Utf16Text(0, 2000).nullish(),
});
export type DocumentView = z.infer<typeof DocumentView>;
