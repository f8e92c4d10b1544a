/** Repairs the text of a page, measures it, and decides how far it can be trusted: the page's route. */
import { sum } from "#core/base/lists.ts";
import type { DocumentPage } from "#core/documents/reading.ts";
import { type DocumentKind, LEGACY_ENCODINGS, type PageRoute } from "#core/documents/vocabulary.ts";
import { buildFragments, layoutPageText, textOf } from "../layout/fragments.ts";
import type { ReadPage } from "../read-page.ts";
import { minCharsOf, readingThresholds } from "../reading-thresholds.ts";
import {
  convertLegacyText,
  countLegacySigns,
  hasUnicodeVietnamese,
  isTcvn3CapitalsFont,
} from "../text/legacy-conversion.ts";
import {
  chooseFontEncodings,
  detectLegacyEncoding,
  encodingOfRun,
  type FontText,
  type ProvenFonts,
  shouldConvertRun,
} from "../text/legacy-detection.ts";
import { isByteText } from "../text/legacy-tables.ts";
import { dropDirectionMarks, mendLetters } from "../text/letter-mends.ts";
import { brokenRatioOf, countNonSpace, syllableRatioOf } from "../text/measures.ts";
import { isSoundText, judgeText, type TextQuality } from "../text/quality.ts";
import { isSignFont } from "../text/symbol-fonts.ts";
import { officeRuns } from "./office-runs.ts";

type TextMeasures = Pick<DocumentPage, "chars" | "brokenRatio" | "legacyRatio" | "syllableRatio">;

export interface RoutedPage extends TextMeasures, Pick<DocumentPage, "route" | "status" | "legacyEncoding"> {
  page: ReadPage;
  /** The repaired text of each run; or of each block, followed by those of its cells. */
  texts: string[];
  /** Whether the text is good enough to be laid out, even while the page waits for recognition. */
  usable: boolean;
  /** The text is as good as typed, and recognition may only add to it. */
  sound: boolean;
  /** What recognition read on the page, as a page of its own. */
  recognised?: RoutedPage;
}

function repairRuns(runs: FontText[], join: (texts: string[]) => string) {
  const legacyFonts = chooseFontEncodings(runs, join);
  // From here on, a legacy name over text that proved to be none counts as an ordinary font.
  const judged = runs.map((run) => (run.proven || legacyFonts.has(run.font) ? run : { text: run.text, font: "" }));
  const pageEncoding = detectLegacyEncoding(judged);
  const isVietnamese = pageEncoding === null && runs.some(({ text }) => hasUnicodeVietnamese(text));
  const repaired = judged.map((run) => {
    const encoding = encodingOfRun(run) ?? pageEncoding;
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

/** However short the text is, and whatever languages it mixes. */
function isSound({ typeset, runs }: ReadPage, texts: string[], legacyRatio: number) {
  // A bullet or a tall bracket without a Unicode name takes nothing from the words.
  const worded = runs.flatMap((run, index) => (isSignFont(run.font) ? [] : { ...run, text: texts[index]! }));
  return isSoundText(textOf(buildFragments(worded)), legacyRatio, !typeset);
}

/** Whether the page's own text is dwarfed by its pictures. A watermark that is laid out like tiles counts once. */
function isMostlyPictures({ runs, width, height, imageRatio }: ReadPage) {
  const areas = new Map(runs.map(({ text, w, size }) => [text, w * size]));
  return sum([...areas.values()]) < readingThresholds.dwarfedTextRatio * (imageRatio ?? 0) * width * height;
}

/** "text_ok" stands for "converted" too. */
function chooseRoute(kind: DocumentKind, page: ReadPage, chars: number, quality: TextQuality | "exact"): PageRoute {
  const { minImageRatio, maxImageRatio, minCharsPage } = readingThresholds;
  const imageRatio = page.imageRatio ?? 0;
  if (kind === "image") return "needs_ocr";
  if (kind !== "pdf") return imageRatio < maxImageRatio ? "text_ok" : chars > 0 ? "mixed" : "needs_ocr";
  if (page.blank && chars === 0) return "text_ok";
  if (chars === 0 || (quality !== "exact" && quality !== "clean")) return "needs_ocr";
  const hasEnoughText = chars >= minCharsOf(page.slide);
  // A few words beside pictures of text are a page number, a title or a watermark: the page's text is in the pictures.
  if (imageRatio >= maxImageRatio)
    return (quality === "exact" ? chars >= minCharsPage && !isMostlyPictures(page) : hasEnoughText)
      ? "mixed"
      : "needs_ocr";
  return hasEnoughText || (quality === "exact" && imageRatio < minImageRatio) ? "text_ok" : "needs_ocr";
}

/** A page waits only for what can come: the pages of a Word or PowerPoint file cannot be drawn, and so not recognised. */
function pageStatusOf(kind: DocumentKind, route: PageRoute): DocumentPage["status"] {
  if (route === "text_ok" || route === "converted") return "ok";
  return route === "needs_ocr" && (kind === "pdf" || kind === "image") ? "pending" : "ok_flagged";
}

function decidePageRoute(kind: DocumentKind, page: ReadPage, fonts?: ProvenFonts): RoutedPage {
  const pageTextJoin = (texts: string[]) => (kind === "pdf" ? layoutPageText(page.runs, texts) : texts.join("\n"));
  const { runs, textsOf } = kind === "pdf" ? { runs: page.runs, textsOf: undefined } : officeRuns(page.blocks);
  const visible = runs.map(({ text, font }) => ({ text: dropDirectionMarks(text), font, proven: fonts?.get(font) }));
  const { texts: repaired, legacyEncoding, legacySigns } = repairRuns(visible, pageTextJoin);
  const texts = textsOf?.(repaired) ?? repaired;
  const text = pageTextJoin(texts);
  const chars = countNonSpace(text);
  const measures = {
    chars,
    brokenRatio: brokenRatioOf(text),
    legacyRatio: chars === 0 ? 0 : legacySigns / chars,
    syllableRatio: syllableRatioOf(text),
  };
  const measured = judgeText(text, measures);
  const needsSecondLook = measured !== "clean" || chars < readingThresholds.minCharsPage || isMostlyPictures(page);
  const sound = needsSecondLook && isSound(page, texts, measures.legacyRatio);
  const quality = sound && page.typeset ? "exact" : measured;
  const chosen = chooseRoute(kind, page, chars, quality);
  const route = chosen === "text_ok" && legacyEncoding ? "converted" : chosen;
  const usable = chars > 0 && (kind !== "pdf" || quality !== "unusable");
  return {
    page,
    route,
    status: pageStatusOf(kind, route),
    texts,
    usable,
    sound: sound && usable,
    legacyEncoding,
    ...measures,
  };
}

/** A page with an object that was not read is not read whole, however good its text. */
export function pageRoute(kind: DocumentKind, page: ReadPage, fonts?: ProvenFonts): RoutedPage {
  const routed = decidePageRoute(kind, page, fonts);
  const hasUnread = routed.status === "ok" && page.blocks.some(({ unread }) => unread);
  return hasUnread ? { ...routed, route: "mixed", status: "ok_flagged" } : routed;
}
