/**
 * Finds where the text points at something: "quy định tại khoản 2 Điều 5", "xem Bảng 2.1". What lies in the document is
 * looked up, what lies in another instrument becomes a node of its own, and the rest stays as an edge without an end.
 */

import { truncateText } from "#core/base/plain-text.ts";
import type { NodeKind } from "#core/documents/vocabulary.ts";
import { WORD_END } from "../text/markers.ts";
import { type Anchor, anchorKey, type GraphDraft, type GraphRef, MAX_LABEL, scannedText, sectionRef } from "./draft.ts";
import {
  findInstrumentName,
  type LegalAddress,
  matchAt,
  parseLegalAddressList,
  sticky,
  THIS_ARTICLE,
} from "./legal-address.ts";
import { chainOf, type SectionEntry } from "./sections.ts";

/**
 * One thing that a reference points at; a list such as "các Điều 5, 6 và 7" gives several.
 */
interface Target {
  name: string;
  /** Null: not found. */
  ref: GraphRef | null;
  kind: NodeKind;
  /** The word for such a thing: "khoản", "bảng". */
  unit: string;
}

/**
 * What was read after one trigger. A non-null `instrument` places all targets outside this
 * document, and `end` is where the reference stops, before any instrument name.
 */
interface Reference {
  targets: Target[];
  instrument: string | null;
  end: number;
}

/**
 * The lookbehind keeps a trigger from matching inside a longer word. In "theo quy định tại khoản
 * 2" the first match, "theo", leads to no address, and the search goes on to "quy định tại".
 */
const TRIGGER = /(?<![\p{L}\p{M}])(?:quy định tại|nêu tại|xem|theo|tại|như)\s+/giu;
const STRUCTURE_WORD = sticky(`(?:bảng|hình|mục|chương|phụ lục|phần|bài)${WORD_END}`, "i");
/**
 * Case matters for Roman numerals, and a letter must stand alone, so "phần lớn" is no reference to
 * a part.
 */
const STRUCTURE_NUMBER = sticky(String.raw`\s+(?:[IVXLC]{1,6}|\d{1,3}(?:\.\d{1,3}){0,3}|[A-Za-z])${WORD_END}`);
/**
 * Words that are not listed here fall back to "article".
 */
const KINDS_OF_WORDS: Record<string, NodeKind> = { bảng: "table", hình: "figure" };

const RESTARTING_KINDS: SectionEntry["kind"][] = ["dieu", "chuong", "phan", "bai"];
/** Outweighs any depth of shared sections. */
const SAME_PART_SCORE = 1000;

/**
 * For each block, the number of its part. A part begins where the numbering starts again, as where a decision ends and
 * the regulation that it issues begins.
 */
function documentParts({ sections, blocks }: GraphDraft) {
  // Block indexes at which a new part begins.
  const starts = new Set<number>();
  const lastOfKind = new Map<SectionEntry["kind"], SectionEntry>();
  for (const section of sections.filter(({ kind }) => RESTARTING_KINDS.includes(kind))) {
    const earlier = lastOfKind.get(section.kind);
    // The outermost section that began after the earlier one of this kind starts the part. When a
    // new "Chương I" holds the repeated "Điều 1", the part therefore begins at the chapter
    // heading, not at the article.
    if (earlier && section.number === 1)
      starts.add(chainOf(section).findLast(({ first }) => first > earlier.first)!.first);
    lastOfKind.set(section.kind, section);
  }
  let part = 0;
  // The starting block already belongs to the new part: with a start at block 3, blocks 0 to 2 get
  // 0 and the following ones 1.
  return blocks.map((_, index) => (starts.has(index) ? ++part : part));
}

const joinNames = (...names: (string | null | undefined)[]) => names.filter(Boolean).join(" ");

