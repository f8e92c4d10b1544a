/**
 * Where the marks "not for AI" of a document go when it is read again. A new reading numbers its blocks and sections
 * afresh, so each mark follows the text that it was set on. Where that is not found, its whole pages are marked: rather
 * the AI misses something than that it gets what the teacher hid.
 */
import type { DocumentBlock, DocumentReading } from "#core/document-reading.ts";
import type { Exclusion } from "./exclusions.ts";

type Reading = Pick<DocumentReading, "blocks" | "sections">;

/** A block or a section, and the text that it begins with. */
type Target = Pages & { id: string; text: string };
type Pages = { firstPage: number; lastPage: number };

export function carryExclusions(documentId: string, exclusions: readonly Exclusion[], old: Reading, fresh: Reading) {
  const [before, after] = [targetsOf(old), targetsOf(fresh)];
  const idsOnPages = ({ firstPage, lastPage }: Pages) =>
    Array.from({ length: lastPage - firstPage + 1 }, (_, index) => firstPage + index).flatMap((page) => {
      const ids = after.blocks.filter((block) => block.firstPage === page).map(({ id }) => id);
      return ids.length > 0 ? ids : [emptyPageId(documentId, page)];
    });
  return exclusions.flatMap(({ targetId, createdAt }): Exclusion[] => {
    const kind = before.sections.some(({ id }) => id === targetId) ? "sections" : "blocks";
    const target = before[kind].find(({ id }) => id === targetId);
    const found = target ? counterparts(target, before[kind], after[kind]) : [];
    const ids = found.length > 0 ? found.map(({ id }) => id) : idsOnPages(target ?? emptyPage(targetId));
    return ids.map((id) => ({ targetId: id, createdAt }));
  });
}

function targetsOf({ blocks, sections }: Reading) {
  const texts = new Map(blocks.map((block) => [block.id, textOf(block)]));
  return {
    blocks: blocks.map(
      ({ id, pageNo }): Target => ({ id, firstPage: pageNo, lastPage: pageNo, text: texts.get(id) ?? "" }),
    ),
    sections: sections.map(
      ({ id, firstPage, lastPage, firstBlock, title }): Target => ({
        id,
        firstPage,
        lastPage,
        text: texts.get(firstBlock) ?? title,
      }),
    ),
  };
}

const textOf = ({ text, latex, cells }: DocumentBlock) =>
  [text, latex ?? "", ...(cells ?? []).map((cell) => cell.text)].join(" ").replace(/\s+/g, " ").trim();

/**
 * What begins with the target's text on its first page. Of several alike it is the one in the same place among them,
 * or all of them when their number has changed.
 */
function counterparts(target: Target, before: readonly Target[], after: readonly Target[]) {
  const tests = [
    ({ text }: Target) => text === target.text,
    ({ text }: Target) => target.text !== "" && text.startsWith(target.text),
  ];
  for (const test of tests) {
    const isAlike = (other: Target) => other.firstPage === target.firstPage && test(other);
    const found = after.filter(isAlike);
    const alike = before.filter(isAlike);
    if (found.length > 0) return found.length === alike.length ? [found[alike.indexOf(target)]!] : found;
  }
  return [];
}

/** Blocks are numbered from 1: the number 0 keeps the mark of a page until a reading finds text on it. */
const emptyPageId = (documentId: string, page: number) => `${documentId}:p${page}:b0`;

function emptyPage(id: string): Pages {
  const page = Number(/:p(\d+):/.exec(id)?.[1]);
  return { firstPage: page, lastPage: page };
}
