/** How far the teacher's marks "not for AI" reach. */
import type { DocumentSection } from "#core/documents/reading.ts";
import type { Genre } from "#core/documents/vocabulary.ts";
import { examSectionRoles, type SectionRole } from "./exam-roles.ts";
import { footnoteCallers } from "./footnotes.ts";
import { byId, type DocumentStructure, lineage, sectionOrder } from "./sections.ts";

/**
 * The ids of all that is locked. A marked section locks what lies under it in the tree, and also what follows it on the
 * page until it ends: so a question locks its options even where the reader made them its siblings. A footnote goes
 * with the block that calls it.
 */
export function exclusionClosure(exclusions: readonly string[], structure: DocumentStructure) {
  const locked = { blocks: new Set<string>(), sections: new Set<string>() };
  if (exclusions.length === 0) return locked;
  const marked = new Set(exclusions);
  const [sections, blocks] = [byId(structure.sections), byId(structure.blocks)];

  for (const { id } of structure.sections) {
    if (lineage(sections, id).some((above) => marked.has(above.id))) locked.sections.add(id);
  }
  for (const { id, sectionId } of structure.blocks) {
    if (marked.has(id) || (sectionId !== null && locked.sections.has(sectionId))) locked.blocks.add(id);
  }

  const roles = examSectionRoles(structure);
  const withRole = ({ id, level }: DocumentSection) => ({ level, role: roles.get(id) ?? "other" });
  const startOf = (section?: DocumentSection) => blocks.get(section?.firstBlock ?? null)?.order ?? Infinity;
  const ordered = sectionOrder(structure.sections, blocks);
  for (const [place, section] of ordered.entries()) {
    if (!marked.has(section.id)) continue;
    const next = ordered.slice(place + 1).find((later) => ends(withRole(section), withRole(later)));
    const [from, to] = [startOf(section), startOf(next)];
    const ancestors = new Set(lineage(sections, section.parentId).map(({ id }) => id));
    const isInSpan = (order: number, sectionId: string) => from <= order && order < to && !ancestors.has(sectionId);
    for (const { id, order, sectionId } of structure.blocks) {
      if (sectionId !== null && isInSpan(order, sectionId)) locked.blocks.add(id);
    }
    for (const other of ordered) if (isInSpan(startOf(other), other.id)) locked.sections.add(other.id);
  }

  for (const [note, callers] of footnoteCallers(structure.blocks)) {
    if (callers.some(({ id }) => locked.blocks.has(id))) locked.blocks.add(note.id);
  }
  return locked;
}

/** A mark reaches as far as the genre says. These further marks keep hidden, under another genre, all that is hidden now. */
export function marksToKeep(exclusions: readonly string[], structure: DocumentStructure, genre: Genre) {
  const before = exclusionClosure(exclusions, structure);
  const under = (marks: readonly string[]) => exclusionClosure(marks, { ...structure, genre });
  const after = under(exclusions);
  const hidesNoMore = (id: string) => [...under([id]).blocks].every((blockId) => before.blocks.has(blockId));
  const sections = [...before.sections].filter((id) => !after.sections.has(id) && hidesNoMore(id));
  const { blocks } = under([...exclusions, ...sections]);
  return [...sections, ...[...before.blocks].filter((id) => !blocks.has(id))];
}

type Ranked = { level: number; role: SectionRole };

function ends(section: Ranked, later: Ranked) {
  const isNoDeeper = later.level <= section.level;
  if (section.role === "option") return isNoDeeper;
  if (section.role === "part") return later.role === "part" || (isNoDeeper && later.role === "other");
  return isNoDeeper && later.role !== "option";
}
