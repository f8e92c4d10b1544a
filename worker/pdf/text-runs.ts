/** Gathers the glyphs of a page into runs: stretches of one font and size that follow each other on one baseline. */
import type { PDFPageProxy } from "pdfjs-dist";
import type { Box, TextRun } from "../read-page.ts";
import { mapLargeSigns, mapSymbolText } from "../text/symbol-fonts.ts";
import { forEachGlyph, type Setting } from "./glyphs.ts";
import { matrixOf, type Operator } from "./operators.ts";

/** Gaps between two glyphs, in font sizes. A wider one is a space, even where the file has none… */
const SPACE_GAP = 0.1;
/** …and a space that the file has counts unless it is squeezed below this. */
const SQUEEZED_SPACE = 0.05;
/** A step further forward, back or off the baseline begins a new run. */
const MAX_GAP = 0.6;
const MAX_STEP_BACK = 0.2;
const MAX_BASELINE_SHIFT = 0.25;
/** The same text painted again within this distance only makes it look bold, or gives it a shadow. */
const OVERPRINT_DISTANCE = 0.1;
const SAME_SIZE_POINTS = 0.01;

/** Format characters show nothing, save the soft hyphen: a glyph that is painted for it is a hyphen or a letter. */
const INVISIBLE = /(?!\u00ad)\p{Cf}/gu;
/** TeX paints "≠" as this stroke and then "="; in Unicode it follows its sign. */
const NEGATING_STROKE = "\u0338";
const LIGATURE = /[\ufb00-\ufb06]/g;

/** Between two glyphs of a run: the place of its blank in the text, and its ends, measured along the run. */
interface Gap {
  at: number;
  from: number;
  to: number;
}

interface OpenRun {
  text: string;
  gaps: Gap[];
  x: number;
  y: number;
  length: number;
  setting: Setting;
}

const isSlanted = ({ dx, dy }: Setting) => Math.max(Math.abs(dx), Math.abs(dy)) < 0.99;

/** A line at an angle keeps the letters of its second font: no layout would join them to it later. */
const isSetAlike = (a: Setting, b: Setting) =>
  a === b ||
  ((a.font.name === b.font.name || isSlanted(a)) &&
    Math.abs(a.size - b.size) < SAME_SIZE_POINTS &&
    a.dx * b.dx + a.dy * b.dy > 0.99);

function finish({ text, x, y, length, setting }: OpenRun): TextRun {
  const { font, size, dx, dy } = setting;
  const letters = mapLargeSigns(text, font.name)
    .replace(LIGATURE, (ligature) => ligature.normalize("NFKC"))
    .replaceAll("\0", "\ufffd");
  // Upright text, as in the head of a narrow column, is as wide as its letters are high.
  const w = length * Math.abs(dx) + size * Math.abs(dy);
  const run = { text: mapSymbolText(letters, font.name), x, base: y, w, size, font: font.name, bold: font.bold };
  return isSlanted(setting) ? { ...run, slanted: true } : run;
}

function withoutOverprints(runs: OpenRun[]) {
  const keyOf = ({ text, y }: OpenRun, pointsLower = 0) => `${Math.round(y) + pointsLower} ${text}`;
  const alike = Map.groupBy(runs.entries(), ([, run]) => keyOf(run));
  return runs.filter((run, index) => {
    const liesUnder = ([earlier, { x, y }]: [number, OpenRun]) =>
      earlier < index && Math.hypot(x - run.x, y - run.y) <= OVERPRINT_DISTANCE * run.setting.size;
    return ![-1, 0, 1].some((pointsLower) => alike.get(keyOf(run, pointsLower))?.some(liesUnder));
  });
}

/** The pieces of a level run between some of its gaps. */
function cutAt(run: OpenRun, gaps: Gap[], keepsBlank: boolean): OpenRun[] {
  return [undefined, ...gaps].map((before, index) => {
    const [start, after] = [before?.to ?? 0, gaps[index]];
    const first = before ? before.at + Number(!keepsBlank) : 0;
    return {
      ...run,
      text: run.text.slice(first, after?.at),
      gaps: run.gaps
        .filter(({ at }) => at > first && at < (after?.at ?? run.text.length))
        .map(({ at, from, to }) => ({ at: at - first, from: from - start, to: to - start })),
      x: run.x + start,
      length: (after?.from ?? run.length) - start,
    };
  });
}

const isLevel = ({ setting }: OpenRun) => setting.dx > 0.99;

/**
 * Some programs paint a line without the letters that its font lacks, and then those from another font: "h c" and "ọ".
 * A gap that holds letters of another run is no blank, and parts its run.
 */
