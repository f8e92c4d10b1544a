/** The graph of a document while it is built: its nodes and edges, and the names under which things can be found. */
import { parseRoman } from "#core/base/roman.ts";
import type { DocumentEdge, DocumentNode } from "#core/documents/reading.ts";
import { type BlockDraft, isFurniture } from "../block-draft.ts";
import { isContentsLine } from "../text/block-type.ts";
import { singleLine } from "../text/strings.ts";
import { isContentsSection, type SectionEntry, type SectionTree } from "./sections.ts";

/** A block, section or node, by its place in its list. */
export interface GraphRef {
  of: "block" | "section" | "node";
  index: number;
}

export interface GraphNode extends Pick<DocumentNode, "kind" | "label" | "props"> {
  evidence: number[];
}

interface GraphEdge extends Pick<DocumentEdge, "kind" | "target" | "resolvedBy"> {
  from: GraphRef;
  to: GraphRef | null;
  evidence: number[];
}

/** Something that a reference can name, and the block at which it stands. */
export interface Anchor {
  ref: GraphRef;
  block: number;
}

export const MAX_LABEL = 200;

export const blockRef = (index: number): GraphRef => ({ of: "block", index });
export const sectionRef = ({ index }: SectionEntry): GraphRef => ({ of: "section", index });

/** Under this key "Chương IV" and "chương 4" meet. Appendix C stays a letter. */
export function anchorKey(label: string) {
  const key = singleLine(label).toLowerCase();
  const [, word, numeral] = /^(chương|phần|phụ lục(?! [a-h]$)) ([ivxlc]+)$/.exec(key) ?? [];
  return numeral ? `${word} ${parseRoman(numeral) ?? numeral}` : key;
}

export const scannedText = ({ text, cells }: BlockDraft) => (cells ? cells.map((cell) => cell.text).join(" ") : text);

export function GraphDraft(blocks: readonly BlockDraft[], { sections, sectionOf }: SectionTree) {
  const nodes: GraphNode[] = [];
  const edges: GraphEdge[] = [];
  const anchorIndex = new Map<string, Anchor[]>();
  const nodesByKey = new Map<string, GraphRef>();
  const contentsSections = new Set<SectionEntry | null | undefined>(sections.filter(isContentsSection));

  function addNode(node: GraphNode): GraphRef {
    return { of: "node", index: nodes.push(node) - 1 };
  }

  return {
    blocks,
    sections,
    sectionOf,
    nodes,
    edges,
    /** The node of each article, clause and point. */
    legalNodes: new Map<SectionEntry, GraphRef>(),
    /** The blocks that are searched, with their places: neither page furniture nor a table of contents is. */
    scanned: [...blocks.entries()].filter(
      ([index, block]) => !isFurniture(block) && !isContentsLine(block.text) && !contentsSections.has(sectionOf[index]),
    ),
    addNode,

    /** One node for each key: a later find only adds its evidence. */
    mergeNode(key: string, node: GraphNode) {
      const known = nodesByKey.get(key);
      if (!known) nodesByKey.set(key, addNode(node));
      const ref = nodesByKey.get(key)!;
      const { evidence } = nodes[ref.index]!;
      evidence.push(...node.evidence.filter((block) => !evidence.includes(block)));
      return { ref, isNew: !known };
    },

    /** An edge that follows from the document's structure. */
    connect(kind: GraphEdge["kind"], from: GraphRef, to: GraphRef, evidence: number[]) {
      edges.push({ from, to, kind, target: null, evidence, resolvedBy: null });
    },

    /** An edge that a pattern found in the text of a block. */
    cite(kind: GraphEdge["kind"], block: number, to: GraphRef | null, target: string | null = null) {
      edges.push({ from: blockRef(block), to, kind, target, evidence: [block], resolvedBy: to ? "regex" : null });
    },

    anchorsOf: (label: string) => anchorIndex.get(anchorKey(label)) ?? [],

    register(label: string, ref: GraphRef, block: number) {
      const key = anchorKey(label);
      const anchors = anchorIndex.get(key) ?? [];
      if (!anchors.some((known) => known.ref.of === ref.of && known.ref.index === ref.index))
        anchors.push({ ref, block });
      anchorIndex.set(key, anchors);
    },
  };
}
export type GraphDraft = ReturnType<typeof GraphDraft>;
