/**
 * Superscripts, subscripts and small fractions stand off the baseline. Taken for lines of their own they would cut
 * their paragraph in two, and leave "10" where the page says "10⁶".
 */
import type { TextRun } from "../read-page.ts";
import { superscripts } from "../text/script-text.ts";

/** In font sizes of the text that carries the script. */
const MAX_SCRIPT_SIZE = 0.85;
const MAX_SHIFT = 0.65;
const MAX_DISTANCE = 0.6;
const MIN_RAISE = 0.2;

const rightOf = ({ x, w }: TextRun) => x + w;

/** Whether a run is small type beside the carrier, whose scripts so far end at `reach`. */
const isScriptOf = (run: TextRun, carrier: TextRun, reach: number) =>
  run.size <= MAX_SCRIPT_SIZE * carrier.size &&
  Math.abs(run.base - carrier.base) <= MAX_SHIFT * carrier.size &&
  rightOf(run) >= carrier.x - MAX_DISTANCE * carrier.size &&
  run.x <= reach + MAX_DISTANCE * carrier.size;

const textOf = (runs: TextRun[]) => runs.map(({ text }) => text).join("");
const superscript = (text: string) => (/^\s*[-−]?\d+$/.test(text) ? superscripts(text) : text);
const fenced = (term: string) => (/[\s+−-]/.test(term.trim()) ? `(${term.trim()})` : term.trim());

/** One above the other, they are a power and an index after a letter, and a fraction after anything else. */
function scriptText(carrier: TextRun, scripts: TextRun[]) {
  const isRaised = ({ base }: TextRun) => carrier.base - base >= MIN_RAISE * carrier.size;
  const upper = textOf(scripts.filter(isRaised));
  const lower = textOf(scripts.filter((run) => !isRaised(run)));
  const isFraction = upper !== "" && lower !== "" && !/[\p{L})\]∫∑]$/u.test(carrier.text);
  return isFraction ? ` ${fenced(upper)}/${fenced(lower)}` : lower + superscript(upper);
}

/** With its carrier's weight, so that a note's mark leaves a heading bold. */
function onBaselineOf(carrier: TextRun, scripts: TextRun[]): TextRun {
  const x = Math.min(...scripts.map((run) => run.x));
  const w = Math.max(...scripts.map(rightOf)) - x;
  return { ...scripts[0]!, text: scriptText(carrier, scripts), x, w, base: carrier.base, bold: carrier.bold };
}

/** Puts scripts on the baseline of the run that was painted before them or, as with a note's number, after them. */
export function attachScripts(runs: readonly TextRun[]): TextRun[] {
  const attached: TextRun[] = [];
  for (let index = 0; index < runs.length; ) {
    const run = runs[index]!;
    const scripts: TextRun[] = [];
    let reach = rightOf(run);
    for (index += 1; index < runs.length && isScriptOf(runs[index]!, run, reach); index += 1) {
      scripts.push(runs[index]!);
      reach = Math.max(reach, rightOf(runs[index]!));
    }
    const next = runs[index];
    if (scripts.length > 0) attached.push(run, onBaselineOf(run, scripts));
    else attached.push(next && isScriptOf(run, next, next.x) ? onBaselineOf(next, [run]) : run);
  }
  return attached;
}
