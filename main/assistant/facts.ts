/** Context items made in the main process: what a project tells the assistant about itself. */
import type { DatabaseSync } from "node:sqlite";
import {
  type ContextFact,
  type ContextItem,
  FACT_TEXT_MAX,
  ITEM_LABEL_MAX,
  ITEM_MAX_FACTS,
} from "#core/assistant/context.ts";
import { collapseSpaces, splitText, truncateText } from "#core/base/plain-text.ts";
import { readProjectSpace } from "#data/assistant/project-space.ts";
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

/** Goes with every question of the project. Items are dropped from the front, so the teacher's own words stand last. */
export function projectGuide(db: DatabaseSync, projectId: string, mayTellOf = (_documentId: string) => true) {
  const { memory, instructions } = readProjectSpace(db, projectId);
  const overviews = listDocuments(db, projectId)
    .filter(({ id, status }) => (status === "ok" || status === "ok_flagged") && mayTellOf(id))
    .flatMap(({ id, name }) => {
      const overview = collapseSpaces(readDocumentOverview(db, projectId, id) ?? "");
      return overview ? clip(`${name}: ${overview}`, FACT_TEXT_MAX) : [];
    })
    .slice(0, GUIDE_MAX_OVERVIEWS);
  return [
    ...itemOf(`tai_lieu.${projectId}`, "Tài liệu nguồn của dự án", numberedFacts("tai_lieu", overviews)),
    ...memoryItem(projectId, memory.text),
    ...instructionsItem(projectId, instructions),
  ];
}
