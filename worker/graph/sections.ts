/**
 * The tree of a document's sections. The blocks are walked once, with a stack of the sections that are open. Every
 * section has a rank, and nests inside the nearest open section of a smaller one: a numbered heading has the rank of
 * its kind of numbering, an unnumbered one earns its rank by how it is set.
 */

import { truncateText } from "#core/base/plain-text.ts";
import { FRONT_SECTION_TITLE } from "#core/documents/vocabulary.ts";
import { type BlockDraft, isFurniture } from "../block-draft.ts";
import { isContentsLine, isContentsTitle, opensArticle, TAB_PAGE_NUMBER } from "../text/block-type.ts";
import { type MarkerKind, type NumberingMarker, parseClauseMarker, parseNumberingMarker } from "../text/markers.ts";
import { isAllCaps } from "../text/strings.ts";

export interface SectionEntry {
  /** Its place in the list of sections. */
  index: number;
  /** "lead": what stands before the first heading. "heading": a heading without a numbering. */
  kind: MarkerKind | "lead" | "heading";
  numbering: string | null;
  number: number | null;
  depth: number;
  title: string;
  level: number;
  parent: SectionEntry | null;
  /** Its first and last block, those of its descendants included. */
  first: number;
  last: number;
  firstPage: number;
  lastPage: number;
}

export interface SectionTree {
  sections: SectionEntry[];
  /** The innermost section of each block; null for page furniture. */
  sectionOf: (SectionEntry | null)[];
}

const MARKER_RANKS: Record<MarkerKind, number> = {
  phan: 10,
  phu_luc: 10,
  chuong: 20,
  bai: 30,
  muc: 40,
  tieu_muc: 45,
  dieu: 50,
  roman: 60,
  alpha: 70,
  decimal: 80,
  tuan: 90,
  khoan: 100,
  diem: 110,
};
/** A heading level of the file's own: the first ranks with parts, the second with chapters. */
const RANKS_PER_LEVEL = 10;
/** An unnumbered heading with nothing open is the document's title: it holds chapters, and yields to parts. */
const TITLE_RANK = 15;
const LEAD_RANK = Number.MAX_SAFE_INTEGER;
const LARGER_TYPE = 1.05;
const MAX_LEVEL = 12;
const MAX_TITLE = 500;
const MAX_CLAUSE_TITLE = 80;

interface HeadingStyle {
  size: number | null;
  bold: boolean;
  caps: boolean;
}

/** What a block that opens a section says of it. */
interface Opening {
  /** "level": the file gives the heading a level. "style": nothing but its look makes it one. */
  by: "level" | "numbering" | "style" | "lead";
  marker: NumberingMarker | null;
  title: string;
  style: HeadingStyle;
}

interface OpenSection extends Opening {
  entry: SectionEntry;
  rank: number;
}

/** A section and its ancestors, innermost first. */
export function chainOf(section: SectionEntry | null | undefined) {
  const chain: SectionEntry[] = [];
  for (let each = section; each; each = each.parent) chain.push(each);
  return chain;
}

export const isContentsSection = ({ kind, title }: SectionEntry) => kind === "heading" && isContentsTitle(title);

const isLarger = ({ size: a }: HeadingStyle, { size: b }: HeadingStyle) =>
  a !== null && b !== null && a > LARGER_TYPE * b;

/** Above zero when the first stands out more. */
const compareHeadingStyle = (a: HeadingStyle, b: HeadingStyle) =>
  Number(isLarger(a, b)) - Number(isLarger(b, a)) || Number(a.bold) - Number(b.bold) || Number(a.caps) - Number(b.caps);

const styleOf = ({ sizeRatio, bold }: BlockDraft, title: string) => ({ size: sizeRatio, bold, caps: isAllCaps(title) });

function headingOpening(block: BlockDraft, maxTitle: number): Opening {
  const marker = parseNumberingMarker(block.text);
  const title = truncateText((marker?.rest ?? block.text.trim()).replace(TAB_PAGE_NUMBER, ""), maxTitle, "…");
  const by = block.headingLevel !== null ? "level" : marker ? "numbering" : "style";
  return { by, marker, title, style: styleOf(block, marker?.rest || block.text) };
}

/** "1." is a clause only inside an article, and "a)" a point only inside a clause. */
function clauseOpening(block: BlockDraft, stack: OpenSection[]): Opening | null {
  const isOpen = (kind: MarkerKind) => stack.some(({ entry }) => entry.kind === kind);
  if (!isOpen("dieu")) return null;
  const marker = parseClauseMarker(block.text);
  if (!marker || (marker.kind === "diem" && !isOpen("khoan"))) return null;
  const title = truncateText(marker.rest, MAX_CLAUSE_TITLE, "…");
  return { by: "numbering", marker, title, style: styleOf(block, marker.rest) };
}

