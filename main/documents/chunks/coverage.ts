/** Checks that a cut neither lost nor doubled anything, and falls back to a chunk a block where it did. */
import { range } from "#core/base/lists.ts";
import type { Chunk } from "#core/documents/chunk.ts";
import type { BlockTableCell, DocumentBlock } from "#core/documents/reading.ts";
import { tableChainHead, tableHeaderRows } from "../structure/block-texts.ts";
import { byId, chunkSection, isContent, sectionLabel } from "../structure/sections.ts";
import { buildChunks, type ChunkPlan, type DocumentToCut } from "./records.ts";

/** A summary speaks of blocks and holds none of their text. */
export const holdsText = ({ unit }: Pick<Chunk, "unit">) => unit !== "section_summary";

function lookUps(document: DocumentToCut) {
  const [blocks, sections] = [byId(document.blocks), byId(document.sections)];
  const sectionOf = (block: DocumentBlock) => chunkSection(sections, block.sectionId, document.genre);
  return {
    blocks,
    sections,
    sectionOf,
    blocksOf: (ids: readonly string[]) => ids.flatMap((id) => blocks.get(id) ?? []),
  };
}

/** The ids of the blocks, in reading order, that are not in exactly one chunk of their own section. */
export function coverageViolations(document: DocumentToCut, chunks: readonly Chunk[]) {
  const { blocks, sectionOf, blocksOf } = lookUps(document);
  const uses = Map.groupBy(
    chunks.filter(holdsText).flatMap((chunk) => {
      const isMisplaced = blocksOf(chunk.blockIds).some((block) => sectionOf(block) !== chunk.sectionId);
      return chunk.blockIds.map((id) => ({ id, isMisplaced, rows: chunk.rows?.find(({ block }) => block === id) }));
    }),
    ({ id }) => id,
  );

  function isCovered(block: DocumentBlock) {
    const own = uses.get(block.id) ?? [];
    if (!isContent(block)) return own.length === 0;
    if (own.some(({ isMisplaced }) => isMisplaced)) return false;
    const runs = own.flatMap(({ rows }) => rows ?? []);
    if (runs.length === 0) return own.length === 1;
    const cells = block.cells ?? [];
    const headerRows = tableChainHead(blocks, block) === block ? tableHeaderRows(cells) : 0;
    return runs.length === own.length && runsCoverBody(runs, cells, headerRows);
  }
  return document.blocks.filter((block) => !isCovered(block)).map(({ id }) => id);
}

/** Every row below the header is in one run, no other row is in any, and no cell is torn between two. */
function runsCoverBody(runs: { from: number; to: number }[], cells: readonly BlockTableCell[], headerRows: number) {
  const taken = runs.flatMap((run) => range(run.to - run.from + 1).map((offset) => [run.from + offset, run] as const));
  const runOf = new Map(taken);
  const spans = cells.map(({ row, rowSpan }) => ({
    row,
    body: range(Math.max(1, rowSpan))
      .map((offset) => row + offset)
      .filter((each) => each >= headerRows),
  }));
  const body = new Set(spans.flatMap((span) => span.body));
  return (
    taken.length === body.size &&
    spans.every((span) => span.body.every((row) => runOf.has(row) && runOf.get(row) === runOf.get(span.row)))
  );
}

/** The chunks of all other sections come through unchanged, but for their numbers. */
export function rechunkViolations(document: DocumentToCut, chunks: readonly Chunk[], violations: readonly string[]) {
  const { blocks, sections, sectionOf, blocksOf } = lookUps(document);
  const violating = new Set(violations);
  const entangled = chunks.filter(({ blockIds }) => blockIds.some((id) => violating.has(id)));
  const offending = new Set(blocksOf([...violations, ...entangled.flatMap(({ blockIds }) => blockIds)]).map(sectionOf));
  const isSound = (id: string) => blocks.has(id) && !offending.has(sectionOf(blocks.get(id)!));

  const kept = chunks
    .filter((chunk) => holdsText(chunk) && chunk.blockIds.every(isSound))
    .map(({ unit, label, sectionId, blockIds, rows }): ChunkPlan => {
      return { unit, label, section: sectionId, blocks: blocksOf(blockIds), rows, flow: false };
    });
  const singles = document.blocks
    .filter((block) => isContent(block) && !isSound(block.id))
    .map((block): ChunkPlan => {
      const section = sectionOf(block);
      const unit = block.type === "table" ? "table" : block.type === "list_item" ? "list" : "passage";
      return { unit, label: sectionLabel(sections.get(section)), section, blocks: [block], rows: null, flow: false };
    });
  const start = (plan: ChunkPlan) => Math.min(...plan.blocks.map(({ order }) => order));
  return buildChunks(
    document,
    [...kept, ...singles].sort((a, b) => start(a) - start(b)),
  );
}
