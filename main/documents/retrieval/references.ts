/** Finds what a question calls by its name: "khoản 2 Điều 5", "Bảng 3.1", "chương IV", "MAT101". */
import { foldAccents } from "#core/base/plain-text.ts";
import { inDigits, labelKey } from "#core/documents/label-key.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import type { Anchor } from "#core/documents/retrieval.ts";
import { type DocumentName, namedDocuments, OTHER_REFERENCE } from "./named-documents.ts";

const asWord = (pattern: RegExp) => new RegExp(String.raw`(?<![\p{L}\p{N}])${pattern.source}(?![\p{L}\p{N}])`, "gu");

type Groups = (string | undefined)[];

/** Over the folded question. Each match gives its keys, the most specific first. */
const REFERENCES: [RegExp, (groups: Groups) => string[]][] = [
  [
    asWord(/(diem [a-z] )?(khoan \d{1,2} )?(dieu \d{1,3})/),
    ([point, clause, article]) => [
      ...(point && clause ? [point + clause + article] : []),
      ...(clause ? [clause + article] : []),
      article!,
    ],
  ],
  [asWord(/((?:bang|hinh|so do|bieu do) \d{1,3}(?:\.\d{1,3}){0,2})(?!\.\d)/), ([name]) => [name!]],
  [asWord(/(clo|plo|pi) ?(\d{1,2}(?:\.\d{1,2})?)(?!\.\d)/), ([code, number]) => [code! + number]],
  [asWord(/((?:tuan|cau|slide) \d{1,3})/), ([name]) => [name!]],
  [
    asWord(/(chuong|phan|bai) ([ivxlc]{1,6}|\d{1,3})/),
    ([word, number]) => [`${word} ${word === "bai" ? number : inDigits(number!)}`],
  ],
  [asWord(/phu luc ([a-z]|[ivxlc]{2,6}|\d{1,3})/), ([number]) => [labelKey(`phụ lục ${number}`)]],
  [asWord(/muc (\d{1,2}(?:\.\d{1,2}){0,4})(?!\.\d)/), ([number]) => [`muc ${number}`, number!]],
];

/** Only its capitals tell a course code from any word before a number, so this one reads the question as typed. */
const COURSE_CODE = asWord(/(?!(?:CLO|PLO|PI) ?\d)[A-Z]{2,6} ?\d{2,5}[A-Z]?/);

/** In "Điều 5 và Điều 30", the 30 does not name "Nghị định 30". */
const withoutReferences = (text: string) =>
  REFERENCES.reduce((rest, [pattern]) => rest.replace(pattern, OTHER_REFERENCE), foldAccents(text));

/** Each reference in the order of the question: its keys, spelled as `labelKey` spells labels, and the text around it. */
export function findReferences(question: string) {
  const typed = question.normalize("NFC").replace(/\s+/g, " ");
  const folded = foldAccents(typed);
  const named = REFERENCES.flatMap(([pattern, keysOf]) =>
    [...folded.matchAll(pattern)].map((match) => ({ match, keys: keysOf(match.slice(1)) })),
  );
  const codes = [...typed.matchAll(COURSE_CODE)].map((match) => ({
    match,
    keys: [match[0].replace(" ", "").toLowerCase()],
  }));
  return [...named, ...codes]
    .sort((a, b) => a.match.index - b.match.index)
    .map(({ match: { input, index, 0: written }, keys }) => ({
      keys,
      before: withoutReferences(input.slice(0, index)),
      after: withoutReferences(input.slice(index + written.length)),
    }));
}

/**
 * A GLOB pattern that every label with this key matches, and few of a shelf's many thousands besides: the first letter
 * (unless it is a vowel, which may bear any mark) and the last number (unless it may be written as a Roman numeral).
 */
function labelPattern(key: string) {
  const initial = key[0]!;
  if (/\d/.test(initial)) return key;
  const start = /[aeiouy]/.test(initial) ? "" : `[${initial}${initial.toUpperCase()}${initial === "d" ? "đĐ" : ""}]`;
  const [, number, letter] = (!/^(?:chuong|phan|phu luc) /.test(key) && /(\d+)([a-z]?)$/.exec(key)) || [];
  return `${start}*${number ? `[^0-9]${number}` : ""}${letter ? "*" : ""}`;
}

const NARROWEST_FIRST: Anchor["kind"][] = ["chunk", "node", "section"];

/**
 * Every law has its "Điều 5": the hits in a document that the question names come first. `listLabels` is asked only when
 * the question refers to something, which most do not, and `nameOf` only when several documents have that.
 */
export function labelHits(
  question: string,
  listLabels: (patterns: string[]) => (Anchor & { label: string })[],
  nameOf: (documentId: string) => DocumentName,
): Anchor[] {
  const references = findReferences(question);
  if (references.length === 0) return [];
  // The same few labels come back in every document.
  const keys = new Map<string, string>();
  const byKey = Map.groupBy(
    listLabels(references.flatMap(({ keys }) => keys).map(labelPattern)),
    ({ label }) => keys.get(label) ?? keys.set(label, labelKey(label)).get(label),
  );
  /** Those of the most specific key that has any; with a document, that has any there. */
  const hitsOf = (group: readonly string[], documentId?: string) =>
    (
      group
        .map((key) => (byKey.get(key) ?? []).filter(({ id }) => !documentId || documentIdOf(id) === documentId))
        .find((found) => found.length > 0) ?? []
    ).sort((a, b) => NARROWEST_FIRST.indexOf(a.kind) - NARROWEST_FIRST.indexOf(b.kind));

  const labelled = references.flatMap((reference) => reference.keys).flatMap((key) => byKey.get(key) ?? []);
  const documentIds = [...new Set(labelled.map(({ id }) => documentIdOf(id)))];
  const names = new Map(documentIds.length > 1 ? documentIds.map((id) => [id, nameOf(id)]) : []);
  const inNamed = references
    .flatMap(({ keys, before, after }) =>
      namedDocuments(before, after, names).map((id, place) => ({ place, hits: hitsOf(keys, id) })),
    )
    .sort((a, b) => a.place - b.place);
  const hits = [...inNamed.flatMap((each) => each.hits), ...references.flatMap((each) => hitsOf(each.keys))];
  return [...new Set(hits)].map(({ kind, id }) => ({ kind, id }));
}
