/**
 * What a page that waited makes of its recognised lines. They stand beside sound text, and in place of any other unless
 * they are worse. Whatever comes of them, the page waits no longer.
 */
import { foldAccents } from "#core/base/plain-text.ts";
import type { OcrPageLines } from "../messages.ts";
import { runsOfLines } from "../ocr/line-runs.ts";
import type { ReadPage, TextRun } from "../read-page.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { shareOf, validSyllableShare } from "../text/measures.ts";
import { pageRoute, type RoutedPage } from "./page-route.ts";

/** Two readings of one text agree in this share at least. */
const MOSTLY = 0.6;

const wordsOf = (text: string): string[] => foldAccents(text).match(/[\p{L}\p{N}]+/gu) ?? [];

/** The page was recognised whole, so its own text comes back too: at its place, or, on a straightened page, near it. */
function repeatsOwnText(line: TextRun, { page, texts }: RoutedPage) {
  const ownWords = new Set(texts.flatMap(wordsOf));
  const covered = (page.turn ? [] : page.runs)
    .filter(({ base, size }) => Math.abs(base - line.base) < line.size / 2 && size < 2 * line.size)
    .reduce((sum, { x, w }) => sum + Math.max(0, Math.min(x + w, line.x + line.w) - Math.max(x, line.x)), 0);
  return covered >= MOSTLY * line.w || shareOf(wordsOf(line.text), (word) => ownWords.has(word)) >= MOSTLY;
}

const routeOfRuns = ({ pageNo, width, height, slide, label }: ReadPage, runs: TextRun[]) =>
  pageRoute("pdf", { pageNo, width, height, slide, label, runs, blocks: [], imageRatio: 0 });

/** Recognised text that is short or has many odd words is read with a warning. */
const withText = (own: RoutedPage, recognised: RoutedPage): RoutedPage => ({
  ...recognised,
  status: recognised.status === "ok" ? "ok" : "ok_flagged",
  chars: recognised.chars + (own.usable ? own.chars : 0),
  page: { ...own.page, imageRatio: 0 },
  texts: own.texts,
  usable: own.usable,
  legacyEncoding: own.usable ? own.legacyEncoding : null,
  recognised,
});

function besideSoundText(own: RoutedPage, lines: OcrPageLines["lines"]): RoutedPage {
  const runs = runsOfLines(lines, own.page);
  const pictured = lines.filter((_, index) => !repeatsOwnText(runs[index]!, own));
  const recognised = routeOfRuns(own.page, runsOfLines(pictured, own.page));
  // A logo or a diagram gives a few scraps, too few for the measures of a page to tell them from words.
  const isText =
    recognised.chars >= readingThresholds.minCharsSlide ||
    validSyllableShare(recognised.texts.join(" ")) >= readingThresholds.minUsableSyllableRatio;
  // Beside a page's worth of sound text, less than that is the lettering of a figure.
  const isLettering = own.chars >= readingThresholds.minCharsPage && recognised.chars < readingThresholds.minCharsPage;
  if (recognised.usable && isText && !isLettering) return withText(own, recognised);
  const isWhole =
    lines.length > 0 && pictured.length === 0 && (own.page.imageRatio ?? 0) < readingThresholds.maxImageRatio;
  return isWhole
    ? { ...own, route: own.legacyEncoding ? "converted" : "text_ok", status: "ok" }
    : { ...own, route: "mixed", status: "ok_flagged" };
}

/** `lines` is undefined while recognition is still to come, and empty when it found nothing or was given up. */
export function takeRecognisedText(own: RoutedPage, lines: OcrPageLines["lines"] | undefined): RoutedPage {
  if (!lines || own.status !== "pending") return own;
  if (own.sound) return besideSoundText(own, lines);
  const recognised = routeOfRuns(own.page, runsOfLines(lines, own.page));
  const isBetter = recognised.usable && (!own.usable || recognised.chars >= MOSTLY * own.chars);
  return isBetter ? withText({ ...own, usable: false }, recognised) : { ...own, status: "ok_flagged" };
}
