/**
 * Where the marks "not for AI" of a document go when it is read again. A new reading numbers its blocks and sections
 * afresh and may cut both differently, so each mark follows the text that it hid: whatever was hidden before is hidden
 * afterwards, and where that is in doubt, its pages are. Rather the AI misses something than that it gets what the teacher
 * hid. What the AI saw and cited follows its text in the same way.
 */
import { isDeepStrictEqual } from "node:util";
import {
  type DocumentBlock,
  type DocumentReading,
  type DocumentSection,
  documentIdOf,
} from "#core/documents/reading.ts";
import type { Exclusion } from "./exclusions.ts";

type Reading = Pick<DocumentReading, "blocks" | "sections">;

/** The ids of the blocks that marks on these sections hide. */
export type HiddenBlocks = (sectionIds: readonly string[], reading: Reading) => ReadonlySet<string>;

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

/** The ways from the blocks of one reading to those of the next. */
function blockWays(documentId: string, old: Reading, fresh: Reading) {
  const [before, after] = [pagesOf(old), pagesOf(fresh)];
  const blocks = new Map([...before.values()].flat().map((block) => [block.id, block]));

  /** Blocks are numbered from 1: the number 0 keeps the mark of a page until a reading finds text on it. */
  const wholePage = (page: number) => after.get(page)?.map(({ id }) => id) ?? [`${documentId}:p${page}:b0`];
  /** The end of a row that a page break cut is moved to the table on the page before. */
  const tablesLeadingInto = (page: number) =>
    fresh.blocks.flatMap(({ pageNo, cells, continuesFrom }) => (pageNo === page && cells && continuesFrom) || []);
  const found = (block: PageText) => counterparts(block, before.get(block.page)!, after.get(block.page) ?? []);

  function carryBlock(id: string) {
    const block = blocks.get(id);
    return (block && found(block)) ?? [...tablesLeadingInto(pageOf(id)), ...wholePage(pageOf(id))];
  }
  return { before, after, blocks, wholePage, found, carryBlock };
}

const pageOf = (blockId: string) => Number(/:p(\d+):/.exec(blockId)?.[1]);

/** For the other ids that are stored of a document's blocks. Those of any other document stay as they are. */
export function carriedBlockIds(documentId: string, old: Reading, fresh: Reading) {
  const { before, after, blocks, found, carryBlock } = blockWays(documentId, old, fresh);
  const readsAsBefore = (page: number) => isDeepStrictEqual(before.get(page), after.get(page));
  const same = new Set([...before.keys()].filter(readsAsBefore));
  const stays = (id: string) => documentIdOf(id) !== documentId || (blocks.has(id) && same.has(pageOf(id)));
  return {
    /** Every block that may hold what the AI saw in these. */
    seen: (ids: readonly string[]) => [...new Set(ids.flatMap((id) => (stays(id) ? id : carryBlock(id))))].sort(),
    /** The block in which the cited text begins. Where that is in doubt, the citation keeps its page and opens no block. */
    cited(id: string) {
      if (stays(id)) return id;
      const [block, page] = [blocks.get(id), pageOf(id)];
      const alike = (pages: typeof before) => pages.get(page)?.filter(({ text }) => text === block?.text) ?? [];
      const twin = alike(before).length === alike(after).length && block && alike(after)[alike(before).indexOf(block)];
      return (twin ? twin.id : block && found(block)?.[0]) ?? `${documentId}:p${page}:b0`;
    },
  };
}
export type CarriedBlockIds = ReturnType<typeof carriedBlockIds>;

