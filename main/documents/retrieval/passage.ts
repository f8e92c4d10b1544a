/**
 * Makes the passage of a chunk. Its label and its path are words of the document too, often of blocks outside the chunk;
 * they reach the AI only when those blocks may.
 */
import { clamp } from "#core/base/numbers.ts";
import { collapseSpaces, foldAccents, truncateText } from "#core/base/plain-text.ts";
import type { Chunk } from "#core/documents/chunk.ts";
import { defuseMarkers, markedLine } from "#core/documents/citation-markers.ts";
import type { DocumentBlock, DocumentSection } from "#core/documents/reading.ts";
import type { Passage } from "#core/documents/retrieval.ts";
import { chunkStamp, joinPath, labelInPath, leadingBlock } from "../chunks/records.ts";
import { passageBlockMap } from "../citations/sent-blocks.ts";
import { tableChainHead } from "../structure/block-texts.ts";
import {
  isClause,
  isFrontSection,
  isLesson,
  labelInLesson,
  lineage,
  pathElement,
  sectionLabel,
  sectionsBelow,
} from "../structure/sections.ts";
import type { RetrievalCandidate } from "./candidates.ts";
import type { SeenDocument } from "./document-context.ts";

const HIDDEN_PATH_ELEMENT = "[mục không gửi]";

export const passageText = ({ document, chunk }: RetrievalCandidate) =>
  document
    .textsOf(chunk)
    .map(({ blockId, text }) => markedLine(blockId, defuseMarkers(text)))
    .join("\n");

export function toPassage({ document, chunk, score, why }: RetrievalCandidate, text: string): Passage {
  const blocks = chunk.blockIds.flatMap((id) => document.byBlock.get(id) ?? []);
  const visible = blocks.filter(({ id }) => document.isVisible(id));
  const chain = document.chainOf(leadingBlock(blocks)?.sectionId ?? null);
  const evidence = labelEvidence(document, chunk, blocks);
  const showsLabel = !evidence.sections.some(document.isHidden) && evidence.blockIds.every(document.isVisible);
  const path = joinPath([
    ...chain.map((section) => (document.isHidden(section) ? HIDDEN_PATH_ELEMENT : pathElement(section))),
    labelInPath(chunk) && (showsLabel ? chunk.label : HIDDEN_PATH_ELEMENT),
  ]);
  return {
    chunkId: chunk.id,
    documentId: document.documentId,
    sectionId: chunk.sectionId,
    path: defuseMarkers(path),
    label: showsLabel && chunk.label !== null ? defuseMarkers(chunk.label) : null,
    unit: chunk.unit,
    text,
    blockIds: visible.map(({ id }) => id),
    pathBlocks: passagePathBlocks(document, chunk, chain, showsLabel ? evidence : NO_EVIDENCE),
    pages: [...new Set(visible.map(({ pageNo }) => pageNo))].sort((a, b) => a - b),
    score: clamp(score),
    why,
    excluded: !document.forAi && chunk.blockIds.some((id) => document.excluded.has(id)),
    stamp: chunkStamp(chunk),
  };
}

/** A block or a slide is one chunk whatever its length. Blocks of which nothing is left cannot be cited. */
export function cutPassage(passage: Passage, room: number): Passage {
  if (passage.text.length <= room) return passage;
  const lines = new Map<string, string>();
  for (const [blockId, text] of passageBlockMap(passage.text, passage.blockIds)) {
    if (room <= markedLine(blockId, "").length) break;
    const line = truncateText(markedLine(blockId, text), room);
    lines.set(blockId, line);
    room -= `${line}\n`.length;
  }
  return { ...passage, text: [...lines.values()].join("\n"), blockIds: [...lines.keys()] };
}

/** The blocks from which these sections have their names. */
export const headingBlocks = ({ byBlock }: SeenDocument, sections: readonly DocumentSection[]) =>
  sections
    .filter((section) => byBlock.get(section.firstBlock) && !isFrontSection(section, byBlock))
    .map(({ firstBlock }) => firstBlock);

function passagePathBlocks(document: SeenDocument, chunk: Chunk, chain: DocumentSection[], label: LabelEvidence) {
  const shown = [...chain.filter((section) => !document.isHidden(section)), ...label.sections];
  return [...new Set([...headingBlocks(document, shown), ...label.blockIds])]
    .filter((id) => document.byBlock.get(id) && document.isVisible(id) && !chunk.blockIds.includes(id))
    .sort();
}

type LabelEvidence = { sections: DocumentSection[]; blockIds: readonly string[] };
const NO_EVIDENCE: LabelEvidence = { sections: [], blockIds: [] };

const comparable = (text: string) => collapseSpaces(foldAccents(text));

/** Where the words of a chunk's label come from. When that cannot be told, they may come from anything around it. */
function labelEvidence(document: SeenDocument, chunk: Chunk, blocks: DocumentBlock[]): LabelEvidence {
  const { label, unit, sectionId } = chunk;
  if (label === null || (unit === "slide" && /^Slide \d+$/.test(label))) return NO_EVIDENCE;
  const key = comparable(label.replace(/…$/, ""));
  const above = lineage(document.bySection, sectionId);
  const below = blocks.flatMap((block) => sectionsBelow(document.bySection, block, sectionId));
  const [own] = above;

  const sections = own
    ? [
        ...(label === sectionLabel(own) ? [own] : []),
        ...above
          .filter((each) => isLesson(each) && label === labelInLesson(each, own))
          .flatMap((lesson) => [lesson, own]),
        ...(label.startsWith("khoản ") ? [own, ...below.filter(isClause)] : []),
        ...above.filter(
          ({ numbering, title }) =>
            (numbering !== null && comparable(numbering) === key) ||
            (title !== "" && comparable(title).startsWith(key)),
        ),
      ]
    : [];
  const blockIds = [
    ...blocks.flatMap((block, index) => {
      if ((index === 0 || block.type === "caption") && comparable(block.text).startsWith(key)) return [block.id];
      return unit === "table_rows" && block.type === "table"
        ? [block.id, tableChainHead(document.byBlock, block).id]
        : [];
    }),
    ...document.tablesAndFigures().flatMap((node) => (node.label === label ? node.evidence : [])),
  ];
  return sections.length + blockIds.length > 0
    ? { sections, blockIds }
    : { sections: [...above, ...below], blockIds: chunk.blockIds };
}
