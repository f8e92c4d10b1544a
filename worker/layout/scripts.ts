/**
 * Superscripts and subscripts stand off the baseline. Taken for lines of their own they would cut their paragraph in
 * two, and leave "10" where the page says "10⁶".
 */
import type { TextRun } from "../read-page.ts";
import { SUPERSCRIPT_DIGITS } from "../text/markers.ts";

/** In font sizes of the text that carries the script. */
const MAX_SCRIPT_SIZE = 0.85;
const MAX_SHIFT = 0.6;
const MAX_DISTANCE = 0.6;
const MIN_RAISE = 0.2;

const isScriptOf = (run: TextRun, carrier: TextRun) =>
  run.size <= MAX_SCRIPT_SIZE * carrier.size && Math.abs(run.base - carrier.base) <= MAX_SHIFT * carrier.size;

const adjoin = (left: TextRun, right: TextRun) =>
  Math.abs(right.x - (left.x + left.w)) <= MAX_DISTANCE * Math.max(left.size, right.size);

function onBaselineOf(carrier: TextRun, run: TextRun): TextRun {
  const isRaisedNumber = carrier.base - run.base >= MIN_RAISE * carrier.size && /^\s*[-−]?\d+$/.test(run.text);
  const text = isRaisedNumber ? run.text.replace(/\S/g, (char) => SUPERSCRIPT_DIGITS[Number(char)] ?? "⁻") : run.text;
  // With its carrier's weight, so that a note's mark leaves a heading bold.
  return { ...run, text, base: carrier.base, bold: carrier.bold };
}

/** Puts each script on the baseline of the run that was painted before it or, as with a note's number, after it. */
export function attachScripts(runs: readonly TextRun[]): TextRun[] {
  let carrier: TextRun | undefined;
  return runs.map((run, index) => {
    if (carrier && isScriptOf(run, carrier) && adjoin(runs[index - 1]!, run)) return onBaselineOf(carrier, run);
    const next = runs[index + 1];
    carrier = run;
    return next && isScriptOf(run, next) && adjoin(run, next) ? onBaselineOf(next, run) : run;
  });
}
