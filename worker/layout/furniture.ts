/**
 * Finds page numbers, running headers and footers by looking at all pages at once. Left in the text, they would cut
 * every paragraph and table that runs over a page break.
 */
import { parseRoman } from "#core/base/roman.ts";
import { classifyBlock } from "../text/block-type.ts";
import { HEADING_MARKER_KINDS, parseNumberingMarker } from "../text/markers.ts";
import { hasLetter } from "../text/strings.ts";
import { lineGroups, overlaps, type TextFragment, topOf } from "./fragments.ts";

interface FurniturePage {
  fragments: TextFragment[];
  height: number;
}

type FurnitureMark = { kind: "page_number"; label: string } | { kind: "header" | "footer"; label: null };

/** The share of the page's height, at the top and at the bottom, in which furniture stands. */
const FURNITURE_BAND = 0.08;
/** Larger type than this multiple of the page's median is a title. */
const MAX_FURNITURE_SIZE = 1.1;
/** A line of several fragments this near makes a line of the band a table's row. */
const TABLE_NEIGHBOUR_GAP = 1.5;
const SAME_SIZE_POINTS = 0.5;
/** On a single page, a larger number is rather a year. */
const MAX_LONE_PAGE_NUMBER = 999;

interface PageNumberReading {
  value: number;
  roman: boolean;
  /** Written so that it can be nothing else: "Trang 3", "3/12", "- 3 -". */
  strong: boolean;
  label: string;
}

const PAGE_NUMBER = /^(?:(trang|page)\s+)?(\d{1,4}|[ivxlcdm]{1,6})(\s*(?:\/|of|trên)\s*\d{1,4})?$/iu;
const DASHED_PAGE_NUMBER = /^([-–])\s*(\d{1,4})\s*[-–]$/;

function parsePageNumber(text: string): PageNumberReading | null {
  const [, before, label, total] = PAGE_NUMBER.exec(text) ?? DASHED_PAGE_NUMBER.exec(text) ?? [];
  if (!label) return null;
  const strong = Boolean(before ?? total);
  if (/^\d/.test(label)) return { value: Number(label), roman: false, strong, label };
  const value = label === label.toLowerCase() || label === label.toUpperCase() ? parseRoman(label) : null;
  return value === null ? null : { value, roman: true, strong, label };
}

/** A fragment in one of the two bands. */
interface Candidate {
  pageIndex: number;
  page: FurniturePage;
  fragment: TextFragment;
  line: TextFragment[];
  band: "header" | "footer";
  edgeDistance: number;
  medianSize: number;
}

const isLone = ({ line }: Candidate) => line.length === 1;

function candidatesOf(page: FurniturePage, pageIndex: number): Candidate[] {
  const { fragments, height } = page;
  const medianSize = fragments.map(({ size }) => size).sort((a, b) => a - b)[fragments.length >> 1] ?? 0;
  const lines = lineGroups(fragments);
  const isRowBeside = (line: TextFragment[], other: TextFragment[]) =>
    other !== line &&
    other.length >= 2 &&
    Math.abs(other[0]!.base - line[0]!.base) <= TABLE_NEIGHBOUR_GAP * Math.max(other[0]!.size, line[0]!.size) &&
    other.some((cell) => line.some((fragment) => overlaps(cell, fragment)));
  return lines.flatMap((line) => {
    const atTop = topOf(line[0]!) <= FURNITURE_BAND * height;
    if (!atTop && line[0]!.base < (1 - FURNITURE_BAND) * height) return [];
    if (line.some(({ size }) => size > MAX_FURNITURE_SIZE * medianSize)) return [];
    if (lines.some((other) => isRowBeside(line, other))) return [];
    return line.map((fragment): Candidate => {
      const edgeDistance = atTop ? topOf(fragment) : height - fragment.base;
      return { pageIndex, page, fragment, line, band: atTop ? "header" : "footer", edgeDistance, medianSize };
    });
  });
}

/** Whether nothing of its page, but for the exception, stands nearer to the edge. */
const isOutermost = ({ page, fragment: { base }, band }: Candidate, exception?: TextFragment) =>
  page.fragments.every((other) => other === exception || (band === "header" ? other.base >= base : other.base <= base));

