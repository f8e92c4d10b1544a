/**
 * Leaves in an answer only the citations that are proven: the block was sent, is still allowed, and holds what the answer
 * quotes beside the marker. Markers that a model wrote sloppily are set right.
 */

import { collapseSpaces } from "#core/base/plain-text.ts";
import { CITATION_MARKERS, citationMarker, LOOSE_CITATION_MARKERS } from "#core/documents/citation-markers.ts";
import { quoteMatches } from "./quote-match.ts";

/** Markers that stand together and back the same statement. `separator` is what stood before each within the group. */
interface MarkerGroup {
  start: number;
  end: number;
  markers: { written: string; separator: string }[];
  quotations: string[];
  /** A quotation was opened near it and never closed, so nobody knows what it vouches for. */
  isOpen: boolean;
}

const GROUP_SEPARATOR = /^[ \t\r\n,;]*(?:(?:và|hoặc|and|or)[ \t,;][ \t\r\n,;]*)?$/iu;
const BLANK_LINE = /\n[ \t]*\n/;
const QUOTE_PAIRS = [
  ["„", "“”"],
  ["“", "”"],
  ["‘", "’"],
  ["«", "»"],
  ["「", "」"],
  ["『", "』"],
  ['"', '"'],
];
const OPENING_QUOTES = QUOTE_PAIRS.map(([open]) => open).join("");
const QUOTATION = new RegExp(
  [
    ...QUOTE_PAIRS.map(([open, close]) => `${open}(?:(?!${BLANK_LINE.source})[^${open}${close}])*[${close}]`),
    String.raw`(?<![\p{L}\p{N}])'[^'\n]*'(?![\p{L}\p{N}])`,
  ].join("|"),
  "gu",
);
const SENTENCE_END = new RegExp(String.raw`[.!?…]["'”’»」』)\]]*\s+[\p{Lu}\p{N}${OPENING_QUOTES}'(\[]`, "u");

/** `sent` has the text of each block that may be cited. `kept` names the blocks that stay cited, each once. */
export function checkCitations(answer: string, sent: ReadonlyMap<string, string>) {
  const groups = markerGroups(answer);
  attachQuotations(answer, groups);

  const kept = new Set<string>();
  let [text, copied, dropped] = ["", 0, 0];
  for (const group of groups) {
    const proven = provenBlocks(group, sent);
    const before = answer.slice(copied, group.start);
    text += proven.some(Boolean) ? before : before.replace(/[ \t]+$/, "");
    for (const [index, { separator }] of group.markers.entries()) {
      const blockId = proven[index];
      const followsAnother = blockId && proven.slice(0, index).some(Boolean);
      text += (followsAnother ? separator : separator.replace(/[^\n]/g, "")) + (blockId ? citationMarker(blockId) : "");
      if (blockId) kept.add(blockId);
      else dropped++;
    }
    copied = group.end;
  }
  // What stood around a marker that was taken out can close into a new one, which nobody has checked.
  const defuse = (marker: string, blockId: string) => (kept.has(blockId) ? marker : marker.replace("[", "("));
  return { text: (text + answer.slice(copied)).replace(CITATION_MARKERS, defuse), kept: [...kept], dropped };
}

function markerGroups(answer: string) {
  const groups: MarkerGroup[] = [];
  for (const { 0: written, index: start } of answer.matchAll(LOOSE_CITATION_MARKERS)) {
    const [last, end] = [groups.at(-1), start + written.length];
    const separator = answer.slice(last?.end, start);
    if (last && GROUP_SEPARATOR.test(separator)) {
      last.markers.push({ written, separator });
      last.end = end;
    } else {
      groups.push({ start, end, markers: [{ written, separator: "" }], quotations: [], isOpen: false });
    }
  }
  return groups;
}

function attachQuotations(answer: string, groups: readonly MarkerGroup[]) {
  /** The answer without its quotations, at the same offsets: a full stop inside one ends no sentence. */
  const prose = answer.replace(QUOTATION, (quotation) => " ".repeat(quotation.length));

  function groupAfter(offset: number, isNear: (gap: string) => boolean) {
    const group = groups.find(({ start }) => start >= offset);
    return group && isNear(prose.slice(offset, group.start)) ? group : undefined;
  }
  /** As in: [b:…]: "…" */
  function groupThatIntroduces(offset: number) {
    const group = groups.findLast(({ end }) => end <= offset);
    return group && /^[ \t]*(?::[ \t]*)?$/.test(prose.slice(group.end, offset)) ? group : undefined;
  }

  for (const { 0: quotation, index: from } of answer.matchAll(QUOTATION)) {
    const to = from + quotation.length;
    const inside = groups.filter(({ start, end }) => from <= start && end <= to);
    const owners = inside.length > 0 ? inside : [groupAfter(to, staysInSentence) ?? groupThatIntroduces(from)];
    const words = collapseSpaces(quotation.slice(1, -1).replace(LOOSE_CITATION_MARKERS, " "));
    if (words !== "") for (const group of owners) group?.quotations.push(words);
  }
  for (const { index } of prose.matchAll(new RegExp(`[${OPENING_QUOTES}]`, "g"))) {
    const group = groupAfter(index, (gap) => !BLANK_LINE.test(gap)) ?? groupThatIntroduces(index);
    if (group) group.isOpen = true;
  }
}

/** A marker may follow the full stop of its own sentence. */
function staysInSentence(gap: string) {
  let end = gap.length;
  while (end > 0 && /[\s\p{P}]/u.test(gap[end - 1]!)) end--;
  const words = gap.slice(0, end);
  return !words.includes("\n") && !SENTENCE_END.test(words);
}

/** For each marker its block, or undefined. One quotation that none of the blocks holds brings down the whole group. */
function provenBlocks({ markers, quotations, isOpen }: MarkerGroup, sent: ReadonlyMap<string, string>) {
  const blockIds = markers.map(({ written }) => resolveMarker(written, sent));
  const holders = quotations.map((words) => blockIds.filter((id) => id && quoteMatches(words, sent.get(id)!)));
  const isTrusted = !isOpen && holders.every((ids) => ids.length > 0);
  const holdsOne = (id?: string) => quotations.length === 0 || holders.some((ids) => ids.includes(id));
  return blockIds.map((id) => (isTrusted && holdsOne(id) ? id : undefined));
}

/** Models shorten or drop the long id of the document; that will do as long as only one block can be meant. */
function resolveMarker(written: string, sent: ReadonlyMap<string, string>) {
  const compact = written.toLowerCase().replace(/[ \t]/g, "");
  const [, documentPart = "", page, block] = /b:([\da-f-]*):?p(\d+):b(\d+)/.exec(compact) ?? [];
  const suffix = `:p${Number(page)}:b${Number(block)}`;
  const meant = [...sent.keys()].filter((id) => id.endsWith(suffix) && id.startsWith(documentPart));
  return meant.length === 1 ? meant[0] : undefined;
}
