/** What a document holds and how its parts point at each other, found by fixed patterns: nothing here asks the AI. */
import type { BlockDraft } from "../block-draft.ts";
import type { CrossPageLink } from "../layout/continuation.ts";
import { addDefinitions } from "./definitions.ts";
import { blockRef, GraphDraft, type GraphNode, sectionRef } from "./draft.ts";
import { addNamedThings } from "./named-things.ts";
import { addReferences } from "./references.ts";
import { chainOf, type SectionEntry, type SectionTree } from "./sections.ts";

/** "a)" and "IV." come too often to name one section. */
const UNNAMED_KINDS: SectionEntry["kind"][] = ["khoan", "diem", "roman", "alpha"];

/**
 * Links each section to its parent and to its next sibling. A "contains" edge rests on the child's
 * first block, a "next" edge on the first blocks of both.
 */
function addSectionEdges(graph: GraphDraft) {
  const nextSibling = new Map<SectionEntry, SectionEntry | undefined>();
  // Top-level sections share the null parent and so form one group of siblings. The last of each
  // group gets undefined and no "next" edge.
  for (const siblings of Map.groupBy(graph.sections, ({ parent }) => parent).values()) {
    for (const [place, section] of siblings.entries()) nextSibling.set(section, siblings[place + 1]);
  }
  for (const section of graph.sections) {
    const next = nextSibling.get(section);
    if (section.parent) graph.connect("contains", sectionRef(section.parent), sectionRef(section), [section.first]);
    if (next) graph.connect("next", sectionRef(section), sectionRef(next), [section.first, next.first]);
  }
}

/**
 * Makes sections findable by the words a reference would use. Clauses and points are left out here
 * because references reach them through their article.
 */
function registerSections(graph: GraphDraft) {
  const register = (label: string, section: SectionEntry) => graph.register(label, sectionRef(section), section.first);
  for (const section of graph.sections) {
    const { kind, numbering } = section;
    // A decimal heading carries only its number, so "2.1" is registered as "mục 2.1".
    if (numbering && !UNNAMED_KINDS.includes(kind))
      register(kind === "decimal" ? `mục ${numbering}` : numbering, section);
  }
  const [appendix, second] = graph.sections.filter(({ kind }) => kind === "phu_luc");
  // A bare "phụ lục" can only mean something definite while the document has a single appendix.
  if (appendix && !second) register("phụ lục", appendix);
}

/**
 * Gives null for a section outside any article and for kinds other than article, clause and point.
 */
function legalNodeOf(section: SectionEntry): GraphNode | null {
  const { kind, number, parent, first } = section;
  const article = chainOf(section).find((each) => each.kind === "dieu");
  if (!article) return null;
  const evidence = [first];
  // Units go from smallest to largest, as in "điểm a khoản 1 Điều 5"; a point directly under an
  // article becomes "điểm a Điều 5".
  const labelOf = (...units: SectionEntry[]) =>
    [...units.map((unit) => unit.numbering!.toLowerCase()), article.numbering].join(" ");
  if (kind === "dieu") return { kind: "article", label: labelOf(), props: { number }, evidence };
  if (kind === "khoan") return { kind: "clause", label: labelOf(section), props: { number }, evidence };
  if (kind !== "diem") return null;
  return {
    kind: "point",
    label: parent?.kind === "khoan" ? labelOf(section, parent) : labelOf(section),
    props: {},
    evidence,
  };
}

function addLegalNodes(graph: GraphDraft) {
  for (const section of graph.sections) {
    const node = legalNodeOf(section);
    if (node) graph.legalNodes.set(section, graph.addNode(node));
  }
}

/**
 * The order matters: sections, legal nodes and captions must all be in place before
 * `addReferences`, because it looks targets up at once and a text may point at something that
 * stands further down.
 */
export function buildDocumentGraph(blocks: readonly BlockDraft[], tree: SectionTree, links: readonly CrossPageLink[]) {
  const graph = GraphDraft(blocks, tree);
  addSectionEdges(graph);
  for (const { from, to } of links) graph.connect("continues", blockRef(from), blockRef(to), [from, to]);
  registerSections(graph);
  addLegalNodes(graph);
  addNamedThings(graph);
  addReferences(graph);
  addDefinitions(graph);
  return { nodes: graph.nodes, edges: graph.edges };
}