/** Reads the references of a document and looks their targets up. */
function ReferenceReader(graph: GraphDraft) {
  const { sections, sectionOf, legalNodes } = graph;
  const parts = documentParts(graph);
  const children = Map.groupBy(sections, ({ parent }) => parent);

  // The innermost section of this kind around the block.
  const around = (block: number, kind: SectionEntry["kind"]) =>
    chainOf(sectionOf[block]).find((each) => each.kind === kind);
  // Looks at direct children only and compares the full numbering, such as "Khoản 2", so capitals
  // matter. An undefined section passes through, which lets lookups be chained.
  const childOf = (section: SectionEntry | undefined, numbering: string) =>
    section && children.get(section)?.find((child) => child.numbering === numbering);
  const nodeOf = (section: SectionEntry | undefined) => (section && legalNodes.get(section)) ?? null;

  /** Of several things with one name, the nearest; none when two are equally near. */
  function chooseAnchor(label: string, block: number) {
    const anchors = graph.anchorsOf(label);
    if (anchors.length <= 1) return anchors[0]?.ref ?? null;
    const chain = chainOf(sectionOf[block]);
    // Counts the sections that the anchor and the referring block share, plus the bonus for the
    // same part. An anchor in the same part with nothing shared gets 1000 and beats one elsewhere
    // with three shared sections.
    const scoreOf = (anchor: Anchor) =>
      (parts[anchor.block] === parts[block] ? SAME_PART_SCORE : 0) +
      chainOf(sectionOf[anchor.block]).filter((section) => chain.includes(section)).length;
    const [best, second] = anchors
      .map((anchor) => ({ ref: anchor.ref, score: scoreOf(anchor) }))
      .sort((a, b) => b.score - a.score);
    // On a tie the reference stays without an end rather than pointing at a guess.
    return best!.score > second!.score ? best!.ref : null;
  }

  // Finds the articles that an address speaks of: its own, else those borrowed from the next
  // address, else the article around the block. A null name means that the article is unknown.
  function articlesOf({ articles, borrowed }: LegalAddress, block: number, outside: boolean) {
    const numbers = articles.length > 0 ? articles : borrowed;
    // A clause of another instrument without an article must not take the article in which it is
    // cited.
    if (numbers === "ambiguous" || (outside && !numbers)) return [{ name: null, section: undefined }];
    if (!numbers || numbers[0] === THIS_ARTICLE) {
      const section = around(block, "dieu");
      // "Điều này" is used as the name only if an article was asked for but none surrounds the
      // block.
      return [{ name: section?.numbering ?? (numbers ? "Điều này" : null), section }];
    }
    return numbers.map((number) => {
      const name = `Điều ${number}`;
      // An article of another instrument keeps its name but is not looked up, as the same number
      // here would be a false match.
      const ref = outside ? null : chooseAnchor(name, block);
      return { name, section: ref ? sections[ref.index] : undefined };
    });
  }

  // Crosses each article with the clauses and points of the address. A target that is not found
  // keeps its full name, with a null `ref`.
  function legalTargets(address: LegalAddress, block: number, outside: boolean): Target[] {
    const { points, clauses } = address;
    const pointsOf = (scope: SectionEntry | undefined, scopeName: string) =>
      points.map((point): Target => {
        const ref = nodeOf(childOf(scope, `Điểm ${point}`));
        return { name: joinNames(`điểm ${point}`, scopeName), ref, kind: "point", unit: "điểm" };
      });
    return articlesOf(address, block, outside).flatMap(({ name: articleName, section: article }): Target[] => {
      if (clauses.length > 0) {
        return clauses.flatMap((number, index): Target[] => {
          // `Number` drops a leading zero, so "khoản 02" finds "Khoản 2" while the name stays as
          // written.
          const clause = childOf(article, `Khoản ${Number(number)}`);
          const name = joinNames(`khoản ${number}`, articleName);
          // Points belong to the first clause only: "các điểm a và b khoản 1, khoản 2 Điều 5"
          // gives both points of clause 1 and then clause 2 as a whole.
          return index === 0 && points.length > 0
            ? pointsOf(clause, name)
            : [{ name, ref: nodeOf(clause), kind: "clause", unit: "khoản" }];
        });
      }
      if (points.length > 0) {
        // A point with neither clause nor article, as in "điểm a khoản này", means the clause
        // around the block. Without such a clause it is sought directly under the article.
        const meansOwnClause = !outside && address.articles.length === 0 && !address.borrowed;
        const clause = meansOwnClause ? around(block, "khoan") : undefined;
        return pointsOf(clause ?? article, joinNames(clause?.numbering?.toLowerCase(), articleName));
      }
      // An article resolves to its section, whereas clauses and points resolve to their legal
      // nodes.
      return [
        { name: articleName ?? "Điều này", ref: article ? sectionRef(article) : null, kind: "article", unit: "điều" },
      ];
    });
  }

  function legalReference(text: string, start: number, block: number): Reference | null {
    const addresses = parseLegalAddressList(text, start);
    const end = addresses.at(-1)?.end;
    if (end === undefined) return null;
    // The name is sought after the last address and holds for the whole list: in "khoản 1, khoản 2
    // Điều 5 Nghị định số 100/2019/NĐ-CP" both clauses lie in the decree.
    const instrument = findInstrumentName(text, end);
    return {
      targets: addresses.flatMap((address) => legalTargets(address, block, instrument !== null)),
      instrument,
      end,
    };
  }

  function structuralReference(text: string, start: number, block: number): Reference | null {
    const word = matchAt(STRUCTURE_WORD, text, start);
    if (!word) return null;
    const unit = word.groups[0].toLowerCase();
    // Only "phụ lục" may stand without a number; "bảng" or "mục" alone is an ordinary word.
    const end = matchAt(STRUCTURE_NUMBER, text, word.end)?.end ?? (unit === "phụ lục" ? word.end : null);
    if (end === null) return null;
    const name = text.slice(start, end);
    const target = { name, ref: chooseAnchor(name, block), kind: KINDS_OF_WORDS[unit] ?? "article", unit };
    return { targets: [target], instrument: findInstrumentName(text, end), end };
  }

  return (text: string, start: number, block: number) =>
    legalReference(text, start, block) ?? structuralReference(text, start, block);
}

function citeOutside(graph: GraphDraft, block: number, { name, kind, unit }: Target, instrument: string) {
  const label = truncateText(`${name} ${instrument}`, MAX_LABEL);
  const node = { kind, label, props: { external: true, instrument, unit }, evidence: [block] };
  // Repeated citations share one node and add evidence to it, but each still gets its own edge.
  graph.cite("refers_to", block, graph.mergeNode(`outside ${anchorKey(label)}`, node).ref, label);
}

export function addReferences(graph: GraphDraft) {
  const referenceAt = ReferenceReader(graph);
  for (const [index, block] of graph.scanned) {
    const text = scannedText(block);
    let consumed = 0;
    for (const trigger of text.matchAll(TRIGGER)) {
      // The patterns are sticky, so this must be exactly where the address begins, after the
      // trigger and its spaces.
      const start = trigger.index + trigger[0].length;
      const reference = trigger.index < consumed ? null : referenceAt(text, start, index);
      if (!reference) continue;
      const { targets, instrument, end } = reference;
      consumed = end;
      for (const target of targets) {
        // A single target can keep the document's own words. In a list they would cover all
        // targets, so each takes its built name, such as "Điều 7".
        const asWritten = targets.length === 1 ? text.slice(start, end) : target.name;
        if (instrument) citeOutside(graph, index, target, instrument);
        else graph.cite("refers_to", index, target.ref, target.ref ? null : truncateText(asWritten, MAX_LABEL));
      }
    }
  }
}
