/**
 * The search in a project's documents: what the main process asks of it, and the passages that it gives to the
 * assistant and, as a test and a preview, to the interface. Sizes count UTF-16 units.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, Hex8, Uuid } from "../base/values.ts";
import { CHUNK_ID_PATTERN, ChunkId, ChunkUnit } from "./chunk.ts";
import {
  BLOCK_ID_PATTERN,
  BlockId,
  Fraction,
  NODE_ID_PATTERN,
  PageNo,
  SECTION_ID_PATTERN,
  SectionId,
} from "./reading.ts";
import { DOCUMENT_NAME_MAX, Genre } from "./vocabulary.ts";

export const RETRIEVAL_QUERY_MAX = 4000;
/** The budget of what is searched for one message; also the longest passage that the assistant is given. */
export const CONTEXT_BUDGET_CHARS = 12_000;
/** Full-text hits become seeds, the best first, until there are this many of all kinds. */
export const RETRIEVAL_MAX_SEEDS = 12;
/** A hit that scores lower than this share of the best hit is no seed. */
export const RETRIEVAL_MIN_FTS_SCORE = 0.25;
/** Fuses the lists of hits: place i of a list, from 0, adds 1 / (`RRF_K` + i + 1). */
export const RRF_K = 60;
export const FTS_ROW_LIMIT = 30;
export const RETRIEVAL_MAX_PASSAGES = 60;
export const RETRIEVAL_MAX_ANCHORS = 100;

/** Shares of a request's budget: for one widening of a seed, for the document headers, for everything together. */
export const EXPAND_BUDGET_SHARE = 0.4;
export const HEADER_BUDGET_SHARE = 0.15;
export const RESULT_BUDGET_SHARE = 0.95;

/** When the assistant reads documents whole, it gets at most this many and this much of them. */
export const WHOLE_TEXT_MAX_DOCUMENTS = 3;
export const WHOLE_TEXT_BUDGET_CHARS = 150_000;

/** What the search test shows as the limit, in KB of UTF-8 text, beside the size of what would be sent. */
export const SEND_LIMIT_KB = 16;

/** How much each column of the full-text index counts in the ranking. */
export const SEARCH_WEIGHTS = {
  label: 10,
  path: 10,
  keywords: 30,
  questions: 20,
  sectionKeywords: 5,
  body: 2,
} as const;

/** Words that a query loses before the search. */
export const STOP_WORDS = ["của", "và", "các", "những", "là", "được", "cho", "trong", "với"];

/** A query that holds either form searches for both. */
export const ABBREVIATIONS = [
  ["CTĐT", "chương trình đào tạo"],
  ["HP", "học phần"],
  ["CĐR", "chuẩn đầu ra"],
  ["CLO", "chuẩn đầu ra học phần"],
  ["PLO", "chuẩn đầu ra của chương trình"],
] as const;

/** The pieces of a reading that can be asked for, each with the pattern of its ids. */
export const ANCHOR_KINDS = ["section", "node", "block", "chunk"] as const;
export const ANCHOR_ID_PATTERNS: Record<(typeof ANCHOR_KINDS)[number], RegExp> = {
  section: SECTION_ID_PATTERN,
  node: NODE_ID_PATTERN,
  block: BLOCK_ID_PATTERN,
  chunk: CHUNK_ID_PATTERN,
};

export const Anchor = z
  .strictObject({ kind: z.enum(ANCHOR_KINDS), id: Utf16Text(0, 60) })
  .refine((anchor) => ANCHOR_ID_PATTERNS[anchor.kind].test(anchor.id), {
    path: ["id"],
    message: "mã không đúng loại neo",
  });
export type Anchor = z.infer<typeof Anchor>;

/** What the search adds around each chunk that it found. */
export const ExpandOptions = z.strictObject({
  /** The rest of the chunk's article, question or section, when it fits the budget. */
  parent: z.boolean(),
  /** Otherwise so many chunks on each side. */
  neighbors: z.literal([0, 1, 2]),
  refersTo: z.boolean(),
  definitions: z.boolean(),
});
export type ExpandOptions = z.infer<typeof ExpandOptions>;

export const EXPAND_ALL: ExpandOptions = { parent: true, neighbors: 1, refersTo: true, definitions: true };
export const EXPAND_NONE: ExpandOptions = { parent: false, neighbors: 0, refersTo: false, definitions: false };

export const RetrievalRequest = z
  .strictObject({
    projectId: Uuid,
    query: Utf16Text(0, RETRIEVAL_QUERY_MAX).optional(),
    anchors: z.array(Anchor).max(RETRIEVAL_MAX_ANCHORS).optional(),
    /** Searches only these documents. */
    documentIds: z.array(Uuid).max(500).optional(),
    budgetChars: z.int().min(1).max(1_000_000),
    /** Leaves out everything that the teacher marked as not for AI. */
    forAi: z.boolean(),
    /** Absent: `EXPAND_ALL`. */
    expand: ExpandOptions.optional(),
  })
  .refine(({ query, anchors }) => !!query?.trim() || !!anchors?.length, {
    path: ["query"],
    message: "cần câu hỏi hay neo",
  });
export type RetrievalRequest = z.infer<typeof RetrievalRequest>;

/** The query named the passage's label, it holds the words, it was asked for; or it was added around another one. */
export const PASSAGE_REASONS = ["label", "fts", "anchor", "parent", "neighbor", "refers_to", "definition"] as const;
export const PassageReason = z.enum(PASSAGE_REASONS);
export type PassageReason = z.infer<typeof PassageReason>;

export const Passage = z.strictObject({
  chunkId: ChunkId,
  documentId: Uuid,
  sectionId: SectionId.nullable(),
  path: z.string(),
  label: z.string().nullable(),
  unit: ChunkUnit,
  /** One line for each block, opened by its marker: `[b:` with the block's id and `]`, then a space. */
  text: z.string(),
  blockIds: z.array(BlockId),
  /** Blocks outside the passage from which its path and label come. */
  pathBlocks: z.array(BlockId),
  pages: z.array(PageNo),
  score: Fraction,
  why: PassageReason,
  /** The teacher marked some of it as not for AI; never so in a result for the AI. */
  excluded: z.boolean(),
  /** A digest that changes with the chunk; a kept passage carries it back. */
  stamp: Hex8,
});
export type Passage = z.infer<typeof Passage>;

/** What situates the passages of one document. */
export const PassageHeader = z.strictObject({
  documentId: Uuid,
  name: Utf16Text(1, DOCUMENT_NAME_MAX),
  genre: Genre,
  /** The headings of the document, as deep as the budget allows, and the blocks that they open. */
  outline: z.array(z.string()),
  outlineBlocks: z.array(BlockId),
});
export type PassageHeader = z.infer<typeof PassageHeader>;

/** Documents stand by their best passage; the passages of a document stand in its own order. */
export const RetrievalResult = z.strictObject({
  header: z.array(PassageHeader),
  passages: z.array(Passage),
  usedChars: Count,
  /** Left out because a limit was reached. */
  droppedCandidates: Count,
  /** Chunks that hold something marked as not for AI. */
  excludedSkipped: Count,
});
export type RetrievalResult = z.infer<typeof RetrievalResult>;