/** On a scan, large letters in the middle of an article are a stamp or a logo, and the article goes on after them. */
const isStampOnArticle = ({ source, bold, text }: BlockDraft, stack: OpenSection[]) =>
  source === "ocr" && !bold && !parseNumberingMarker(text) && stack.some(({ entry }) => entry.kind === "dieu");

function openingOf(block: BlockDraft, stack: OpenSection[]) {
  if (block.type === "heading") return isStampOnArticle(block, stack) ? null : headingOpening(block, MAX_TITLE);
  if (block.type !== "paragraph" && block.type !== "list_item") return null;
  if (opensArticle(block.text)) return headingOpening(block, block.bold ? MAX_TITLE : MAX_CLAUSE_TITLE);
  return clauseOpening(block, stack);
}

/** Closes what a numbered section, or one with a level, ends; gives its rank. */
function closeForRanked(stack: OpenSection[], { marker, style }: Opening, level: number | null) {
  const rank =
    level !== null
      ? RANKS_PER_LEVEL * level
      : MARKER_RANKS[marker!.kind] + (marker!.kind === "decimal" ? marker!.depth : 0);
  const outshinesTitles = level === null && rank <= MARKER_RANKS.bai;
  const ends = (top: OpenSection) =>
    top.rank >= rank || (outshinesTitles && top.by === "style" && isLarger(style, top.style));
  while (stack.length > 0 && ends(stack.at(-1)!)) stack.pop();
  return rank;
}

/** Closes the sections whose headings stand out less than an unnumbered one; gives the rank that it takes over. */
function closeForStyled(stack: OpenSection[], style: HeadingStyle, precedingBlock: number | undefined) {
  let closedRank: number | undefined;
  for (let top = stack.at(-1); top; top = stack.at(-1)) {
    if (top.by !== "lead") {
      const comparison = compareHeadingStyle(style, top.style);
      if (top.by === "style" && comparison === 0) return stack.pop()!.rank;
      // The line after "Chương I" is that chapter's title, however large.
      const isItsTitle = top.by !== "style" && top.entry.first === precedingBlock;
      if (isItsTitle || comparison <= 0 || (top.by === "level" && !isLarger(style, top.style))) {
        return closedRank ?? top.rank + 1;
      }
      closedRank = Math.min(closedRank ?? top.rank, top.rank);
    }
    stack.pop();
  }
  return closedRank ?? TITLE_RANK;
}

/** Under "Mục lục" a tab will do for a leader, and an entry may have wrapped: then the next block has the leader. */
const staysInContents = (block: BlockDraft, next: BlockDraft | undefined) =>
  block.headingLevel === null &&
  block.type !== "table" &&
  !isContentsTitle(block.text) &&
  (isContentsLine(block.text, true) || isContentsLine(next?.text ?? ""));

export function buildSections(blocks: readonly BlockDraft[]): SectionTree {
  const sections: SectionEntry[] = [];
  const sectionOf: SectionTree["sectionOf"] = blocks.map(() => null);
  const stack: OpenSection[] = [];

  function open(opening: Opening, rank: number, first: number) {
    const { by, marker, title } = opening;
    const { pageNo } = blocks[first]!;
    const entry: SectionEntry = {
      index: sections.length,
      kind: marker?.kind ?? (by === "lead" ? "lead" : "heading"),
      numbering: marker?.label ?? null,
      number: marker?.number ?? null,
      depth: marker?.depth ?? 1,
      title,
      level: Math.min(MAX_LEVEL, stack.length + 1),
      parent: stack.at(-1)?.entry ?? null,
      first,
      last: first,
      firstPage: pageNo,
      lastPage: pageNo,
    };
    sections.push(entry);
    stack.push({ ...opening, entry, rank });
  }

  const body = [...blocks.keys()].filter((index) => !isFurniture(blocks[index]!));
  for (const [place, index] of body.entries()) {
    const block = blocks[index]!;
    const inContents = stack.length > 0 && isContentsSection(stack.at(-1)!.entry);
    const isContents =
      isContentsLine(block.text) || (inContents && staysInContents(block, blocks[body[place + 1] ?? -1]));
    if (!block.joinedToPrevious && !isContents) {
      if (inContents) stack.pop();
      const opening = openingOf(block, stack);
      if (opening?.by === "style") open(opening, closeForStyled(stack, opening.style, body[place - 1]), index);
      else if (opening) open(opening, closeForRanked(stack, opening, block.headingLevel), index);
    }
    if (stack.length === 0)
      open({ by: "lead", marker: null, title: FRONT_SECTION_TITLE, style: styleOf(block, "") }, LEAD_RANK, index);
    sectionOf[index] = stack.at(-1)!.entry;
    for (const { entry } of stack) {
      entry.last = index;
      entry.lastPage = Math.max(entry.lastPage, block.pageNo);
    }
  }
  return { sections, sectionOf };
}
