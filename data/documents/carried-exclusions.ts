/**
 * Where the marks "not for AI" of a document go when it is read again. A new reading numbers its blocks and sections
 * afresh, so each mark follows the text that it was set on. Where that is not found, its whole pages are marked: rather
 * the AI misses something than that it gets what the teacher hid.
 */
import type { DocumentBlock, DocumentReading } from "#core/documents/reading.ts";
import type { Exclusion } from "./exclusions.ts";

type Reading = Pick<DocumentReading, "blocks" | "sections">;
type Pages = { firstPage: number; lastPage: number };

/** A block or a section, and the text that it begins with. */
type Target = Pages & { kind: "block" | "section"; id: string; text: string };

export function carryExclusions(documentId: string, exclusions: readonly Exclusion[], old: Reading, fresh: Reading) {
  const before = targetsOf(old);
  const known = new Map(before.map((target) => [target.id, target]));
  const [oldPlaces, places] = [Map.groupBy(before, placeOf), Map.groupBy(targetsOf(fresh), placeOf)];
  const onPages = ({ firstPage, lastPage }: Pages) =>
    Array.from({ length: lastPage - firstPage + 1 }, (_, index) => firstPage + index).flatMap(
      (page) =>
        places.get(placeOf({ kind: "block", firstPage: page }))?.map(({ id }) => id) ?? emptyPageId(documentId, page),
    );
  return exclusions.flatMap(({ targetId, createdAt }): Exclusion[] => {
    const target = known.get(targetId);
    const place = target && placeOf(target);
    const found = place ? counterparts(target, oldPlaces.get(place) ?? [], places.get(place) ?? []) : [];
    const ids = found.length > 0 ? found.map(({ id }) => id) : onPages(target ?? emptyPage(targetId));
    return ids.map((id) => ({ targetId: id, createdAt }));
  });
}

/** Blocks are only compared with blocks that begin on the same page, sections with such sections. */
const placeOf = ({ kind, firstPage }: Pick<Target, "kind" | "firstPage">) => `${kind} ${firstPage}`;

function targetsOf({ blocks, sections }: Reading): Target[] {
  const texts = new Map(blocks.map((block) => [block.id, textOf(block)]));
  return [
    ...blocks.map(({ id, pageNo }) => ({
      kind: "block" as const,
      id,
      firstPage: pageNo,
      lastPage: pageNo,
      text: texts.get(id) ?? "",
    })),
    ...sections.map(({ id, firstPage, lastPage, firstBlock, title }) => ({
      kind: "section" as const,
      id,
      firstPage,
      lastPage,
      text: texts.get(firstBlock) ?? title,
    })),
  ];
}

const textOf = ({ text, latex, cells }: DocumentBlock) =>
  [text, latex ?? "", ...(cells ?? []).map((cell) => cell.text)].join(" ").replace(/\s+/g, " ").trim();

/**
 * What begins with the target's text in the same place. Of several alike it is the one that stands where the target
 * stood among them, or all of them when their number has changed.
 */
function counterparts(target: Target, before: readonly Target[], after: readonly Target[]) {
  const tests = [
    ({ text }: Target) => text === target.text,
    ({ text }: Target) => target.text !== "" && text.startsWith(target.text),
  ];
  for (const isAlike of tests) {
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
