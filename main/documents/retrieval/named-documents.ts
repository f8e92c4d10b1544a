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
const BODY_START = /^(?:can cu|(?:dieu|cau|chuong|phan|muc|bai) (?:\d+|[ivx]+))\b/;
/** Its numbers would pass for that of the document. */
const DAY_AND_MONTH = /\bngay \d+ thang \d+/g;

/** A word that no name has; it stands for each other reference in the text around one. */
export const OTHER_REFERENCE = "0ref";
const JOINS = ["va", "voi", "hoac", "den"];
/** References that are listed together share their name: "Điều 5 và Điều 6 Luật Giáo dục". */
const LISTED = new RegExp(`^(?:(?:(?:${JOINS.join("|")}) )?${OTHER_REFERENCE} ?)+`);
/** The words between a reference and the name of its document: "Điều 5 của Luật Giáo dục". */
const LINKS = /^(?:(?:cua|trong|tai|o|thuoc)\b ?)+/;
/**
 * A name mostly follows its reference, sometimes leads it, or is joined to another: "Điều 5 của Luật Du lịch và Luật Cư
 * trú". Words elsewhere in the question may be its topic.
 */
const NEARNESS = { follows: 4, leads: 3, joined: 2, elsewhere: 1 };
/** Less than this share of the best match is a word that happens to be in a title. */
const LEAST_SHARE = 0.2;
const MOST_NAMED = 3;

/** "NĐ30", "BLDS" and "05/2019" are read as "nd 30", "bo luat ds" and "5 2019". */
const wordsOf = (folded: string) =>
  folded
    .replace(/\b(nd|nq|qd|tt|cv)(?=\d)/g, "$1 ")
    .replace(/\bbl(?=[^aeiouy ]{2})/g, "bo luat ")
    .replace(/\b0+(?=\d)/g, "")
    .split(" ")
    .filter(Boolean);

const SYLLABLE = /^[^aeiouy]*[aeiouy]+(?:[cmnpt]|ch|ng|nh)?$/;

/** A law also goes by the initials of its title, "Luật BVMT", unless they spell a word. */
function initialsOf(line: readonly string[]) {
  const title = line.join(" ").replace(/^(?:bo )?luat |\bva |(?:\b(?:nam|so) )?\d.*/g, "");
  const initials = title.match(/\b\w/g)?.join("") ?? "";
  return initials.length > 1 && !SYLLABLE.test(initials) ? [initials] : [];
}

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
  const vocabularies = new Map(
    [...names].map(([id, lines]) => [id, new Set([...lines.flat(), ...lines.flatMap(initialsOf)])]),
  );
  const leading = wordsOf(wordsOf(foldWords(before)).reverse().join(" ").replace(LISTED, ""));
  const following = wordsOf(foldWords(after).replace(LISTED, "").replace(LINKS, ""));
  const weightOf = (word: string) =>
    Math.log((names.size + 0.5) / [...vocabularies.values()].filter((name) => name.has(word)).length);

  /** `words` run away from the reference. */
  function bestRun(words: readonly string[], name: ReadonlySet<string>, nearness: number) {
    let [best, start] = [0, 0];
    for (const [index, word] of words.entries()) {
      // "và" is in some names, but opens none.
      if (!name.has(word) || (index === start && JOINS.includes(word))) start = index + 1;
      const weight = sum(words.slice(start, index + 1).map(weightOf));
      const isJoined = words === following && JOINS.includes(words[start - 1]!);
      best = Math.max(best, weight * (start === 0 ? nearness : isJoined ? NEARNESS.joined : NEARNESS.elsewhere));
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
  // A long name must not drown a short one beside it: the bar rises no higher than for two words of one name alone.
  const bar = LEAST_SHARE * Math.min(ranked[0]?.score ?? 0, NEARNESS.follows * 2 * Math.log(names.size + 0.5));
  return ranked
    .filter(({ score }) => score > bar)
    .slice(0, MOST_NAMED)
    .map(({ id }) => id);
}
