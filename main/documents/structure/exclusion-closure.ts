/** How far the teacher's marks "not for AI" reach. */
import type { DocumentSection } from "#core/documents/reading.ts";
import { examSectionRoles, type SectionRole } from "./exam-roles.ts";
import { footnoteCallers } from "./footnotes.ts";
import { byId, type DocumentStructure, lineage, sectionOrder } from "./sections.ts";

/**
 * The ids of all that is locked. A marked section locks what lies under it in the tree, and also what follows it on the
 * page until it ends: so a question locks its options even where the reader made them its siblings. It ends later in an
 * exam paper than elsewhere, or earlier; a mark reaches as far as either says, so that no change of genre uncovers a text.
 * A footnote goes with the block that calls it.
 */
export function exclusionClosure(exclusions: readonly string[], structure: Omit<DocumentStructure, "genre">) {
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

  const views = [examSectionRoles({ ...structure, genre: "exam" }), new Map<string, SectionRole>()];
  const startOf = (section?: DocumentSection) => blocks.get(section?.firstBlock ?? null)?.order ?? Infinity;
  const ordered = sectionOrder(structure.sections, blocks);
  for (const [place, section] of ordered.entries()) {
    if (!marked.has(section.id)) continue;
    const later = ordered.slice(place + 1);
    const from = startOf(section);
    const to = Math.max(...views.map((roles) => startOf(later.find((other) => ends(section, other, roles)))));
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

function ends(section: DocumentSection, later: DocumentSection, roles: ReadonlyMap<string, SectionRole>) {
  const [role, laterRole = "other"] = [roles.get(section.id), roles.get(later.id)];
  const isNoDeeper = later.level <= section.level;
  if (role === "option") return isNoDeeper;
  if (role === "part") return laterRole === "part" || (isNoDeeper && laterRole === "other");
  return isNoDeeper && laterRole !== "option";
}
