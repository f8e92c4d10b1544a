/**
 * What the assistant is told besides the teacher's message: facts of the open screen, which the interface collects, and
 * passages of the project's documents, which the main process adds.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Hex8, Uuid } from "../base/values.ts";
import { CHUNK_LABEL_MAX, ChunkId } from "../documents/chunk.ts";
import { CONTEXT_BUDGET_CHARS } from "../documents/retrieval.ts";
import { DOCUMENT_NAME_MAX, Genre } from "../documents/vocabulary.ts";

export const FACT_TEXT_MAX = 500;
export const ITEM_LABEL_MAX = 120;
export const ITEM_MAX_FACTS = 40;
export const DOCUMENT_PASSAGES_MAX = 400;
export const PASSAGE_PATH_MAX = 2000;
export const OUTLINE_ENTRY_MAX = 600;
export const OUTLINE_MAX_ENTRIES = 400;

/** Two to four parts, as in "usage.month". An answer quotes a fact by its id. */
export const FACT_ID_PATTERN = /^[a-z][a-z0-9_]*(\.[a-z0-9_]+){1,3}$/;

export const ContextFact = z.strictObject({ id: z.string().regex(FACT_ID_PATTERN), text: Utf16Text(1, FACT_TEXT_MAX) });
export type ContextFact = z.infer<typeof ContextFact>;

/** An item of a project carries the project's id after a dot. */
export const CONTEXT_ITEM_ID_PATTERN = /^[a-z][a-z0-9_.-]{0,79}$/;

/** Begins the ids of the items that hold the open report, one for each section. */
export const REPORT_ITEM = "bao_cao.";

/** The facts of one screen, or of one side of the project. */
export const ContextItem = z.strictObject({
  id: z.string().regex(CONTEXT_ITEM_ID_PATTERN),
  label: Utf16Text(1, ITEM_LABEL_MAX),
  facts: z.array(ContextFact).max(ITEM_MAX_FACTS),
});
export type ContextItem = z.infer<typeof ContextItem>;

/** A passage that the teacher kept on the message. It is left out when its stamp shows that the chunk has changed. */
export const PassageRef = z.strictObject({ id: ChunkId, stamp: Hex8 });
export type PassageRef = z.infer<typeof PassageRef>;

export const ChatPassage = z.strictObject({
  id: ChunkId,
  path: Utf16Text(0, PASSAGE_PATH_MAX),
  label: Utf16Text(1, CHUNK_LABEL_MAX).nullable(),
  text: Utf16Text(1, CONTEXT_BUDGET_CHARS),
});
export type ChatPassage = z.infer<typeof ChatPassage>;

export const ChatDocument = z.strictObject({
  id: Uuid,
  name: Utf16Text(1, DOCUMENT_NAME_MAX),
  genre: Genre,
  outline: z.array(Utf16Text(1, OUTLINE_ENTRY_MAX)).max(OUTLINE_MAX_ENTRIES),
  passages: z.array(ChatPassage).min(1).max(DOCUMENT_PASSAGES_MAX),
  /** The passages are the whole document in reading order: all of it ("du"), or up to where a budget cut it ("cat"). */
  toanVan: z.enum(["du", "cat"]).optional(),
});
export type ChatDocument = z.infer<typeof ChatDocument>;
