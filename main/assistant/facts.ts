/** Context items made in the main process: what a project tells the assistant about itself. */
import type { DatabaseSync } from "node:sqlite";
import {
  type ContextFact,
  type ContextItem,
  FACT_TEXT_MAX,
  ITEM_LABEL_MAX,
  ITEM_MAX_FACTS,
} from "#core/assistant/context.ts";
import { collapseSpaces, isBlank, splitText, truncateText } from "#core/base/plain-text.ts";
import { readProjectSpace } from "#data/assistant/project-space.ts";
import { listDocumentExclusions } from "#data/documents/exclusions.ts";
import { readDocumentOverview } from "#data/documents/overview.ts";
import { listDocuments } from "#data/documents/records.ts";

const GUIDE_MAX_OVERVIEWS = 12;

export const clip = (text: string, max: number) => truncateText(text, max, "…");

export const numberedFacts = (prefix: string, texts: readonly string[]): ContextFact[] =>
  texts.map((text, index) => ({ id: `${prefix}.${index + 1}`, text }));

/** A fact for each line; where that would make too many, several lines share one. */
export function textToFacts(prefix: string, text: string) {
  const pieces = text.split("\n").flatMap((line) => splitText(line.trim(), FACT_TEXT_MAX));
  return numberedFacts(prefix, (pieces.length > ITEM_MAX_FACTS ? packed(pieces) : pieces).slice(0, ITEM_MAX_FACTS));
}

function packed(pieces: readonly string[]) {
  const packs: string[] = [];
  for (const piece of pieces) {
    const joined = `${packs.at(-1)} / ${piece}`;
    if (packs.length > 0 && joined.length <= FACT_TEXT_MAX) packs[packs.length - 1] = joined;
    else packs.push(piece);
  }
  return packs;
}

/** As a list, which is empty when there is nothing to tell. */
export const itemOf = (id: string, label: string, facts: ContextFact[]): ContextItem[] =>
  facts.length > 0 ? [{ id, label: clip(label, ITEM_LABEL_MAX), facts }] : [];

export const memoryItem = (projectId: string, text: string, label = "Bộ nhớ của dự án") =>
  itemOf(`bo_nho.${projectId}`, label, textToFacts("bo_nho", text));

export const instructionsItem = (projectId: string, text: string) =>
  itemOf(`huong_dan.${projectId}`, "Hướng dẫn của dự án", textToFacts("huong_dan", text));

/** The project itself, where no screen is there to tell of it. */
export const projectItem = ({ id, name }: { id: string; name: string }, facts: ContextFact[]) =>
  itemOf(
    `project.${id}`,
    name,
    facts.map((fact) => ({ ...fact, text: clip(fact.text, FACT_TEXT_MAX) })),
  );

/** Those of the blocks that the AI may not have now. */
export type LockedAmong = (blockIds: string[]) => ReadonlySet<string>;

/** What the AI wrote of the project's documents. It is locked with any block that it was made from. */
export function openOverviews(
  db: DatabaseSync,
  projectId: string,
  lockedAmong: LockedAmong,
  mayTellOf: (documentId: string) => boolean,
) {
  const overviews: string[] = [];
  for (const { id, name, status } of listDocuments(db, projectId)) {
    if (overviews.length === GUIDE_MAX_OVERVIEWS) break;
    const stored =
      (status === "ok" || status === "ok_flagged") && mayTellOf(id) && readDocumentOverview(db, projectId, id);
    if (!stored || isBlank(stored.text)) continue;
    const { text, blockIds } = stored;
    const isOpen = blockIds ? lockedAmong(blockIds).size === 0 : listDocumentExclusions(db, id).length === 0;
    if (isOpen) overviews.push(clip(`${name}: ${collapseSpaces(text)}`, FACT_TEXT_MAX));
  }
  return overviews;
}

export const overviewsItemId = (projectId: string) => `tai_lieu.${projectId}`;

/** Goes with every question of the project. Items are dropped from the front, so the teacher's own words stand last. */
export function projectGuide(db: DatabaseSync, projectId: string, overviews: readonly string[]) {
  const { memory, instructions } = readProjectSpace(db, projectId);
  return [
    ...itemOf(overviewsItemId(projectId), "Tài liệu nguồn của dự án", numberedFacts("tai_lieu", overviews)),
    ...memoryItem(projectId, memory.text),
    ...instructionsItem(projectId, instructions),
  ];
}
