/** Brings a formula into the room of its line: it breaks at its operators, and what cannot break is made smaller. */
import type { PrintInline } from "#core/artifact/print-document.ts";
import { operatorsIn } from "./typeset.ts";
import { formulaWidth } from "./widths.ts";

export type Formula = Extract<PrintInline, { t: "math" }>;

/** No sign of TeX is printed wider: a formula that is short enough need not be measured. */
const WIDEST_SIGN = 1.5;
/** Among words a formula is cut finer than it must be, so that its first piece can fill the line that has begun. */
const INLINE_SHARE = 1 / 3;

/** For what the estimate misses, and for the full stop after a formula. */
const SLACK = 0.98;
const PUNCTUATION_ROOM = 0.25;

export const usableRoom = (room: number) => Math.max(1, room * SLACK - PUNCTUATION_ROOM);
export const roomFor = (width: number) => (width + PUNCTUATION_ROOM) / SLACK;

/** The typesetter keeps a reaction in one box: it becomes one for each substance. */
const opened = (tex: string) =>
  tex.replace(/\\ce\{[^{}]*\}/g, (reaction) => reaction.replace(/ \+ (?![^[]*\])/g, "} + \\ce{"));

/** The formula itself when it fits into `room` ems; else its pieces. */
export function fitFormula(formula: Formula, room: number): Formula[] {
  const { tex, display } = formula;
  if (tex.length * WIDEST_SIGN <= room) return [formula];
  const widthOf = (piece: string) => formulaWidth(piece, display) ?? 0;
  const usable = usableRoom(room);
  if (widthOf(tex) <= usable) return [formula];

  const limit = display ? usable : usable * INLINE_SHARE;
  const source = opened(tex);
  const places = operatorsIn(source);
  const pieces = [source.slice(0, places[0])];
  for (const [at, place] of places.entries()) {
    const term = source.slice(place, places[at + 1]);
    const longer = pieces.at(-1) + term;
    if (widthOf(longer) <= limit) pieces[pieces.length - 1] = longer;
    // After an empty group, a minus stays an operator with its room.
    else pieces.push(`{}${term}`);
  }
  const isReadable = pieces.every((piece) => formulaWidth(piece, display) !== null);
  return (isReadable ? pieces : [tex]).map((piece) => {
    const scale = Math.floor((100 * usable) / widthOf(piece)) / 100;
    return { ...formula, tex: piece, ...(scale < 1 && { scale: Math.max(0.01, scale) }) };
  });
}
