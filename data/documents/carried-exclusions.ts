/**
 * Where the marks "not for AI" of a document go when it is read again. A new reading numbers its blocks and sections
 * afresh and may cut both differently, so each mark follows the text that it hid: whatever was hidden before is hidden
 * afterwards, and where that is in doubt, its pages are. Rather the AI misses something than that it gets what the teacher
 * hid.
 */
import type { DocumentBlock, DocumentReading, DocumentSection } from "#core/documents/reading.ts";
import type { Exclusion } from "./exclusions.ts";

type Reading = Pick<DocumentReading, "blocks" | "sections">;

/** The ids of the blocks that marks on these sections hide. That depends on the genre, which a new reading may change. */
export type HiddenBlocks = (
  sectionIds: readonly string[],
  reading: Reading,
  age: "old" | "fresh",
) => ReadonlySet<string>;

/** From a section's first block up to the next section that is not part of it. */
const blocksUnder: HiddenBlocks = (sectionIds, { blocks, sections }) => {
  const orders = new Map(blocks.map(({ id, order }) => [id, order]));
  const spans = sections
    .filter(({ id }) => sectionIds.includes(id))
    .map((section) => {
      const next = sections.find(({ order, level }) => order > section.order && level <= section.level);
      return { from: orders.get(section.firstBlock) ?? 0, to: orders.get(next?.firstBlock ?? "") ?? Infinity };
    });
  return new Set(
    blocks.filter(({ order }) => spans.some(({ from, to }) => from <= order && order < to)).map(({ id }) => id),
  );
};

export function carryExclusions(
  documentId: string,
  exclusions: readonly Exclusion[],
  old: Reading,
  fresh: Reading,
  hiddenBy = blocksUnder,
) {
  const [before, after] = [pagesOf(old), pagesOf(fresh)];
  const blocks = new Map([...before.values()].flat().map((block) => [block.id, block]));

  /** Blocks are numbered from 1: the number 0 keeps the mark of a page until a reading finds text on it. */
  const wholePage = (page: number) => after.get(page)?.map(({ id }) => id) ?? [`${documentId}:p${page}:b0`];
  const found = (block: PageText) => counterparts(block, before.get(block.page)!, after.get(block.page) ?? []);

  function carryBlock(id: string) {
    const block = blocks.get(id);
    return (block && found(block)) ?? wholePage(Number(/:p(\d+):/.exec(id)?.[1]));
  }

  /** The section that begins with the same text, and by its blocks whatever that one does not hide. */
  function carrySection(section: DocumentSection) {
    const heading = blocks.get(section.firstBlock);
    const headings = (heading && found(heading)) ?? [];
    const opened = fresh.sections.filter(({ firstBlock }) => headings.includes(firstBlock));
    const rank = old.sections.filter(({ firstBlock }) => firstBlock === section.firstBlock).indexOf(section);
    // One block may open a section and its first part.
    const sectionIds = (headings.length === 1 ? opened.slice(rank, rank + 1) : opened).map(({ id }) => id);
    const covered = hiddenBy(sectionIds, fresh, "fresh");
    const unread = pagesBetween(section).filter((page) => !before.has(page));
    const hidden = [...[...hiddenBy([section.id], old, "old")].flatMap(carryBlock), ...unread.flatMap(wholePage)];
    return [...sectionIds, ...new Set(hidden.filter((id) => !covered.has(id)))];
  }

  return exclusions.flatMap(({ targetId, createdAt }): Exclusion[] => {
    const section = old.sections.find(({ id }) => id === targetId);
    return (section ? carrySection(section) : carryBlock(targetId)).map((id) => ({ targetId: id, createdAt }));
  });
}

type PageText = { id: string; page: number; text: string };

const pagesOf = ({ blocks }: Reading) =>
  Map.groupBy(
    blocks.map((block): PageText => ({ id: block.id, page: block.pageNo, text: textOf(block) })),
    ({ page }) => page,
  );

const textOf = ({ text, latex, cells }: DocumentBlock) =>
  [text, latex ?? "", ...(cells ?? []).map((cell) => cell.text)].join(" ").replace(/\s+/g, " ").trim();

const pagesBetween = ({ firstPage, lastPage }: DocumentSection) =>
  Array.from({ length: lastPage - firstPage + 1 }, (_, index) => firstPage + index);

/**
 * The blocks of the new page that hold a block's text. Of several places it is the one that stands where the block stood
 * among them, or all when they have become more. When they have become fewer, nobody can tell.
 */
function counterparts(block: PageText, before: readonly PageText[], after: readonly PageText[]) {
  const timesIn = (text: string) => (block.text === "" ? Number(text === "") : text.split(block.text).length - 1);
  const places = (page: readonly PageText[]) => page.flatMap(({ id, text }) => Array<string>(timesIn(text)).fill(id));
  const [were, are] = [places(before), places(after)];
  if (are.length < were.length) return undefined;
  return are.length === were.length ? [are[were.indexOf(block.id)]!] : [...new Set(are)];
}
