/**
 * Recognised lines as runs of text. A line comes with nothing but its box, whose height says more of its letters and its
 * slope than of its type: "Ấy" is twice as tall as "con". So a line has its page's usual size unless it is clearly larger.
 */
import type { ImageSize } from "#core/documents/file-kind.ts";
import type { BoundingBox } from "#core/documents/reading.ts";
import { least, usual } from "../layout/fragments.ts";
import type { OcrPageLines } from "../messages.ts";
import type { TextRun } from "../read-page.ts";
import { validSyllableShare } from "../text/measures.ts";
import { isAllCaps, startsLowercase } from "../text/strings.ts";
import { mendLabels } from "./label-mends.ts";

type Measures = readonly (readonly [letters: RegExp, ems: number])[];

/** Of common book faces, on decomposed text. The first that matches holds. */
const ASCENTS: Measures = [
  [/\p{Lu}\u0323?[\u0302\u0306][\u0300\u0301\u0303\u0309]/u, 0.95],
  [/\p{Lu}[\u031b\u0323]*[\u0300-\u0309]|[\u0302\u0306][\u0300\u0301\u0303\u0309]/u, 0.85],
  [/(?!\u031b|\u0323)[^acegm-su-z\s.,:;=+–-]/u, 0.7],
  [/^/, 0.47],
];
const DESCENTS: Measures = [
  [/\u0323|[gjpqyQ()[\]{}]/, 0.21],
  [/[,;]/, 0.14],
  [/^/, 0],
];
const ADVANCES: Measures = [
  [/\p{M}/u, 0],
  [/[\sfijlrtI.,:;!'()[\]/|-]/, 0.28],
  [/[\p{Lu}mw]/u, 0.72],
  [/^/, 0.49],
];

/** Bold type and a loosely justified line are up to a fifth wider, and a sloping or smudged one as much taller. */
const CLEARLY_LARGER = 1.25;
/** Words and numbers that no sentence goes on from. A formula, a stamp or a speck makes a box of any size. */
const TITLE = /^(?=.*\p{L}{3})[\p{Lu}\d§][\p{L}\d\s.,:()/&?–-]*(?<![,.])$/u;
const BESIDE_PAGE_NUMBER = /^\d+ | \d{2,3}\.?$/;
/** In sizes of the type: how far the two margins of a centred line may differ. */
const CENTRED = 3;
const MIN_SIZE = 4;

const emsOf = (text: string, measures: Measures) => measures.find(([letters]) => letters.test(text))![1];

function measure(text: string, { x, y, w, h }: BoundingBox, { width, height }: ImageSize) {
  const letters = text.normalize("NFD");
  const [ascent, descent] = [emsOf(letters, ASCENTS), emsOf(letters, DESCENTS)];
  const advance = [...letters].reduce((sum, char) => sum + emsOf(char, ADVANCES), 0);
  return {
    text,
    x: x * width,
    w: w * width,
    middle: (y + h / 2) * height,
    /** From the middle of the box down to the baseline, in sizes of the type. The middle stays put when a line slopes. */
    drop: (ascent - descent) / 2,
    byHeight: (h * height) / (ascent + descent),
    byWidth: (w * width) / advance,
  };
}

/** Recognition does not tell bold type. In a centred line of capitals, or a chapter's number, it is the rule. */
const isSetAsTitle = (text: string) =>
  /^(?:Phần|Chương|Mục) \w+$/.test(text) || (isAllCaps(text) && validSyllableShare(text) > 0.5);

export function runsOfLines(lines: OcrPageLines["lines"], page: ImageSize): TextRun[] {
  const texts = mendLabels(lines.map(({ text }) => text));
  const measured = lines.map(({ box }, index) => measure(texts[index]!, box, page));
  const usualHeight = usual(measured, ({ byHeight }) => byHeight);
  const usualWidth = usual(measured, ({ byWidth }) => byWidth);
  const usualSize = Math.max(MIN_SIZE, Math.min(usualHeight, usualWidth));
  const centre = usual(measured, ({ x, w }) => x + w / 2);
  const top = least(measured, ({ middle }) => middle);

  return measured.map(({ text, x, w, middle, drop, byHeight, byWidth }, index) => {
    const isHeader = isAllCaps(text) && BESIDE_PAGE_NUMBER.test(text);
    const isTitle = TITLE.test(text) && !isHeader && !startsLowercase(texts[index + 1] ?? "");
    // Larger type is both taller and wider.
    const ratio = Math.min(byHeight / usualHeight, byWidth / usualWidth);
    const size = isTitle && ratio >= CLEARLY_LARGER && Number.isFinite(ratio) ? ratio * usualSize : usualSize;
    const isCentred = Math.abs(x + w / 2 - centre) <= (CENTRED * size) / 2;
    // Capitals at the very top may be a running header too.
    const bold = isCentred && isSetAsTitle(text) && !isHeader && (middle > top || !isAllCaps(text));
    // The pieces of a curved line may overlap, and are still words apart.
    return { text: `${text} `, x, base: middle + drop * size, w, size, font: "ocr", bold };
  });
}
