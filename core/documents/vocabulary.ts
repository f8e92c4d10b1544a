/**
 * The words for the documents that a teacher imports, and their limits. The document worker reads a file in these
 * words, the main process stores and searches it, the interface shows it.
 */
import { z } from "zod";
import type { Level } from "../base/vocabularies.ts";

/** An image is a JPEG or a PNG. */
export const DOCUMENT_KINDS = ["pdf", "docx", "pptx", "image"] as const;
export const DocumentKind = z.enum(DOCUMENT_KINDS);
export type DocumentKind = z.infer<typeof DocumentKind>;

/** Decides how a document is cut into chunks. */
export const GENRES = [
  "textbook",
  "course_text",
  "syllabus",
  "program",
  "regulation",
  "slides",
  "exam",
  "other",
] as const;
export const Genre = z.enum(GENRES);
export type Genre = z.infer<typeof Genre>;

/** As the teacher sees them and as the assistant is told. */
export const GENRE_LABELS: Record<Genre, string> = {
  textbook: "Sách giáo khoa",
  course_text: "Giáo trình",
  syllabus: "Đề cương học phần",
  program: "CTĐT",
  regulation: "Văn bản quy định",
  slides: "Slide bài giảng",
  exam: "Đề thi",
  other: "Khác",
};

/** The detection rules, the AI, or the teacher. */
export const GENRE_SOURCES = ["detected", "model", "user"] as const;
export const GenreSource = z.enum(GENRE_SOURCES);
export type GenreSource = z.infer<typeof GenreSource>;

/**
 * "reading": the worker has the file. "partial": stored, and some pages still wait for text recognition.
 * "read_not_mapped": no page waits, the sections are not summarised yet. After that, "ok" when nothing was left
 * open, else "ok_flagged". "needs_review": a page does.
 */
export const READING_STATUSES = ["reading", "partial", "ok", "ok_flagged", "needs_review", "read_not_mapped"] as const;
export const ReadingStatus = z.enum(READING_STATUSES);
export type ReadingStatus = z.infer<typeof ReadingStatus>;

/**
 * How the text of a page is obtained. "converted": from a legacy font encoding. "mixed": usable text, but images cover
 * much of the page. "needs_ocr": no usable text.
 */
export const PAGE_ROUTES = ["text_ok", "converted", "mixed", "needs_ocr"] as const;
export const PageRoute = z.enum(PAGE_ROUTES);
export type PageRoute = z.infer<typeof PageRoute>;

/** "pending": the page waits for text recognition. "ok_flagged": it was not read whole, and nothing is left to try. */
export const PAGE_STATUSES = ["pending", "ok", "ok_flagged", "needs_review"] as const;
export const PageStatus = z.enum(PAGE_STATUSES);
export type PageStatus = z.infer<typeof PageStatus>;

export const BlockType = z.enum([
  "heading",
  "paragraph",
  "list_item",
  "table",
  "formula",
  "figure",
  "caption",
  "footnote",
  "header",
  "footer",
  "page_number",
]);
export type BlockType = z.infer<typeof BlockType>;

/** These belong to no section and to no chunk. */
export const PAGE_FURNITURE: readonly BlockType[] = ["header", "footer", "page_number"];

/** How precisely a block is placed on its page, most precise first. Recognised text is "approx"; "none": no box. */
export const BOX_QUALITIES = ["exact", "aligned", "approx", "none"] as const;
export const BoxQuality = z.enum(BOX_QUALITIES);
export type BoxQuality = z.infer<typeof BoxQuality>;

/** "ocr_tile": recognised from one tile of a prepared page. */
export const BLOCK_SOURCES = ["pdf_text", "pdf_text_converted", "docx", "pptx", "ocr", "ocr_tile"] as const;
export const BlockSource = z.enum(BLOCK_SOURCES);
export type BlockSource = z.infer<typeof BlockSource>;

/** The named things of a document. "clo" and "plo" are the learning outcomes of a course and of a programme. */
export const NODE_KINDS = [
  "term",
  "table",
  "figure",
  "formula",
  "clo",
  "plo",
  "course",
  "week",
  "assessment",
  "article",
  "clause",
  "point",
] as const;
export const NodeKind = z.enum(NODE_KINDS);
export type NodeKind = z.infer<typeof NodeKind>;

/** The last four relate the things of a study programme; the reading itself finds none of them. */
export const EDGE_KINDS = [
  "contains",
  "next",
  "continues",
  "refers_to",
  "defines",
  "mentions",
  "maps_to",
  "prerequisite",
  "assesses",
] as const;
export const EdgeKind = z.enum(EDGE_KINDS);
export type EdgeKind = z.infer<typeof EdgeKind>;

export const EDGE_RESOLVERS = ["regex", "model"] as const;
export const EdgeResolver = z.enum(EDGE_RESOLVERS);
export type EdgeResolver = z.infer<typeof EdgeResolver>;

/** The font encodings in which Vietnamese was written before Unicode. */
export const LEGACY_ENCODINGS = ["tcvn3", "vni", "vps", "viscii"] as const;
export const LegacyEncoding = z.enum(LEGACY_ENCODINGS);
export type LegacyEncoding = z.infer<typeof LegacyEncoding>;

/**
 * Why two blocks on either side of a page break were left apart: a heading may begin there, the tables differ in
 * columns, or it is unclear whether the table goes on.
 */
export const STITCH_REASONS = ["sentence_or_heading", "table_columns", "table_or_paragraph"] as const;
export const StitchReason = z.enum(STITCH_REASONS);
export type StitchReason = z.infer<typeof StitchReason>;

/**
 * What a document remembers of a failed read; every other failure is an "INTERNAL_ERROR". After "READING_CRASHED" it is
 * still to be read.
 */
export const DOCUMENT_READ_ERRORS = [
  "DOCUMENT_UNREADABLE",
  "DOCUMENT_ENCRYPTED",
  "DOCUMENT_UNSUPPORTED",
  "DOCUMENT_TOO_MANY_PAGES",
  "INTERNAL_ERROR",
  "READING_CRASHED",
] as const;
export const DocumentReadError = z.enum(DOCUMENT_READ_ERRORS);
export type DocumentReadError = z.infer<typeof DocumentReadError>;

/** The most pages or slides of a document. */
export const MAX_DOCUMENT_PAGES = 300;

const MIB = 1024 * 1024;

/** The largest file, in bytes, that a project of each level takes. */
export const DOCUMENT_SIZE_CAPS: Record<Level, number> = { k12: 12 * MIB, course: 80 * MIB, program: 80 * MIB };

export const DOCUMENT_NAME_MAX = 255;

/** The most blocks that a `ChunkCheck` names. */
export const CHUNK_CHECK_MAX_BLOCKS = 200;

/** The section of the blocks before the first heading; also stands in for an empty title. */
export const FRONT_SECTION_TITLE = "Phần đầu tài liệu";

/** Stands in `docxPath` of a block that was read from the speaker notes of a slide. */
export const NOTES_PATH = "notes";