function withRoomForLateLetters(runs: OpenRun[]) {
  const lineOf = ({ y }: OpenRun) => Math.round(y);
  const lines = Map.groupBy(runs.filter(isLevel), lineOf);
  return runs.flatMap((run) => {
    const { x, gaps, setting } = run;
    if (!isLevel(run) || gaps.length === 0) return run;
    const others = [-1, 0, 1]
      .flatMap((pointsLower) => lines.get(lineOf(run) + pointsLower) ?? [])
      .filter((other) => !isSetAlike(other.setting, setting) && other.x < x + run.length);
    const slack = SPACE_GAP * setting.size;
    const isFilled = ({ from, to }: Gap) =>
      others.some((other) =>
        [{ to: 0 }, ...other.gaps].some((word, index) => {
          const end = other.gaps[index]?.from ?? other.length;
          return other.x + word.to >= x + from - slack && other.x + end <= x + to + slack;
        }),
      );
    return cutAt(run, gaps.filter(isFilled), false);
  });
}

/** In a narrow table the texts of two cells are no further apart than two words. */
function partedAtBorders(runs: OpenRun[], rules: readonly Box[]) {
  const uprights = rules.filter(({ x0, x1, y0, y1 }) => y1 - y0 > x1 - x0);
  return runs.flatMap((run) => {
    const { x, y, gaps, setting } = run;
    if (!isLevel(run) || gaps.length === 0) return run;
    const beside = uprights.filter(({ y0, y1 }) => y0 < y - setting.size / 2 && y1 > y);
    const holdsBorder = ({ from, to }: Gap) => beside.some(({ x0, x1 }) => x1 >= x + from && x0 <= x + to);
    return cutAt(run, gaps.filter(holdsBorder), true);
  });
}

/** By how many quarters, clockwise, most of the text is turned: a wide table is often laid on its side. */
function dominantTurn(runs: OpenRun[]) {
  const chars = [0, 0, 0, 0];
  for (const { text, setting } of runs) {
    const quarters = Math.round(Math.atan2(setting.dy, setting.dx) / (Math.PI / 2));
    chars[setting.font.vertical ? 0 : (quarters + 4) % 4]! += text.length;
  }
  return chars.indexOf(Math.max(...chars));
}

export const viewportAsRead = (page: PDFPageProxy, turn: number) =>
  page.getViewport({ scale: 1, rotation: page.rotate - 90 * turn });

function gatherRuns(page: PDFPageProxy, operators: Operator[], turn: number) {
  const viewport = viewportAsRead(page, turn);
  const runs: OpenRun[] = [];
  // The number of a decision may be stamped over the dots that were printed for it.
  const isStamped = operators.some(({ name }) => name === "beginAnnotation");
  const isDot = (text: string) => isStamped && /[.…]$/.test(text);
  let afterSpace = false;
  let stroke = "";

  forEachGlyph(page, operators, matrixOf(viewport.transform), (unicode, x, y, width, setting) => {
    if (unicode === NEGATING_STROKE && runs.at(-1)?.text.at(-1) !== "=") {
      stroke = unicode;
      return;
    }
    const text = (unicode.length === 1 && unicode < "\u0300" ? unicode : unicode.replace(INVISIBLE, "")) + stroke;
    stroke = "";
    if (text.trim() === "") {
      afterSpace ||= text !== "";
      return;
    }
    if (!(x + width >= 0 && x <= viewport.width && y >= 0 && y <= viewport.height)) return;
    const run = runs.at(-1);
    let space = "";
    if (run) {
      const { dx, dy, size } = run.setting;
      const along = (x - run.x) * dx + (y - run.y) * dy;
      const shift = Math.abs((y - run.y) * dx - (x - run.x) * dy) / size;
      const gap = (along - run.length) / size;
      // A tone mark belongs to the letter before it, whichever font had it and wherever above the letter it is put.
      const isItsMark = text >= "\u0300" && /^\p{Mn}/u.test(text) && Math.abs(gap) < 1 && shift < 1;
      const isNear = gap >= -MAX_STEP_BACK && gap <= MAX_GAP && shift <= MAX_BASELINE_SHIFT;
      if (isNear && !isItsMark && gap > (afterSpace ? SQUEEZED_SPACE : SPACE_GAP)) space = " ";
      if (isItsMark || (isNear && isSetAlike(run.setting, setting) && isDot(run.text) === isDot(text))) {
        if (space) run.gaps.push({ at: run.text.length, from: run.length, to: along });
        run.text += space + text;
        run.length = Math.max(run.length, along + width);
        afterSpace = false;
        return;
      }
    }
    runs.push({ text: (afterSpace ? space : "") + text, gaps: [], x, y, length: width, setting });
    afterSpace = false;
  });
  return runs;
}

/** The runs stand on the page as one would hold it to read them, and so do the rules that `rulesOf` finds. */
export function readTextRuns(page: PDFPageProxy, operators: Operator[], rulesOf: (turn: number) => Box[]) {
  const asShown = gatherRuns(page, operators, 0);
  const turn = dominantTurn(asShown);
  const runs = withoutOverprints(turn === 0 ? asShown : gatherRuns(page, operators, turn));
  const rules = runs.length > 0 ? rulesOf(turn) : [];
  return { runs: partedAtBorders(withRoomForLateLetters(runs), rules).map(finish), turn, rules };
}
