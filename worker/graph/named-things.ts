/** The things that a document names: captioned tables and figures, learning outcomes, course codes, teaching weeks. */
import type { BlockDraft } from "../block-draft.ts";
import { parseCaption } from "../text/block-type.ts";
import { anchorKey, type GraphDraft, scannedText, sectionRef } from "./draft.ts";
import { chainOf, type SectionEntry } from "./sections.ts";

/** Tables and figures may be numbered anew in each of these. */
const CAPTION_SCOPES: SectionEntry["kind"][] = ["chuong", "bai", "phan", "phu_luc"];
/**
 * Gaps above and below a caption that differ by no more than this count as equal, so rounding
 * noise does not choose the table.
 */
const SAME_GAP = 1e-6;
/** A longer range than a term has weeks is rather a pair of dates. */
const MAX_WEEK_RANGE = 20;

/**
 * The closing word boundary rejects "CLO123" rather than cutting it to "CLO12".
 */
const OUTCOME_CODE = /^[CP]LO ?\d{1,2}(?:\.\d{1,2})?\b/;
const COURSE_CODE = /[Mm]ã\s+(?:học phần|môn học)\s*(?:[:.]\s*)?([A-Z]{2,6} ?\d{2,5}[A-Z]?)\b/;
/**
 * The whole text must be a week or a range, with at most a note in brackets after it; a sentence
 * that merely mentions a week does not match.
 */
const WEEKS = /^tuần\s+(\d{1,2})(?:\s*[-–]\s*(\d{1,2}))?(?:\s*\([^)]*\))?$/iu;

const captionOf = ({ type, text }: BlockDraft) => (type === "caption" ? parseCaption(text) : null);
const isTableWord = (word: string | undefined) => word?.toLowerCase() === "bảng";

/**
 * A table on another page does not count as a neighbour, nor does a place before the first or
 * after the last block.
 */
function tablesBeside(blocks: readonly BlockDraft[], caption: number) {
  const isTable = (index: number) =>
    blocks[index]?.type === "table" && blocks[index].pageNo === blocks[caption]!.pageNo;
  return { above: isTable(caption - 1), below: isTable(caption + 1) };
}

/** The document's habit, shown by the captions that have a table on one side only. */
function captionsStandBelow({ blocks, scanned }: GraphDraft) {
  const sides = scanned
    .filter(([, block]) => isTableWord(captionOf(block)?.word))
    .map(([index]) => tablesBeside(blocks, index));
  // A caption between two tables adds one to both counts and so cancels out. A tie means that
  // captions stand above their tables.
  return sides.filter(({ above }) => above).length > sides.filter(({ below }) => below).length;
}

/** Between two tables a caption labels the nearer one. */
function tableOfCaption(blocks: readonly BlockDraft[], caption: number, habitIsBelow: boolean) {
  const { above, below } = tablesBeside(blocks, caption);
  if (!above || !below) return above ? [caption - 1] : below ? [caption + 1] : [];
  const [upper, own, lower] = blocks.slice(caption - 1, caption + 2).map(({ bbox }) => bbox);
  // The gap above minus the gap below, or 0 when a box is missing. With the upper table ending at
  // 150, the caption from 160 to 170 and the lower table starting at 200, it is 10 - 30 = -20, so
  // the upper table is nearer.
  const lean = upper && own && lower ? own.y - (upper.y + upper.h) - (lower.y - (own.y + own.h)) : 0;
  return [(Math.abs(lean) > SAME_GAP ? lean < 0 : habitIsBelow) ? caption - 1 : caption + 1];
}

function addCaption(graph: GraphDraft, index: number, habitIsBelow: boolean) {
  const caption = captionOf(graph.blocks[index]!);
  if (!caption) return;
  const { word, number, title } = caption;
  const label = `${word[0]!.toUpperCase()}${word.slice(1).toLowerCase()} ${number}`;
  const kind = isTableWord(word) ? "table" : "figure";
  // The caption's own block goes last, where `numberedCaption` looks for the block that shows the
  // number.
  const evidence = kind === "table" ? [...tableOfCaption(graph.blocks, index, habitIsBelow), index] : [index];
  const chain = chainOf(graph.sectionOf[index]);
  // The innermost section that may restart the numbering, else the outermost one. It is part of
  // the key, so "Bảng 1" in two chapters makes two nodes, while a continued caption in the same
  // chapter meets the first.
  const scope = chain.find((section) => CAPTION_SCOPES.includes(section.kind)) ?? chain.at(-1);
  const key = `caption ${scope?.index} ${anchorKey(label)}`;
  const { ref, isNew } = graph.mergeNode(key, { kind, label, props: { number, title }, evidence });
  // A repeated caption has already added its evidence in `mergeNode`; the name and the "contains"
  // edge belong to the first one.
  if (!isNew) return;
  graph.register(label, ref, index);
  if (chain[0]) graph.connect("contains", sectionRef(chain[0]), ref, [index]);
}

/** Only the first mention of a code makes a node. */
function addCode(graph: GraphDraft, kind: "clo" | "plo" | "course", label: string, index: number) {
  // The anchor index doubles as the list of known codes, so later mentions add no evidence either.
  if (graph.anchorsOf(label).length > 0) return;
  graph.register(label, graph.addNode({ kind, label, props: {}, evidence: [index] }), index);
}

/**
 * Dropping the space lets "CLO 1.2" and "CLO1.2" meet under one label.
 */
const addOutcome = (graph: GraphDraft, code: string, index: number) =>
  addCode(graph, code.startsWith("C") ? "clo" : "plo", code.replace(" ", ""), index);

export function addNamedThings(graph: GraphDraft) {
  // Needs a pass over the whole document before the first caption can be placed.
  const habitIsBelow = captionsStandBelow(graph);
  const weeks = new Set<number>();

  function addWeeks(text: string, index: number) {
    const range = WEEKS.exec(text);
    if (!range) return;
    const from = Number(range[1]);
    const to = Number(range[2] ?? from);
    // A reversed or overlong range keeps only its first week: "Tuần 2-30" spans 28 and gives week
    // 2 alone.
    const last = to > from && to - from <= MAX_WEEK_RANGE ? to : from;
    for (let number = from; number <= last; number += 1) {
      if (!weeks.has(number))
        graph.addNode({ kind: "week", label: `Tuần ${number}`, props: { number }, evidence: [index] });
      weeks.add(number);
    }
  }

  for (const [index, block] of graph.scanned) {
    addCaption(graph, index, habitIsBelow);
    // Running text needs the code only at its start, as in "CLO 1.2: Hiểu". Tables are left to the
    // loop over cells.
    const outcome = block.cells ? null : OUTCOME_CODE.exec(block.text.trim());
    if (outcome) addOutcome(graph, outcome[0], index);
    for (const cell of block.cells ?? []) {
      const text = cell.text.trim();
      // A cell must hold the code and nothing else.
      if (OUTCOME_CODE.exec(text)?.[0] === text) addOutcome(graph, text, index);
      addWeeks(text, index);
    }
    const course = COURSE_CODE.exec(scannedText(block));
    if (course) addCode(graph, "course", course[1]!, index);
  }
  // Week headings come after the blocks, so a week already found in a table keeps that table as
  // its evidence.
  for (const { kind, numbering, first } of graph.sections) if (kind === "tuan") addWeeks(numbering!, first);
}
