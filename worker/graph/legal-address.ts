/**
 * The grammar in which Vietnamese law points at itself, from the smallest unit to the largest: "điểm a và điểm b khoản
 * 1, khoản 2 Điều 9 của Nghị định số 100/2019/NĐ-CP". Patterns are sticky: each is tried at one place of the text.
 */

import { truncateText } from "#core/base/plain-text.ts";
import { WORD_END } from "../text/markers.ts";
import { MAX_LABEL } from "./draft.ts";

export interface LegalAddress {
  points: string[];
  clauses: string[];
  /** Numbers, or `THIS_ARTICLE`. */
  articles: string[];
  /** In "khoản 1, khoản 2 Điều 9" the first address has the article of the second. */
  borrowed?: string[] | "ambiguous";
  end: number;
}

export const THIS_ARTICLE = "này";

export const sticky = (source: string, flags = "") => new RegExp(source, `uy${flags}`);

export function matchAt(pattern: RegExp, text: string, at: number) {
  pattern.lastIndex = at;
  const match = pattern.exec(text);
  return match && { groups: match, end: at + match[0].length };
}

const SEPARATOR = String.raw`(?:\s*,\s*(?:(?:và|hoặc)\s+)?|\s+(?:và|hoặc)\s+)`;
/** Keeps "khoản 1, 30 ngày sau" from being read as two clauses. */
const PROPERLY_ENDED = String.raw`(?=\s*(?:$|[,.;:)]|(?:và|hoặc|của|các|khoản|điểm|điều)${WORD_END}|\p{Lu}))`;
const LIST_SEPARATOR = sticky(SEPARATOR);
const NEXT_LEVEL = sticky(String.raw`(?:\s*,\s*|\s+)(?:của\s+)?`);

function level(word: string, item: string, firstItem = item) {
  const words = `(?:${word}|${word[0]!.toUpperCase()}${word.slice(1)}|${word.toUpperCase()})`;
  return {
    first: sticky(String.raw`(các\s+)?${words}\s+(${firstItem})${WORD_END}`),
    further: sticky(String.raw`${SEPARATOR}(?:${words}\s+)?(${item})${WORD_END}${PROPERLY_ENDED}`),
  };
}

const LEVELS = {
  points: level("điểm", "[a-zđ]"),
  clauses: level("khoản", "\\d{1,2}"),
  articles: level("điều", "\\d{1,3}", `\\d{1,3}|${THIS_ARTICLE}`),
};

function parseLegalAddress(text: string, position: number): LegalAddress | null {
  const address: LegalAddress = { points: [], clauses: [], articles: [], end: position };
  for (const name of ["points", "clauses", "articles"] as const) {
    const isFirstLevel = address.end === position;
    const start = isFirstLevel ? position : matchAt(NEXT_LEVEL, text, address.end)?.end;
    const first = start === undefined ? null : matchAt(LEVELS[name].first, text, start);
    if (!first) continue;
    const [, plural, item] = first.groups;
    address[name].push(item!);
    address.end = first.end;
    // Only "các Điều 5, 6 và 7" lists articles by their numbers alone.
    if (name === "articles" && !(plural && isFirstLevel && item !== THIS_ARTICLE)) break;
    for (
      let more = matchAt(LEVELS[name].further, text, address.end);
      more;
      more = matchAt(LEVELS[name].further, text, address.end)
    ) {
      address[name].push(more.groups[1]!);
      address.end = more.end;
    }
  }
  return address.end === position ? null : address;
}

const hasArticles = ({ articles }: LegalAddress) => articles.length > 0;

function lendArticles(addresses: LegalAddress[]) {
  for (let index = addresses.length - 2; index >= 0; index -= 1) {
    const [address, next] = [addresses[index]!, addresses[index + 1]!];
    if (hasArticles(address)) continue;
    if (!hasArticles(next)) address.borrowed = next.borrowed;
    else address.borrowed = next.points.length + next.clauses.length > 0 ? next.articles : "ambiguous";
  }
}

/** The addresses that begin at a place of the text; none when no address does. */
export function parseLegalAddressList(text: string, position: number): LegalAddress[] {
  const addresses: LegalAddress[] = [];
  for (let address = parseLegalAddress(text, position); address; ) {
    const previous = addresses.at(-1);
    if (previous && hasArticles(previous) && !hasArticles(address)) break;
    addresses.push(address);
    const separator = matchAt(LIST_SEPARATOR, text, address.end);
    address = separator && parseLegalAddress(text, separator.end);
  }
  lendArticles(addresses);
  return addresses;
}

const INSTRUMENT_OPENINGS = [
  String.raw`(?:Nghị định|Thông tư(?: liên tịch)?|Quyết định|Nghị quyết|Chỉ thị|Công văn|Hướng dẫn|Pháp lệnh)\s+(?:số\s*)?\d`,
  String.raw`(?:Bộ luật|Luật)\s+(?:số\s*\d|\p{Lu})`,
  "Hiến pháp",
  String.raw`(?:Quy chế|Quy định|Điều lệ)\s+(?!này${WORD_END})\p{Ll}`,
  String.raw`(?<=của\s+)(?:Bộ(?! luật)|Chính phủ|Thủ tướng|Quốc hội|Ủy ban|Uỷ ban|UBND|HĐND)${WORD_END}`,
];
const INSTRUMENT_ENDINGS = [
  String.raw`\s*[.;:()\n]`,
  String.raw`\s+(?:ngày|thì|để|nhằm)${WORD_END}`,
  String.raw`\s+(?:và|hoặc)\s+(?:các\s+)?(?:[Đđ]iều|[Kk]hoản|[Đđ]iểm|theo|tại|Phụ lục|Bảng|Hình)${WORD_END}`,
  "$",
];
/** The shortest text that reaches an ending, or as much as a label holds. */
const INSTRUMENT_NAME = `.{1,${MAX_LABEL}}?(?=${INSTRUMENT_ENDINGS.join("|")})|.{${MAX_LABEL}}`;
const INSTRUMENT = sticky(
  String.raw`\s*(?:,\s*)?(?:(?:của|tại|thuộc)\s+)?(?=${INSTRUMENT_OPENINGS.join("|")})(${INSTRUMENT_NAME})`,
  "s",
);

/** The name of another law, decree or regulation, when one follows at this place. "Luật này" is none. */
export function findInstrumentName(text: string, position: number) {
  const name = matchAt(INSTRUMENT, text, position)?.groups[1];
  return name ? truncateText(name.trim(), MAX_LABEL) : null;
}
