/** Repairs the text of a page, measures it, and decides how far it can be trusted: the page's route. */
import type { DocumentPage } from "#core/documents/reading.ts";
import { type DocumentKind, LEGACY_ENCODINGS, type PageRoute } from "#core/documents/vocabulary.ts";
import { layoutPageText } from "../layout/fragments.ts";
import { MAX_IMAGE_RATIO, type ReadPage } from "../read-page.ts";
import {
  convertLegacyText,
  countLegacySigns,
  encodingOfFont,
  hasUnicodeVietnamese,
  isTcvn3CapitalsFont,
} from "../text/legacy-conversion.ts";
import {
  chooseFontEncodings,
  detectLegacyEncoding,
  type FontText,
  MAX_LEGACY_RATIO,
  shouldConvertRun,
} from "../text/legacy-detection.ts";
import { isByteText } from "../text/legacy-tables.ts";
import { dropDirectionMarks, mendLetters } from "../text/letter-mends.ts";
import { brokenRatioOf, countNonSpace, shareOf, syllableRatioOf, vietnameseWords } from "../text/measures.ts";
import { hasVietnameseLetter, isVietnameseSyllable } from "../text/syllables.ts";

type TextMeasures = Pick<DocumentPage, "chars" | "brokenRatio" | "legacyRatio" | "syllableRatio">;

export interface RoutedPage extends TextMeasures, Pick<DocumentPage, "route" | "status" | "legacyEncoding"> {
  page: ReadPage;
  /** The repaired text of each run; or of each block, followed by those of its cells. */
  texts: string[];
  /** Whether the text is good enough to be laid out, even while the page waits for recognition. */
  usable: boolean;
}

/** With fewer characters, a PDF page is likely a scan under a stamp or a watermark. */
const MIN_CHARS_PAGE = 200;
const MIN_CHARS_SLIDE = 50;
const MAX_BROKEN_RATIO = 0.005;
/** The share of valid syllables in clean text, and in text that is still worth laying out. */
const MIN_SYLLABLE_RATIO = 0.95;
const MIN_USABLE_SYLLABLE_RATIO = 0.8;
/** Another language has few Vietnamese syllables, hardly any Vietnamese letters, and words that can be spoken. */
const FOREIGN = { syllablesBelow: 0.6, maxVietnamese: 0.05, minLatin: 0.9 };

function runsOf(kind: DocumentKind, { runs, blocks }: ReadPage): FontText[] {
  const all = kind === "pdf" ? runs : blocks.flatMap((block) => [block, ...(block.cells ?? [])]);
  return all.map(({ text, font }) => ({ text: dropDirectionMarks(text), font }));
}

function repairRuns(runs: FontText[], join: (texts: string[]) => string) {
  const legacyFonts = chooseFontEncodings(runs, join);
  // From here on, a legacy name over text that proved to be none counts as an ordinary font.
  const judged = runs.map(({ text, font }) => ({ text, font: legacyFonts.has(font) ? font : "" }));
  const pageEncoding = detectLegacyEncoding(judged);
  const isVietnamese = pageEncoding === null && runs.some(({ text }) => hasUnicodeVietnamese(text));
  const repaired = judged.map((run) => {
    const encoding = encodingOfFont(run.font) ?? pageEncoding;
    const converted = encoding !== null && shouldConvertRun(run, encoding);
    const text = converted
      ? convertLegacyText(run.text, encoding)
      : mendLetters(run.text, isVietnamese).normalize("NFC");
    return { raw: run.text, text: isTcvn3CapitalsFont(run.font) ? text.toUpperCase() : text, converted };
  });
  const legacyEncoding = repaired.some(({ converted }) => converted) ? pageEncoding : null;

  // Where no font tells the legacy runs from the others, any byte text may be one that was missed. Elsewhere only a
  // run that some encoding would improve is: "Müller" and "µ" are no fault of the page.
  const suspectsAll = legacyEncoding !== null && legacyFonts.size === 0;
  const legacySigns = repaired.reduce((sum, { raw, text, converted }) => {
    const signs = isByteText(raw) ? countLegacySigns(text) : 0;
    const isSuspect = () => LEGACY_ENCODINGS.some((encoding) => shouldConvertRun({ text: raw, font: "" }, encoding));
    return signs > 0 && (converted || suspectsAll || isSuspect()) ? sum + signs : sum;
  }, 0);
  return { texts: repaired.map(({ text }) => text), legacyEncoding, legacySigns };
}

