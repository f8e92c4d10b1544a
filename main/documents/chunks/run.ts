/** A run is the blocks that follow each other in one section. Chunks are cut from one run at a time, never across two. */
import { sum } from "#core/base/lists.ts";
import {
  CHUNK_MAX_CHARS,
  CHUNK_SMALL_CHARS,
  CHUNK_TARGET_CHARS,
  type ChunkUnit,
  type RowRange,
} from "#core/documents/chunk.ts";
import type { DocumentBlock, DocumentNode } from "#core/documents/reading.ts";
import { blockTexts, fullText, joinTexts, tableChainHead } from "../structure/block-texts.ts";
import {
  byId,
  chunkSection,
  clipLabel,
  contentBlocks,
  isLesson,
  labelInLesson,
  lineage,
  sectionLabel,
} from "../structure/sections.ts";
import type { ChunkPlan, DocumentToCut } from "./records.ts";

/** What all runs of a document look things up in. */
function workingSets({ kind, genre, nodes, ...document }: DocumentToCut) {
  const blocks = byId(document.blocks);
  const lengths = new Map(document.blocks.map((block) => [block, fullText(block).length]));
  const labels = labelsByBlock(nodes);
  return {
    kind,
    genre,
    blocks,
    sections: byId(document.sections),
    parents: new Set(document.sections.map(({ parentId }) => parentId)),
    /** "Bảng 2", "Hình 1.3". */
    nodeLabel: (block: DocumentBlock) =>
      labels.get(block.id) ?? (block.type === "table" ? labels.get(tableChainHead(blocks, block).id) : undefined),
    /** The length of the text that a chunk of these would hold. */
    sizeOf(own: readonly DocumentBlock[], rows: readonly RowRange[] | null = null) {
      if (!rows) return sum(own.map((block) => lengths.get(block)!)) + own.length - 1;
      const ids = own.map(({ id }) => id);
      return joinTexts(blockTexts(blocks, ids, rows)).length;
    },
  };
}

function labelsByBlock(nodes: readonly DocumentNode[]) {
  const labels = new Map<string, string>();
  for (const { kind, props, evidence, label } of nodes) {
    if ((kind !== "table" && kind !== "figure") || props.external === true) continue;
    for (const id of evidence) if (!labels.has(id)) labels.set(id, clipLabel(label));
  }
  return labels;
}

export function documentRuns(document: DocumentToCut) {
  const sets = workingSets(document);
  const sectionOf = (block: DocumentBlock) => chunkSection(sets.sections, block.sectionId, sets.genre);
  return groupNeighbours(contentBlocks(document.blocks), sectionOf).map((blocks) => {
    const section = sectionOf(blocks[0]!);
    const above = lineage(sets.sections, section);
    const lesson = sets.genre === "textbook" ? above.find(isLesson) : undefined;
    return {
      document: sets,
      section,
      blocks,
      label: lesson ? labelInLesson(lesson, above[0]!) : sectionLabel(above[0]),
    };
  });
}
export type Run = ReturnType<typeof documentRuns>[number];

/** Blocks that follow each other and have the same key. */
export function groupNeighbours(blocks: readonly DocumentBlock[], keyOf: (block: DocumentBlock) => unknown) {
  const groups: { key: unknown; blocks: DocumentBlock[] }[] = [];
  for (const block of blocks) {
    const [key, last] = [keyOf(block), groups.at(-1)];
    if (last && last.key === key) last.blocks.push(block);
    else groups.push({ key, blocks: [block] });
  }
  return groups.map((group) => group.blocks);
}

/** A unit that is one thing, such as a question or a table. */
export const unitOf = (
  { section }: Run,
  unit: ChunkUnit,
  label: string | null,
  blocks: DocumentBlock[],
): ChunkPlan => ({
  unit,
  label,
  section,
  blocks,
  rows: null,
  flow: false,
});

/** Whether a unit of this size takes the next piece, by which it would grow to `joined`. */
export const takesMore = (size: number, joined: number) =>
  joined <= CHUNK_TARGET_CHARS || (size < CHUNK_SMALL_CHARS && joined <= CHUNK_MAX_CHARS);