export function carryExclusions(
  documentId: string,
  exclusions: readonly Exclusion[],
  old: Reading,
  fresh: Reading,
  hiddenBy = blocksUnder,
) {
  const { before, after, blocks, wholePage, found, carryBlock } = blockWays(documentId, old, fresh);

  /** The section that begins with the same text, and by its blocks whatever that one does not hide. */
  function carrySection(section: DocumentSection) {
    const heading = blocks.get(section.firstBlock);
    const headings = (heading && found(heading)) ?? [];
    const opened = fresh.sections.filter(({ firstBlock }) => headings.includes(firstBlock));
    const rank = old.sections.filter(({ firstBlock }) => firstBlock === section.firstBlock).indexOf(section);
    // One block may open a section and its first part.
    const sectionIds = (headings.length === 1 ? opened.slice(rank, rank + 1) : opened).map(({ id }) => id);
    const covered = hiddenBy(sectionIds, fresh);
    // A scan may have had a page number or a stamp for all its text.
    const hasNewText = (page: number) => textOfPage(before.get(page)) !== textOfPage(after.get(page));
    const unread = pagesBetween(section).filter(
      (page) => !before.has(page) || (section.firstPage < page && page < section.lastPage && hasNewText(page)),
    );
    const hidden = [...[...hiddenBy([section.id], old)].flatMap(carryBlock), ...unread.flatMap(wholePage)];
    return [...sectionIds, ...new Set(hidden.filter((id) => !covered.has(id)))];
  }

  return exclusions.flatMap(({ targetId, createdAt }): Exclusion[] => {
    const section = old.sections.find(({ id }) => id === targetId);
    return (section ? carrySection(section) : carryBlock(targetId)).map((id) => ({ targetId: id, createdAt }));
  });
}

/** A block's text without white space, and where it begins in that of its page: however a page is cut, its text stays. */
type PageText = { id: string; page: number; text: string; start: number };

function pagesOf({ blocks }: Reading) {
  const pages = new Map<number, PageText[]>();
  for (const block of blocks) {
    const page = pages.get(block.pageNo) ?? [];
    const last = page.at(-1);
    page.push({ id: block.id, page: block.pageNo, text: textOf(block), start: last ? endOf(last) : 0 });
    pages.set(block.pageNo, page);
  }
  return pages;
}

const textOf = ({ text, latex, cells }: DocumentBlock) =>
  [text, latex ?? "", ...(cells ?? []).map((cell) => cell.text)].join("").replace(/\s+/g, "");

const endOf = ({ start, text }: PageText) => start + text.length;

const textOfPage = (page: readonly PageText[] = []) => page.map(({ text }) => text).join("");

const pagesBetween = ({ firstPage, lastPage }: DocumentSection) =>
  Array.from({ length: lastPage - firstPage + 1 }, (_, index) => firstPage + index);

function placesOf(text: string, pageText: string) {
  const places: number[] = [];
  for (let at = pageText.indexOf(text); at >= 0; at = pageText.indexOf(text, at + 1)) places.push(at);
  return places;
}

/**
 * The blocks of the new page that hold a block's text. On a page that reads as before, they stand where it stood. On
 * another, any place of that text may be it; when the places have become fewer, nobody can tell.
 */
function counterparts(block: PageText, before: readonly PageText[], after: readonly PageText[]) {
  const [was, is] = [textOfPage(before), textOfPage(after)];
  // New text on its page may have been recognised in a picture.
  if (block.text === "") return was === is ? samePicture(block, before, after) : undefined;
  const places = was === is ? [block.start] : placesOf(block.text, is);
  if (was !== is && places.length < placesOf(block.text, was).length) return undefined;
  const holdsIt = (other: PageText) => places.some((at) => other.start < at + block.text.length && at < endOf(other));
  return after.filter(holdsIt).map(({ id }) => id);
}

/** Blocks without text are told apart by their order alone. */
function samePicture(block: PageText, before: readonly PageText[], after: readonly PageText[]) {
  const pictures = (page: readonly PageText[]) => page.filter(({ text }) => text === "").map(({ id }) => id);
  const [were, are] = [pictures(before), pictures(after)];
  return were.length === are.length ? [are[were.indexOf(block.id)]!] : undefined;
}
