/**
 * Tells which document a question means by "Luật Giáo dục" or "Nghị định 30". A document goes by the name of its file
 * and by the lines at its head, which hold its title and its number.
 */
import type { DatabaseSync } from "node:sqlite";
import { sum } from "#core/base/lists.ts";
import { documentLookUps } from "#data/documents/look-ups.ts";
import { findDocument } from "#data/documents/records.ts";
import { foldWords } from "../structure/sections.ts";

const HEAD_BLOCKS = 12;
/** A longer line is prose. */
const TITLE_MAX = 250;
/** The grounds of a legal text name other laws. */
const BODY_START = /^(?:can cu|(?:dieu|cau|chuong|phan|muc) (?:\d+|[ivx]+))\b/;
/** Its numbers would pass for that of the document. */
const DAY_AND_MONTH = /\bngay \d+ thang \d+/g;

/** The words between a reference and the name of its document: "Điều 5 của Luật Giáo dục". */
const LINKS = /^(?:(?:cua|trong|tai|o|thuoc)\b ?)+/;
/** A name mostly follows its reference and sometimes leads it; words elsewhere in the question may be its topic. */
const NEARNESS = { follows: 4, leads: 3, elsewhere: 1 };
/** Less than this share of the best match is a word that happens to be in a title. */
const LEAST_SHARE = 0.2;
const MOST_NAMED = 3;

const wordsOf = (folded: string) => folded.split(" ").filter(Boolean);

/** The folded words of each line that a document goes by. */
export type DocumentName = readonly (readonly string[])[];

export function readDocumentName(db: DatabaseSync, documentId: string): DocumentName {
  const lines = documentLookUps(db, documentId)
    .firstBlocks(HEAD_BLOCKS)
    .flatMap(({ text, cells }) => cells?.map((cell) => cell.text) ?? text)
    .map(foldWords);
  const end = lines.findIndex((line) => BODY_START.test(line));
  const head = lines.slice(0, end < 0 ? HEAD_BLOCKS : end).filter((line) => line.length <= TITLE_MAX);
  const file = findDocument(db, documentId)?.name.replace(/\.\w+$/, "") ?? "";
  return [foldWords(file), ...head].map((line) => wordsOf(line.replace(DAY_AND_MONTH, "")));
}

/**
 * The documents that the text around a reference names, the likeliest first. What counts is the weightiest run of words
 * that are all in a document's name, and a word weighs the more the fewer names have it. Of two names that hold the same
 * run, the one that says no more is meant: "Luật Giáo dục" is not "Luật Giáo dục đại học".
 */
export function namedDocuments(before: string, after: string, names: ReadonlyMap<string, DocumentName>) {
  const vocabularies = new Map([...names].map(([id, lines]) => [id, new Set(lines.flat())]));
  const leading = wordsOf(foldWords(before)).reverse();
  const following = wordsOf(foldWords(after).replace(LINKS, ""));
  const weightOf = (word: string) =>
    Math.log((names.size + 0.5) / [...vocabularies.values()].filter((name) => name.has(word)).length);

  /** `words` run away from the reference. */
  function bestRun(words: readonly string[], name: ReadonlySet<string>, nearness: number) {
    let [best, start] = [0, 0];
    for (const [index, word] of words.entries()) {
      if (!name.has(word)) start = index + 1;
      const weight = sum(words.slice(start, index + 1).map(weightOf));
      best = Math.max(best, weight * (start === 0 ? nearness : NEARNESS.elsewhere));
    }
    return best;
  }

  /** How many words the question leaves out of the line that it has most of. A year is often left out. */
  function unsaid(lines: DocumentName) {
    const isSaid = (word: string) => following.includes(word) || leading.includes(word);
    const [closest] = lines
      .map((line) => ({
        weight: sum([...new Set(line.filter(isSaid))].map(weightOf)),
        rest: line.filter((word) => !isSaid(word) && !/^\d/.test(word)).length,
      }))
      .sort((a, b) => b.weight - a.weight || a.rest - b.rest);
    return closest?.rest ?? 0;
  }

  const ranked = [...vocabularies]
    .map(([id, name]) => ({
      id,
      unsaid: unsaid(names.get(id)!),
      score: Math.max(bestRun(following, name, NEARNESS.follows), bestRun(leading, name, NEARNESS.leads)),
    }))
    .sort((a, b) => b.score - a.score || a.unsaid - b.unsaid);
  return ranked
    .filter(({ score }) => score > LEAST_SHARE * ranked[0]!.score)
    .slice(0, MOST_NAMED)
    .map(({ id }) => id);
}
