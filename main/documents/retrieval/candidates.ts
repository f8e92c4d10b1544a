/**
 * Chooses the chunks that may answer a request. What was named or found is a seed; each seed then draws in what it
 * cannot be understood without: the rest of its article or lesson, what it refers to, the definitions of its terms.
 */
import { foldAccents } from "#core/base/plain-text.ts";
import type { Chunk } from "#core/documents/chunk.ts";
import { labelKey } from "#core/documents/label-key.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import {
  type Anchor,
  EXPAND_BUDGET_SHARE,
  type ExpandOptions,
  type PassageReason,
  RETRIEVAL_MAX_SEEDS,
  RETRIEVAL_MIN_FTS_SCORE,
} from "#core/documents/retrieval.ts";
import { joinTexts } from "../structure/block-texts.ts";
import { isLesson, lineage } from "../structure/sections.ts";
import type { SeenDocument } from "./document-context.ts";
import type { FusedHit } from "./query.ts";

export interface Evidence {
  /** What the question named, what the caller asked for, and what the full-text search found. */
  labels: readonly Anchor[];
  anchors: readonly Anchor[];
  hits: readonly FusedHit[];
  budgetChars: number;
  expand: ExpandOptions;
}

export interface RetrievalCandidate {
  document: SeenDocument;
  chunk: Chunk;
  score: number;
  why: PassageReason;
}
/** With a section, the chunk stands for all of that section. */
type Seed = RetrievalCandidate & { sectionId?: string };

/** Keeps those of the chunks that can be used, and notes the ones that hold something locked. */
type Sift = (document: SeenDocument, chunks: readonly Chunk[]) => Chunk[];
type DocumentOf = (documentId: string) => SeenDocument | undefined;

export function findCandidates(evidence: Evidence, documentOf: DocumentOf) {
  const skipped = new Set<Chunk>();
  const sift: Sift = (document, chunks) => {
    for (const chunk of chunks) if (!chunk.blockIds.every(document.isVisible)) skipped.add(chunk);
    return chunks.filter(document.isUsable);
  };
  const candidates = new Map<Chunk, RetrievalCandidate>();
  for (const seed of findSeeds(evidence, documentOf, sift)) {
    const { document, score } = seed;
    for (const [why, chunks] of widen(seed, evidence, sift)) {
      for (const chunk of sift(document, chunks)) {
        if (score > (candidates.get(chunk)?.score ?? -1)) candidates.set(chunk, { document, chunk, score, why });
      }
    }
  }
  return { candidates: [...candidates.values()], excludedSkipped: skipped.size };
}

function findSeeds({ labels, anchors, hits }: Evidence, documentOf: DocumentOf, sift: Sift) {
  const seeds = new Map<Chunk, Seed>();
  function sow({ kind, id }: Anchor, score: number, why: PassageReason) {
    const document = documentOf(documentIdOf(id));
    if (!document) return;
    const usable = sift(document, anchorChunks(document, { kind, id }));
    for (const chunk of kind === "section" ? usable.slice(0, 1) : usable) {
      const seed = seeds.get(chunk) ?? { document, chunk, score, why };
      if (kind === "section") seed.sectionId ??= id;
      seeds.set(chunk, seed);
    }
  }
  for (const anchor of labels) sow(anchor, 1, "label");
  for (const anchor of anchors) sow(anchor, 1, "anchor");
  for (const { chunkId, unit, sectionId, score } of hits) {
    if (seeds.size >= RETRIEVAL_MAX_SEEDS) break;
    if (score < RETRIEVAL_MIN_FTS_SCORE) continue;
    sow(
      unit === "section_summary" && sectionId ? { kind: "section", id: sectionId } : { kind: "chunk", id: chunkId },
      score,
      "fts",
    );
  }
  return seeds.values();
}

function anchorChunks(document: SeenDocument, { kind, id }: Anchor, visibleOnly = false): readonly Chunk[] {
  if (kind === "section") return document.subtree(id);
  if (kind === "chunk") return [document.chunkById.get(id) ?? []].flat();
  const holding = (blockId: string) =>
    visibleOnly && !document.isVisible(blockId) ? [] : document.chunksOfBlock(blockId);
  if (kind === "block") return holding(id);
  const node = document.byNode.get(id);
  if (!node) return [];
  const chunks = [...new Set(node.evidence.flatMap(holding))].sort((a, b) => a.order - b.order);
  // "Tuần 3" rests on a whole table, and means one row of it.
  const namesakes = chunks.filter(({ label }) => label !== null && labelKey(label) === labelKey(node.label));
  return namesakes.length > 0 ? namesakes : chunks;
}