const countPages = (candidates: readonly Candidate[]) => new Set(candidates.map(({ pageIndex }) => pageIndex)).size;

/** At most one for each page index. A bare number is believed when it advances with the pages. */
function findPageNumbers(candidates: Candidate[], pageCount: number) {
  const numbers = candidates.flatMap((candidate) => {
    const reading = parsePageNumber(candidate.fragment.text);
    return reading
      ? [{ ...candidate, ...reading, sequence: `${reading.roman} ${reading.value - candidate.pageIndex}` }]
      : [];
  });
  const sequences = Map.groupBy(numbers, ({ sequence }) => sequence);
  const chosen = new Map<number, (typeof numbers)[number]>();
  for (const number of numbers) {
    const standsAlone = () =>
      pageCount === 1 && isLone(number) && !number.roman && number.value <= MAX_LONE_PAGE_NUMBER && isOutermost(number);
    if (!number.strong && countPages(sequences.get(number.sequence)!) < 2 && !standsAlone()) continue;
    const held = chosen.get(number.pageIndex);
    const isBetter =
      !held || (isLone(number) === isLone(held) ? number.edgeDistance < held.edgeDistance : isLone(number));
    if (isBetter) chosen.set(number.pageIndex, number);
  }
  return chosen;
}

/** What stays the same from page to page. Digits may change, except those of a heading's own number. */
function signatureOf({ fragment: { text, bold, size }, band, medianSize }: Candidate) {
  const marker = parseNumberingMarker(text);
  const isHeading =
    (marker && (marker.kind === "tuan" || HEADING_MARKER_KINDS.includes(marker.kind))) ||
    classifyBlock({ text, bold, sizeRatio: size / medianSize, lines: 1 }) === "heading";
  const fixed = isHeading ? text.length - (marker?.rest.length ?? 0) : 0;
  return `${band}|${text.slice(0, fixed)}${text.slice(fixed).replace(/\d+/g, "#")}`;
}

const repeats = (a: Candidate, b: Candidate) =>
  a.pageIndex !== b.pageIndex &&
  Math.abs(a.edgeDistance - b.edgeDistance) <= a.fragment.size &&
  Math.abs(a.fragment.size - b.fragment.size) <= SAME_SIZE_POINTS;

/** The candidates that come back at the same place, in a band that has such lines on half the pages. */
function findRunningLines(candidates: Candidate[], pageNumbers: Map<number, Candidate>, pageCount: number) {
  const minPages = Math.max(2, Math.ceil(pageCount / 2));
  const worded = candidates.filter(({ fragment }) => hasLetter(fragment.text));
  const groups = [...Map.groupBy(worded, signatureOf).values()].map((group) =>
    group.filter((candidate) => group.some((other) => repeats(candidate, other))),
  );
  const outermost = new Set(
    groups.flat().filter((each) => isOutermost(each, pageNumbers.get(each.pageIndex)?.fragment)),
  );
  const bands = Map.groupBy(outermost, ({ band }) => band);
  return groups.flatMap((group) => {
    if (group.length === 0 || countPages(bands.get(group[0]!.band) ?? []) < minPages) return [];
    return countPages(group) >= minPages ? group : group.filter((candidate) => outermost.has(candidate));
  });
}

/** The marks of those fragments of the document that are furniture. */
export function markPageFurniture(pages: readonly FurniturePage[]): Map<TextFragment, FurnitureMark> {
  const candidates = pages.flatMap(candidatesOf);
  const pageNumbers = findPageNumbers(candidates, pages.length);
  const remaining = candidates.filter((candidate) => {
    const number = pageNumbers.get(candidate.pageIndex);
    return candidate.fragment !== number?.fragment && (isLone(candidate) || candidate.line === number?.line);
  });
  const marks = new Map<TextFragment, FurnitureMark>();
  for (const { fragment, band } of findRunningLines(remaining, pageNumbers, pages.length)) {
    marks.set(fragment, { kind: band, label: null });
  }
  for (const { fragment, line, label } of pageNumbers.values()) {
    marks.set(fragment, { kind: "page_number", label });
    // A number at the end of a line of ordinary text is part of that text.
    if (!line.every((each) => marks.has(each))) for (const each of line) marks.delete(each);
  }
  return marks;
}