const isLatinWord = (word: string) => /^\p{Script=Latin}+$/u.test(word) && /[aeiouy]/i.test(word.normalize("NFD"));

function isPlainLatinText(text: string, syllableRatio: number) {
  if (syllableRatio >= FOREIGN.syllablesBelow) return false;
  const words = vietnameseWords(text);
  return (
    shareOf(words, hasVietnameseLetter) <= FOREIGN.maxVietnamese && shareOf(words, isLatinWord) >= FOREIGN.minLatin
  );
}

/** Sound Vietnamese amid English, code or formulas. Damage shows in the accented words, and a scanner's guess has none. */
function isMixedText(text: string) {
  const words = vietnameseWords(text);
  const accented = words.filter((word) => /(?![\0-\x7f])\p{Script=Latin}/u.test(word));
  return (
    accented.length > FOREIGN.maxVietnamese * words.length &&
    shareOf(accented, isVietnameseSyllable) >= MIN_USABLE_SYLLABLE_RATIO
  );
}

function judgeText(text: string, { brokenRatio, legacyRatio, syllableRatio }: TextMeasures) {
  if (brokenRatio > MAX_BROKEN_RATIO || legacyRatio > MAX_LEGACY_RATIO) return "unusable";
  if (syllableRatio >= MIN_SYLLABLE_RATIO || isPlainLatinText(text, syllableRatio)) return "clean";
  return syllableRatio >= MIN_USABLE_SYLLABLE_RATIO || isMixedText(text) ? "doubtful" : "unusable";
}

/** "text_ok" stands for "converted" too. */
function decideRoute(kind: DocumentKind, page: ReadPage, chars: number, isClean: boolean): PageRoute {
  if (kind === "image") return "needs_ocr";
  if (kind === "pdf" && page.blank && chars === 0) return "text_ok";
  if (kind === "pdf" && !isClean) return "needs_ocr";
  if (kind !== "docx" && (page.imageRatio ?? 0) >= MAX_IMAGE_RATIO) return chars > 0 ? "mixed" : "needs_ocr";
  if (kind === "pdf" && chars < (page.slide ? MIN_CHARS_SLIDE : MIN_CHARS_PAGE)) return "needs_ocr";
  return page.blocks.some(({ unread }) => unread) ? "mixed" : "text_ok";
}

export function pageRoute(kind: DocumentKind, page: ReadPage): RoutedPage {
  const join = (texts: string[]) => (kind === "pdf" ? layoutPageText(page.runs, texts) : texts.join("\n"));
  const { texts, legacyEncoding, legacySigns } = repairRuns(runsOf(kind, page), join);
  const text = join(texts);
  const chars = countNonSpace(text);
  const measures = {
    chars,
    brokenRatio: brokenRatioOf(text),
    legacyRatio: chars === 0 ? 0 : legacySigns / chars,
    syllableRatio: syllableRatioOf(text),
  };
  const quality = judgeText(text, measures);
  const route = decideRoute(kind, page, chars, quality === "clean");
  return {
    page,
    route: route === "text_ok" && legacyEncoding ? "converted" : route,
    status: route === "text_ok" ? "ok" : "pending",
    texts,
    usable: chars > 0 && (kind !== "pdf" || quality !== "unusable"),
    legacyEncoding,
    ...measures,
  };
}
