/** What the two tabs of the viewer show for the entry that is chosen in the outline. */
import type { PassageRow } from "#core/documents/retrieval-commands.ts";
import type { BlockView, DocumentView, SectionView } from "#core/documents/view.ts";
import { FRONT_SECTION_TITLE } from "#core/documents/vocabulary.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";
import { isBodyBlock, sectionWithDescendants, viewerBusyTargets } from "../blocks.ts";

type Reading = Pick<DocumentView, "sections" | "blocks">;

export const sectionName = ({ numbering, title }: SectionView) =>
  [numbering, title].filter(Boolean).join(". ") || sourceTexts.untitledSection;

const isLoose = (block: BlockView) => block.sectionId === null && isBodyBlock(block);

/** Text that no section holds is shown with the lead section, or else under an entry of its own. */
export function contentSelection(reading: Reading, chosen: string | null) {
  const { sections, blocks } = reading;
  const lead = sections.find(
    ({ parentId, numbering, title }) => !parentId && !numbering && title === FRONT_SECTION_TITLE,
  );
  const hasFrontMatter = !lead && sections.length > 0 && blocks.some(isLoose);
  const entries = [...(hasFrontMatter ? [viewerBusyTargets.frontMatter] : []), ...sections.map(({ id }) => id)];
  const current = entries.find((id) => id === chosen) ?? entries[0] ?? null;
  if (current === null) return { hasFrontMatter, current, blocks };
  const within = sectionWithDescendants(reading, current);
  const showsLoose = current === viewerBusyTargets.frontMatter || current === lead?.id;
  const isShown = (block: BlockView) => (block.sectionId ? within.has(block.sectionId) : showsLoose && isLoose(block));
  return { hasFrontMatter, current, blocks: blocks.filter(isShown) };
}

interface PassageChoice {
  section: string | null;
  opened: string | null;
  /** The block that a citation led to. */
  focusBlock?: string;
}

/** `blocks` are those of a passage that is open; `focus` the ones among them that the teacher came for. */
export type ShownPassage = { passage: PassageRow; isOpen: boolean; blocks: BlockView[]; focus: ReadonlySet<string> };

/** A clause has no passage of its own: choosing it opens the passage of its article, with the clause's blocks in focus. */
export function passageSelection(reading: Reading, passages: readonly PassageRow[], choice: PassageChoice) {
  const blocks = new Map(reading.blocks.map((block) => [block.id, block]));
  const parents = new Map(reading.sections.map(({ id, parentId }) => [id, parentId]));
  const within = new Set<string | null>(choice.section ? sectionWithDescendants(reading, choice.section) : []);
  const above = new Set<string | null>();
  for (let id = choice.section && parents.get(choice.section); id; id = parents.get(id)) above.add(id);

  const isAround = ({ sectionId }: PassageRow) => above.has(sectionId);
  const isChosen = ({ sectionId }: BlockView) => within.has(sectionId);
  const shown = passages
    .filter((passage) => !choice.section || within.has(passage.sectionId) || isAround(passage))
    .map((passage): ShownPassage => {
      const isOpen = passage.id === choice.opened || isAround(passage);
      const own = isOpen ? passage.blockIds.flatMap((id) => blocks.get(id) ?? []) : [];
      const focus = own.filter((block) => block.id === choice.focusBlock || (isAround(passage) && isChosen(block)));
      return { passage, isOpen, blocks: own, focus: new Set(focus.map(({ id }) => id)) };
    });

  const around = shown.filter(({ passage }) => isAround(passage));
  const onPage =
    around.find((each) => each.blocks.some(isChosen)) ??
    shown.find(({ passage }) => passage.id === choice.opened) ??
    around[0];
  return { shown, onPage };
}
