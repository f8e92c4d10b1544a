/**
 * A cut document with every look-up that a search needs, and what of it the teacher and the AI may each see. A piece is
 * read from the store when it is first asked for, and is the same object from then on; so a context serves one request,
 * and is not kept over an `await`.
 */
import type { DatabaseSync } from "node:sqlite";
import { foldAccents } from "#core/base/plain-text.ts";
import type { Chunk } from "#core/documents/chunk.ts";
import type { DocumentSection } from "#core/documents/reading.ts";
import type { Genre } from "#core/documents/vocabulary.ts";
import { readDocumentChunks } from "#data/documents/chunks.ts";
import { documentLookUps } from "#data/documents/look-ups.ts";
import { readDocumentStructure } from "#data/documents/reading-rows.ts";
import { holdsText } from "../chunks/coverage.ts";
import { blockTexts } from "../structure/block-texts.ts";
import {
  type BlocksById,
  byId,
  chunkSection,
  isFrontSection,
  lineage,
  type SectionsById,
} from "../structure/sections.ts";
import type { DocumentSurvey } from "./surveys.ts";

interface DocumentIndex extends DocumentSurvey {
  documentId: string;
  name: string;
  genre: Genre;
}

function remembered<Value, Key = void>(find: (key: Key) => Value) {
  const known = new Map<Key, Value>();
  return (key: Key) => {
    if (!known.has(key)) known.set(key, find(key));
    return known.get(key) as Value;
  };
}

const piecesBy = <Piece>(find: (id: string) => Piece | undefined) => ({
  get: remembered((id: string | null) => (id === null ? undefined : find(id))),
});

/** A request that needs all blocks and sections reads them as a `whole`, which is quicker than one by one. */
export function documentContextIndex(
  db: DatabaseSync,
  { examChains, ...index }: DocumentIndex,
  { whole = false } = {},
) {
  const stored = documentLookUps(db, index.documentId);
  const structure = whole ? readDocumentStructure(db, index.documentId) : undefined;
  const bySection: SectionsById = structure ? byId(structure.sections) : piecesBy(stored.section);
  const byBlock: BlocksById = structure ? byId(structure.blocks) : piecesBy(stored.block);

  const met = new Map<string, Chunk>();
  const textChunks = (chunks: readonly Chunk[]): readonly Chunk[] =>
    chunks.filter(holdsText).map((chunk) => met.get(chunk.id) ?? met.set(chunk.id, chunk).get(chunk.id)!);
  const chunksOfSection = remembered((id: string | null) => textChunks(stored.chunksOfSection(id)));

  /** The coverage check has seen to it that a block lies only in chunks of its own chunk section. */
  function chunksOfBlock(blockId: string) {
    const block = byBlock.get(blockId);
    if (!block) return [];
    const near = chunksOfSection(chunkSection(bySection, block.sectionId, index.genre));
    return near.filter(({ blockIds }) => blockIds.includes(blockId));
  }

  return {
    ...index,
    bySection,
    byBlock,
    byNode: piecesBy(stored.node),
    chunks: remembered(() => textChunks(readDocumentChunks(db, index.documentId))),
    chunkById: piecesBy((id) => met.get(id) ?? textChunks([stored.chunk(id) ?? []].flat())[0]),
    chunksOfBlock,
    chunksOfSection,
    /** The chunks of a section and of all below it. */
    subtree: remembered((id: string) => textChunks(stored.chunksUnder(id))),
    refersFrom: remembered((blockId: string) => stored.targets("refers_to", blockId)),
    mentions: remembered((blockId: string) => stored.targets("mentions", blockId)),
    definedBy: remembered((nodeId: string) => stored.origins("defines", nodeId)),
    terms: remembered(() => stored.nodesOfKind("term").map(({ id, label }) => ({ id, folded: foldAccents(label) }))),
    tablesAndFigures: remembered(() => [...stored.nodesOfKind("table"), ...stored.nodesOfKind("figure")]),
    chainOf: (id: string | null) => (examChains ? (examChains.get(id) ?? []) : lineage(bySection, id).reverse()),
    sectionsOfLevel: remembered(stored.sectionsOfLevel),
    deepestLevel: remembered(stored.deepestLevel),
  };
}
export type DocumentContext = ReturnType<typeof documentContextIndex>;

const NOTHING: ReadonlySet<string> = new Set();

/** Whatever is made for the AI asks here, and nowhere else, what it may take. The teacher sees everything. */
export function documentSeenBy(context: DocumentContext, forAi: boolean) {
  const withheld = forAi ? context.excluded : NOTHING;
  const isVisible = (blockId: string) => !withheld.has(blockId);
  return {
    ...context,
    forAi,
    isVisible,
    isUsable: ({ blockIds }: Chunk) => blockIds.some(isVisible),
    /** A section's name is the text of its first block. */
    isHidden: (section: DocumentSection) =>
      forAi &&
      (context.hidden.has(section.id) || (!isVisible(section.firstBlock) && !isFrontSection(section, context.byBlock))),
    textsOf: ({ blockIds, rows }: Chunk) => blockTexts(context.byBlock, blockIds, rows, withheld),
  };
}
export type SeenDocument = ReturnType<typeof documentSeenBy>;
