/** A cut document with every look-up that a search needs, and what of it the teacher and the AI may each see. */
import { foldAccents } from "#core/base/plain-text.ts";
import type { Chunk } from "#core/documents/chunk.ts";
import { defuseMarkers } from "#core/documents/citation-markers.ts";
import type { DocumentEdge, DocumentNode, DocumentSection } from "#core/documents/reading.ts";
import type { EdgeKind, Genre } from "#core/documents/vocabulary.ts";
import { holdsText } from "../chunks/coverage.ts";
import { blockTexts } from "../structure/block-texts.ts";
import { sectionChains } from "../structure/exam-roles.ts";
import { exclusionClosure } from "../structure/exclusion-closure.ts";
import { byId, type DocumentStructure, isFrontSection, lineage } from "../structure/sections.ts";

export interface DocumentIndex extends DocumentStructure {
  documentId: string;
  name: string;
  genre: Genre;
  chunks: readonly Chunk[];
  nodes: readonly DocumentNode[];
  edges: readonly DocumentEdge[];
  exclusions: readonly string[];
}

/** Each item under each of its keys, in the order of the items. */
function listUnder<Item>(items: readonly Item[], keysOf: (item: Item) => readonly (string | null)[]) {
  const lists = new Map<string | null, Item[]>();
  for (const item of items) {
    for (const key of keysOf(item)) (lists.get(key) ?? lists.set(key, []).get(key)!).push(item);
  }
  return (key: string | null): readonly Item[] => lists.get(key) ?? [];
}

export function documentContextIndex(index: DocumentIndex) {
  const [bySection, byBlock] = [byId(index.sections), byId(index.blocks)];
  const chunks = index.chunks.filter(holdsText);
  const edgesBy = (end: "from" | "to", kind: EdgeKind) =>
    listUnder(index.edges, (edge) => (edge.kind === kind && edge.to !== null ? [edge[end]] : []));
  const locked = exclusionClosure(index.exclusions, index);
  return {
    documentId: index.documentId,
    name: index.name,
    genre: index.genre,
    bySection,
    byBlock,
    byNode: byId(index.nodes),
    chunks,
    chunkById: byId(chunks),
    chunksOfBlock: listUnder(chunks, ({ blockIds }) => blockIds),
    chunksOfSection: listUnder(chunks, ({ sectionId }) => [sectionId]),
    /** The chunks of a section and of all below it. */
    subtree: listUnder(chunks, ({ sectionId }) => lineage(bySection, sectionId).map(({ id }) => id)),
    refersFrom: edgesBy("from", "refers_to"),
    mentions: edgesBy("from", "mentions"),
    definedBy: edgesBy("to", "defines"),
    terms: index.nodes
      .filter(({ kind }) => kind === "term")
      .map(({ id, label }) => ({ id, folded: foldAccents(label) })),
    tablesAndFigures: listUnder(index.nodes, ({ kind, label }) =>
      kind === "table" || kind === "figure" ? [label] : [],
    ),
    chains: sectionChains(index),
    headings: index.sections.map((section) => ({
      section,
      title: defuseMarkers([section.numbering, section.title].filter(Boolean).join(". ")),
    })),
    excluded: locked.blocks,
    hidden: locked.sections,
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
