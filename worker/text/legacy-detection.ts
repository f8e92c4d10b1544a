/**
 * Decides what is legacy text. A font's name alone is never believed, for many files name .VnTime over good Unicode:
 * a conversion has to make the text more Vietnamese.
 */
import { LEGACY_ENCODINGS, type LegacyEncoding } from "#core/documents/vocabulary.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { convertLegacyText, encodingOfFont, hasUnicodeVietnamese, legacyRatioOf } from "./legacy-conversion.ts";
import { isByteText } from "./legacy-tables.ts";
import { countStrongSyllables, MIN_RATIO_WORDS, validSyllableShare, vietnameseWords } from "./measures.ts";

/** Where no font gives a hint, a trial conversion must raise the share of valid syllables by so much… */
const MIN_DETECTION_GAIN = 0.3;
/** …and to at least this. */
const MIN_DETECTION_SHARE = 0.8;
const SAME_SCORE = 1e-9;

export interface FontText {
  text: string;
  font: string;
  /** What its font proved to hold in the whole file. */
  proven?: LegacyEncoding;
}

export type ProvenFonts = ReadonlyMap<string, LegacyEncoding>;

export const encodingOfRun = ({ font, proven }: FontText) => proven ?? encodingOfFont(font);

/**
 * The legacy-named fonts that really hold legacy text, each judged by itself against the unconverted page.
 *
 * @param join Makes the page's text of one text for each run.
 */
export function chooseFontEncodings(runs: readonly FontText[], join: (texts: string[]) => string) {
  const chosen = new Map<string, LegacyEncoding>();
  const ties = new Map<string, LegacyEncoding>();
  const unconverted = runs.map(({ text }) => text.normalize("NFC"));
  let syllablesBefore: number | undefined;
  for (const font of new Set(runs.map((run) => run.font))) {
    const encoding = encodingOfFont(font);
    if (!encoding || runs.some((run) => run.font === font && hasUnicodeVietnamese(run.text))) continue;
    const converted = runs.map((run, index) =>
      run.font === font ? convertLegacyText(run.text, encoding) : unconverted[index]!,
    );
    if (converted.every((text, index) => text === unconverted[index])) continue;
    syllablesBefore ??= countStrongSyllables(join(unconverted));
    const gain = countStrongSyllables(join(converted)) - syllablesBefore;
    if (gain >= 0) (gain > 0 ? chosen : ties).set(font, encoding);
  }
  const proven = new Set(chosen.values());
  for (const [font, encoding] of ties) if (proven.has(encoding)) chosen.set(font, encoding);
  return chosen;
}

/** Best first; equal scores keep the order of `LEGACY_ENCODINGS`. */
const rankEncodings = (scoreOf: (encoding: LegacyEncoding) => number) =>
  LEGACY_ENCODINGS.map((encoding) => ({ encoding, score: scoreOf(encoding) })).sort((a, b) => b.score - a.score);

const hasLegacySigns = (texts: string[]) => legacyRatioOf(texts.join(" ")) > readingThresholds.maxLegacyRatio;

function encodingByTrial(texts: string[]) {
  const [best, second] = rankEncodings((encoding) =>
    validSyllableShare(texts.map((text) => convertLegacyText(text, encoding)).join(" ")),
  );
  const { encoding, score } = best!;
  const gain = score - validSyllableShare(texts.join(" "));
  const isClear = score - second!.score >= SAME_SCORE && gain >= MIN_DETECTION_GAIN && score >= MIN_DETECTION_SHARE;
  return isClear ? encoding : null;
}

/** The encoding of a page: the one that most of its runs' fonts name, else the clear winner of a trial. */
export function detectLegacyEncoding(runs: readonly FontText[]): LegacyEncoding | null {
  const named = runs.flatMap((run) => encodingOfRun(run) ?? []);
  if (named.length > 0) return rankEncodings((each) => named.filter((name) => name === each).length)[0]!.encoding;
  const texts = runs.map(({ text }) => text);
  return hasLegacySigns(texts) ? encodingByTrial(texts.filter(isByteText)) : null;
}

/**
 * The fonts whose text in a whole file wins a trial. An option such as "C. cã", or a slide of two words, proves nothing
 * by itself, and its font may have no name or a wrong one. One that holds Unicode too must at least have a legacy name.
 */
export function proveFonts(runs: readonly FontText[]): ProvenFonts {
  const proven = new Map<string, LegacyEncoding>();
  for (const [font, own] of Map.groupBy(runs, (run) => run.font)) {
    if (!encodingOfFont(font) && own.some(({ text }) => hasUnicodeVietnamese(text))) continue;
    const texts = own.map(({ text }) => text).filter(isByteText);
    const isWorthTrial = hasLegacySigns(texts) && vietnameseWords(texts.join(" ")).length >= MIN_RATIO_WORDS;
    const encoding = isWorthTrial && encodingByTrial(texts);
    if (encoding) proven.set(font, encoding);
  }
  return proven;
}

/** A run in a font of that encoding must not get worse by the conversion; any other must get better. */
export function shouldConvertRun(run: FontText, encoding: LegacyEncoding) {
  const [{ text }, named] = [run, encodingOfRun(run)];
  if (!isByteText(text) || (named && named !== encoding)) return false;
  const converted = convertLegacyText(text, encoding);
  if (converted === text.normalize("NFC")) return false;
  return named
    ? validSyllableShare(converted) >= validSyllableShare(text)
    : countStrongSyllables(converted) > countStrongSyllables(text);
}
