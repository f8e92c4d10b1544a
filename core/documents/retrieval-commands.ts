/**
 * The commands by which the interface sees how a document was cut, marks what the AI must not read, and tries what the
 * main process would find for the assistant.
 */
import { z } from "zod";
import type { CommandEntry } from "../base/command.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, PositiveInt, Uuid } from "../base/values.ts";
import { CHUNK_LABEL_MAX, ChunkId, ChunkUnit, RowRange } from "./chunk.ts";
import { BLOCK_ID_PATTERN, BlockId, ChunkCheck, PageNo, SECTION_ID_PATTERN, SectionId } from "./reading.ts";
import { RETRIEVAL_QUERY_MAX, RetrievalResult } from "./retrieval.ts";
import { Genre, GenreSource } from "./vocabulary.ts";

/** What a teacher can mark as not for AI. */
export const BlockOrSectionId = z
  .string()
  .refine((id) => BLOCK_ID_PATTERN.test(id) || SECTION_ID_PATTERN.test(id), "mã khối hay mã mục");
export type BlockOrSectionId = z.infer<typeof BlockOrSectionId>;

/** A chunk as the document viewer lists it. */
export const PassageRow = z.strictObject({
  id: ChunkId,
  sectionId: SectionId.nullable(),
  order: PositiveInt,
  unit: ChunkUnit,
  label: Utf16Text(1, CHUNK_LABEL_MAX).nullable(),
  path: z.string(),
  chars: Count,
  blockIds: z.array(BlockId),
  rows: z.array(RowRange).nullable(),
  firstPage: PageNo,
  lastPage: PageNo,
  /** It holds a locked block. */
  excluded: z.boolean(),
});
export type PassageRow = z.infer<typeof PassageRow>;

export const DocumentPassages = z.strictObject({
  documentId: Uuid,
  genre: Genre.nullable(),
  genreSource: GenreSource.nullable(),
  passages: z.array(PassageRow),
  /** What the teacher marked as not for AI, in the order of marking, and all that these marks cover. */
  exclusions: z.array(BlockOrSectionId),
  lockedBlocks: z.array(BlockId),
  lockedSections: z.array(SectionId),
  g10: ChunkCheck.nullable(),
});
export type DocumentPassages = z.infer<typeof DocumentPassages>;

export const RETRIEVAL_COMMANDS = {
  getDocumentPassages: { input: z.strictObject({ documentId: Uuid }), output: DocumentPassages },
  /** Cuts the document again, unless the teacher had set that genre before. */
  setDocumentGenre: {
    input: z.strictObject({ documentId: Uuid, genre: Genre }),
    output: z.strictObject({ changed: z.boolean(), chunks: Count }),
  },
  setNotForAi: {
    input: z
      .strictObject({ documentId: Uuid, targetId: BlockOrSectionId, excluded: z.boolean() })
      .refine((input) => input.targetId.startsWith(`${input.documentId}:`), {
        path: ["targetId"],
        message: "đích thuộc tài liệu khác",
      }),
    output: z.strictObject({ changed: z.boolean() }),
  },
  /** `ranked` is all that is found, `send` what the AI would get of it. */
  tryRetrieve: {
    input: z.strictObject({ projectId: Uuid, query: Utf16Text(0, 500).trim().min(1) }),
    output: z.strictObject({ ranked: RetrievalResult, send: RetrievalResult }),
  },
  /** The documents that a message would carry; none when AI is off for the project. */
  previewDocumentContext: {
    input: z.strictObject({ projectId: Uuid, query: Utf16Text(0, RETRIEVAL_QUERY_MAX) }),
    output: RetrievalResult,
  },
} satisfies Record<string, CommandEntry>;
