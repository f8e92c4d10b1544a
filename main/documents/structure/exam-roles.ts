/**
 * What the sections of an exam paper are. The reader sees only numberings, and "A." may open a part of the paper or be
 * the first option of a question; it may even have made the options siblings of their question.
 */
import type { DocumentBlock, DocumentSection } from "#core/documents/reading.ts";
import { byId, contentBlocks, type DocumentStructure, isLettered, lineage, sectionOrder } from "./sections.ts";

export type SectionRole = "question" | "part" | "option" | "other";

const QUESTION_START = /^(?:Câu|Bài|Question)\s+\d{1,3}(?![\p{L}\p{N}])/iu;
const PART_TITLE = /^(?:phần\s+)?(?:trắc\s*nghiệm|tự\s*luận)(?![\p{L}\p{N}])/iu;
const POINTS_NOTE = /\(\s*\d{1,3}(?:[.,]\d{1,2})?\s*điểm\s*\)/iu;

const startsQuestion = (block: DocumentBlock | undefined) =>
  !!block && QUESTION_START.test(block.text.normalize("NFC").trim());

const hasPartTitle = ({ title }: DocumentSection) =>
  [PART_TITLE, POINTS_NOTE].some((sign) => sign.test(title.normalize("NFC")));

/** By section id. Empty for any other genre. */
export function examSectionRoles({ sections, blocks, genre }: DocumentStructure) {
  const roles = new Map<string, SectionRole>();
  if (genre !== "exam") return roles;
  const content = contentBlocks(blocks);
  const positions = new Map(content.map(({ id }, position) => [id, position]));
  let last: { letter: number; position: number } | undefined;
  for (const section of sectionOrder(sections, byId(blocks))) {
    const position = positions.get(section.firstBlock);
    if (position === undefined) continue;
    if (!isLettered(section)) {
      roles.set(section.id, startsQuestion(content[position]) ? "question" : "other");
      continue;
    }
    const letter = section.numbering!.charCodeAt(0);
    const continuesLetters =
      last?.letter === letter - 1 && !content.slice(last.position + 1, position).some(startsQuestion);
    const isPart = hasPartTitle(section) || (!continuesLetters && startsQuestion(content[position + 1]));
    roles.set(section.id, isPart ? "part" : "option");
    last = { letter, position };
  }
  return roles;
}

/** By section id, the sections of its path from the outermost. An option has the path of its question. */
export function sectionChains(structure: DocumentStructure): ReadonlyMap<string | null, DocumentSection[]> {
  const { sections, blocks, genre } = structure;
  if (genre !== "exam") {
    const known = byId(sections);
    return new Map(sections.map(({ id }) => [id, lineage(known, id).reverse()]));
  }
  const roles = examSectionRoles(structure);
  let open: DocumentSection[] = [];
  return new Map(
    sectionOrder(sections, byId(blocks)).map((section) => {
      if (roles.get(section.id) !== "option") open = [...open.filter(({ level }) => level < section.level), section];
      return [section.id, open];
    }),
  );
}