/** The seed and all that it draws in, by reason. */
function* widen(
  seed: Seed,
  { budgetChars, expand }: Evidence,
  sift: Sift,
): Generator<[PassageReason, readonly Chunk[]]> {
  const { document, chunk, sectionId } = seed;
  const share = EXPAND_BUDGET_SHARE * budgetChars;
  const sizeOf = (each: Chunk) => (document.forAi ? joinTexts(document.textsOf(each)).length : each.chars);
  /** How many of the chunks, from the first, stay within the share. */
  function withinShare(chunks: readonly Chunk[]) {
    let total = 0;
    for (const [index, each] of chunks.entries()) {
      total += sizeOf(each);
      if (total > share) return index;
    }
    return chunks.length;
  }
  function startOfSection(id: string) {
    const usable = sift(document, document.subtree(id));
    return usable.slice(0, Math.max(1, withinShare(usable)));
  }
  const fits = (chunks: readonly Chunk[]) => withinShare(chunks) === chunks.length;

  if (sectionId) {
    const start = startOfSection(sectionId);
    yield [seed.why, start.slice(0, 1)];
    yield ["parent", start.slice(1)];
  } else {
    yield [seed.why, [chunk]];
    const group = expand.parent ? parentGroup(document, chunk) : undefined;
    if (group && fits(group.filter(document.isUsable))) yield ["parent", group];
    else if (expand.neighbors > 0) yield ["neighbor", neighbours(document, chunk, expand.neighbors)];
  }

  const own = sectionId ? document.subtree(sectionId) : [chunk];
  const blockIds = own.flatMap((each) => each.blockIds).filter(document.isVisible);
  if (expand.refersTo) {
    for (const id of new Set(blockIds.flatMap(document.refersFrom))) {
      const node = document.byNode.get(id);
      if (document.bySection.get(id)) yield ["refers_to", startOfSection(id)];
      else if (node?.props.external !== true)
        yield ["refers_to", anchorChunks(document, { kind: node ? "node" : "block", id }, true)];
    }
  }
  if (expand.definitions) yield ["definition", definitions(document, own, blockIds)];
}

function parentGroup(document: SeenDocument, chunk: Chunk): readonly Chunk[] {
  const { genre } = document;
  if (genre === "program" && chunk.rows) {
    const tables = chunk.rows.map(({ block }) => block).filter(document.isVisible);
    return [...new Set(tables.flatMap(document.chunksOfBlock))].filter(({ rows }) => rows !== null);
  }
  if (genre === "slides" && chunk.unit === "slide") return slidesOfTopic(document, chunk);
  if (genre === "textbook") {
    const lesson = lineage(document.bySection, chunk.sectionId).find(
      (each) => document.isHidden(each) || isLesson(each),
    );
    if (lesson && !document.isHidden(lesson)) return document.subtree(lesson.id);
  }
  return document.chunksOfSection(chunk.sectionId);
}

/** From the last title slide up to the next one. */
function slidesOfTopic(document: SeenDocument, chunk: Chunk) {
  const slides = document.chunks().filter(({ unit }) => unit === "slide");
  const isTitle = ({ blockIds }: Chunk) => blockIds.every((id) => document.byBlock.get(id)?.type === "heading");
  let first = slides.indexOf(chunk);
  let end = first + 1;
  while (first > 0 && !isTitle(slides[first]!) && document.isUsable(slides[first - 1]!)) first--;
  while (end < slides.length && document.isUsable(slides[end]!) && !isTitle(slides[end]!)) end++;
  return slides.slice(first, end);
}

/** A chunk that cannot be used ends its side; it is returned too, so that it is counted as skipped. */
function neighbours(document: SeenDocument, chunk: Chunk, reach: number) {
  const siblings = document.chunksOfSection(chunk.sectionId);
  const at = siblings.indexOf(chunk);
  const upToGap = (side: Chunk[]) => side.slice(0, side.findIndex((each) => !document.isUsable(each)) + 1 || reach);
  const before = upToGap(siblings.slice(Math.max(0, at - reach), at).reverse()).reverse();
  return [...before, ...upToGap(siblings.slice(at + 1, at + 1 + reach))];
}

function definitions(document: SeenDocument, own: readonly Chunk[], blockIds: readonly string[]) {
  if (document.terms().length === 0) return [];
  const text = foldAccents(joinTexts(own.flatMap(document.textsOf)));
  const mentioned = new Set(blockIds.flatMap(document.mentions));
  return document
    .terms()
    .filter(({ id, folded }) => mentioned.has(id) || text.includes(folded))
    .flatMap(({ id }) => document.definedBy(id))
    .filter(document.isVisible)
    .flatMap(document.chunksOfBlock)
    .filter((chunk) => !own.includes(chunk));
}
