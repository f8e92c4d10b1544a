/**
 * Tells a page that a program set in type from one whose text only accompanies what is shown. The text of the first is
 * exact, and recognition could only make it worse.
 */
import type { TextRun } from "../read-page.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { type Operator, pathOf } from "./operators.ts";
import { coverageOf, imagePlacements } from "./pictures.ts";

/** The text rendering mode in which a scanner lays its own guess over the picture. */
const INVISIBLE = 3;
/** About so many numbers describe the outline of one letter. */
const OUTLINE_NUMBERS = 100;
/** Fewer shapes than this are a logo or a drawing. */
const MIN_OUTLINED_LETTERS = 200;

/** Invisible, or painted over by a picture of the page. */
function hidesText(operators: Operator[], view: number[]) {
  if (operators.some(({ name, args }) => name === "setTextRenderingMode" && args[0] === INVISIBLE)) return true;
  const firstText = operators.findIndex(({ name }) => name === "showText");
  const paintedLater = imagePlacements(operators, view).filter(({ lastPainted }) => lastPainted > firstText);
  return coverageOf(paintedLater) >= readingThresholds.pageSizedImageRatio;
}

/** Some printer drivers turn the letters into shapes, and leave little more than the page number as text. */
function outlinesText(operators: Operator[], runs: TextRun[]) {
  const numbers = operators.reduce((sum, operator) => sum + pathOf(operator).length, 0);
  const chars = runs.reduce((sum, { text }) => sum + text.length, 0);
  return numbers / OUTLINE_NUMBERS > Math.max(MIN_OUTLINED_LETTERS, chars);
}

export const isTypeset = (operators: Operator[], runs: TextRun[], view: number[]) =>
  !hidesText(operators, view) && !outlinesText(operators, runs);
