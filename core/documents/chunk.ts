/**
 * The chunks into which the main process cuts a document that was read: the units that the search finds and that the
 * assistant is given. The store checks them, the interface shows them. Sizes count UTF-16 units.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count } from "../base/values.ts";
import { BlockId, BoundingBox, DOCUMENT_ID_PATTERN, PageNo, SectionId } from "./reading.ts";
import { BoxQuality } from "./vocabulary.ts";

/** Flowing text takes the next unit while the joined text stays within the target… */
export const CHUNK_TARGET_CHARS = 1500;
/** …and, while it is still shorter than this, as long as it stays within the maximum. */
export const CHUNK_SMALL_CHARS = 800;
export const CHUNK_MAX_CHARS = 2400;
/** Flowing text shorter than this is merged into its neighbour when both fit the maximum. */
export const CHUNK_MERGE_BELOW_CHARS = 200;
export const CHUNK_LABEL_MAX = 80;
export const PATH_SEPARATOR = " › ";

/** "table_rows": a run of the rows of a long table. "article" and "question": of a regulation and of an exam. */
export const ChunkUnit = z.enum([
  "passage",
  "table",
  "table_rows",
  "list",
  "slide",
  "article",
  "question",
  "figure",
  "section_summary",
]);
export type ChunkUnit = z.infer<typeof ChunkUnit>;

/** The document's id, then the place of the chunk in it, from 1: `…:c12`. */
export const CHUNK_ID_PATTERN = new RegExp(`^${DOCUMENT_ID_PATTERN}:c\\d{1,5}$`);
export const ChunkId = z.string().regex(CHUNK_ID_PATTERN);
export type ChunkId = z.infer<typeof ChunkId>;

/** Rows of one table block, numbered as its cells are, the last one included. */
export const RowRange = z
  .strictObject({ block: BlockId, from: Count, to: Count })
  .refine((range) => range.from <= range.to, { path: ["to"], message: "from không sau to" });
export type RowRange = z.infer<typeof RowRange>;

/** Where a chunk lies on one page: in a box that covers its blocks, or at a place in a Word file. */
export const ChunkPosition = z.union([
  z.strictObject({ page: PageNo, bbox: BoundingBox.nullable(), quality: BoxQuality }),
  z.strictObject({ page: PageNo, docxPath: Utf16Text(1, 500).nullable() }),
]);
export type ChunkPosition = z.infer<typeof ChunkPosition>;

export const Chunk = z
  .strictObject({
    id: ChunkId,
    sectionId: SectionId.nullable(),
    order: z.int().min(1).max(99_999),
    unit: ChunkUnit,
    /** A short name: "Điều 5", "Câu 3", the caption of a table. */
    label: Utf16Text(1, CHUNK_LABEL_MAX).nullable(),
    /** The sections that hold the chunk, as `sectionPath` of a `BlockView`. */
    path: Utf16Text(0, 2000),
    /** One line break between blocks. */
    text: z.string(),
    chars: Count,
    blockIds: z.array(BlockId).min(1),
    rows: z.array(RowRange).min(1).nullable(),
    firstPage: PageNo,
    lastPage: PageNo,
    /** One for each page that the chunk touches. */
    positions: z.array(ChunkPosition).min(1),
    /** Only a section's summary has keywords and the questions that it answers. */
    keywords: z.array(Utf16Text(1, 200)).max(8),
    questions: z.array(Utf16Text(1, 500)).max(3),
    enrichedBy: z.enum(["model", "user"]).nullable(),
  })
  .refine((chunk) => chunk.id.endsWith(`:c${chunk.order}`), { path: ["id"], message: "mã đoạn theo thứ tự" })
  .refine((chunk) => (chunk.rows !== null) === (chunk.unit === "table_rows"), {
    path: ["rows"],
    message: "rows chỉ ở table_rows",
  })
  .refine((chunk) => chunk.firstPage <= chunk.lastPage, { path: ["lastPage"], message: "trang cuối trước trang đầu" })
  .refine((chunk) => chunk.chars === chunk.text.length, { path: ["chars"], message: "chars là độ dài của text" })
  .refine(
    ({ unit, keywords, questions, enrichedBy }) =>
      unit === "section_summary" || (keywords.length === 0 && questions.length === 0 && enrichedBy === null),
    { path: ["keywords"], message: "từ khoá chỉ ở dòng section_summary" },
  )
  .refine((chunk) => chunk.unit !== "section_summary" || chunk.sectionId !== null, {
    path: ["sectionId"],
    message: "tóm tắt mục cần mục",
  });
export type Chunk = z.infer<typeof Chunk>;
