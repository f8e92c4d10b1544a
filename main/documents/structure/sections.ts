/** How the sections of a read document stand to each other, and what they are called in labels and paths. */

import { collapseSpaces, foldAccents, truncateText } from "#core/base/plain-text.ts";
import { CHUNK_LABEL_MAX, PATH_SEPARATOR } from "#core/documents/chunk.ts";
import type { DocumentBlock, DocumentSection } from "#core/documents/reading.ts";
import { FRONT_SECTION_TITLE, type Genre, PAGE_FURNITURE } from "#core/documents/vocabulary.ts";

/** The genre is null until the document has been cut. */
export interface DocumentStructure {
  sections: readonly DocumentSection[];
  blocks: readonly DocumentBlock[];
  genre: Genre | null;
}
type ById<Piece> = { get(id: string | null): Piece | undefined };
export type SectionsById = ById<DocumentSection>;
export type BlocksById = ById<DocumentBlock>;

const TITLE_IN_PATH_MAX = 40;

/** Null is a key that finds nothing, so that a link which may be absent can be followed as it is. */
export const byId = <Part extends { id: string }>(parts: readonly Part[]) =>
  new Map<string | null, Part>(parts.map((part) => [part.id, part]));

export const isContent = ({ type }: DocumentBlock) => !PAGE_FURNITURE.includes(type);
export const contentBlocks = (blocks: readonly DocumentBlock[]) =>
  blocks.filter(isContent).sort((a, b) => a.order - b.order);

export const clipLabel = (text: string) => truncateText(collapseSpaces(text), CHUNK_LABEL_MAX, "…");

/** "ĐIỀU 5: Hồ sơ" becomes "dieu 5 ho so". */
export const foldWords = (text: string) =>
  foldAccents(text)
    .replace(/[^a-z0-9]+/g, " ")
    .trim();

export const pathElement = ({ numbering, title }: DocumentSection) =>
  numbering ?? truncateText(title || FRONT_SECTION_TITLE, TITLE_IN_PATH_MAX, "…");

export const sectionLabel = (section: DocumentSection | undefined) =>
  (section && clipLabel(section.numbering ?? (section.title || FRONT_SECTION_TITLE))) || null;

export const isLesson = ({ numbering }: DocumentSection) => /^Bài \d/.test(numbering ?? "");
export const isClause = ({ numbering }: DocumentSection) => !!numbering?.startsWith("Khoản ");
export const isPoint = ({ numbering }: DocumentSection) => !!numbering?.startsWith("Điểm ");
export const isLettered = ({ numbering }: DocumentSection) => /^[A-H]$/.test(numbering ?? "");

/** A section of a textbook is known by its lesson: "Bài 3 › Luyện tập". */
export const labelInLesson = (lesson: DocumentSection, section: DocumentSection) =>
  clipLabel([lesson.numbering, ...(lesson === section ? [] : [sectionLabel(section)])].join(PATH_SEPARATOR));

/** What comes before the first heading. Its title is ours, so it tells nothing of its first block. */
export const isFrontSection = ({ numbering, title, firstBlock }: DocumentSection, blocks: BlocksById) =>
  numbering === null && title === FRONT_SECTION_TITLE && blocks.get(firstBlock)?.type !== "heading";

/** The section itself, then its parent, and so on outwards. */
export function lineage(sections: SectionsById, sectionId: string | null) {
  const found: DocumentSection[] = [];
  for (let section = sections.get(sectionId); section; section = sections.get(section.parentId)) found.push(section);
  return found;
}

/** The sections between a block and the section of its chunk, innermost first: its point, its clause. */
export function sectionsBelow(sections: SectionsById, block: DocumentBlock, sectionId: string | null) {
  const all = lineage(sections, block.sectionId);
  const own = all.findIndex(({ id }) => id === sectionId);
  return own < 0 ? all : all.slice(0, own);
}

/** As their first blocks stand; one whose first block is unknown goes last. */
export function sectionOrder(sections: readonly DocumentSection[], blocks: BlocksById) {
  const place = ({ firstBlock }: DocumentSection) => blocks.get(firstBlock)?.order ?? Number.MAX_SAFE_INTEGER;
  return sections.toSorted((a, b) => place(a) - place(b));
}

/** Clauses, points and the options of a question are too small to be chunks: they count as the section above them. */
export function chunkSection(sections: SectionsById, sectionId: string | null, genre: Genre | null) {
  const isPartOfParent = (section: DocumentSection) =>
    isClause(section) || isPoint(section) || (genre === "exam" && isLettered(section));
  const all = lineage(sections, sectionId);
  return (all.find((section) => !isPartOfParent(section)) ?? all.at(-1))?.id ?? sectionId;
}
