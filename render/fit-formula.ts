/** Brings a formula into the room of its line: it breaks at its operators, and what cannot break is made smaller. */
import type { PrintInline } from "#core/artifact/print-document.ts";
import { formulaWidth } from "./widths.ts";

export type Formula = Extract<PrintInline, { t: "math" }>;

/** A command, a number, a relation typed as two signs, blanks, or one sign. */
const TOKEN = /\\(?:[A-Za-z]+|.)|\d+(?:[.,]\d+)*|[=-]>|[<>]=|\s+|./gsu;

const OPENS = /^(?:\{|\\left|\\begin)$/;
const CLOSES = /^(?:\}|\\right|\\end)$/;
const BRACKET_DEPTH: Record<string, number> = { "(": 1, "[": 1, "\\{": 1, ")": -1, "]": -1, "\\}": -1 };

const RELATION =
  /^(?:[=-]>|[<>]=|[=<>≤≥≠≈⇒⇔→]|\\(?:[lg]eq?(?:slant)?|neq?|approx|equiv|sim|to|iff|implies|x?(?:[Ll]ong)?(?:[Ll]eft)?[Rr]ightarrow))$/;
const SEPARATOR = /^(?:[,;]|\\q?quad|\\\\)$/;
const SUM = /^(?:[-+−±]|\\(?:pm|mp|cup|cap|setminus))$/;
const PRODUCT = /^(?:[:×·]|\\(?:cdot|times|div))$/;
/** What follows one of these belongs to it. */
const BINDS = /^(?:[_^([]|\\(?:not|middle|[Bb]igg?[lrm]?))$/;
/** These hold for all that follows them, so each piece must say them again. */
const SWITCH = /^\\(?:(?:display|text)style|rm|bf|it|small|large|Large)$/;
/** These reach over the whole formula. */
const UNBREAKABLE = /\\(?:over|atop|choose|tag|color)\b/;

/** The tokens of a formula, a group as one. */
function topLevel(tex: string) {
  const tokens: string[] = [];
  let depth = 0;
  for (const token of tex.match(TOKEN) ?? []) {
    const isArgument = token === "{" && /^\\(?:ce|text)$/.test(tokens.at(-1) ?? "");
    if (depth > 0 || isArgument || tokens.at(-1)?.endsWith("\\right")) tokens[tokens.length - 1] += token;
    else tokens.push(token);
    depth += Number(OPENS.test(token)) - Number(CLOSES.test(token));
  }
  return tokens;
}

/** Before an operator or after a comma of a reaction; between words, but not between the groups of a number. */
const PARTINGS: Record<string, RegExp> = {
  ce: /(?<= )(?=[+=] |->|<=>|<->)|(?<=, )/,
  text: /(?<= )(?=\D)|(?<=\D )/,
};

/** A part may not end inside a group, a formula or the label of an arrow. */
function isClosed(part: string) {
  const count = (sign: string) => part.split(sign).length - 1;
  return count("{") === count("}") && count("[") === count("]") && count("$") % 2 === 0;
}

/** The typesetter keeps a reaction or a sentence in one box: it becomes one for each substance, or each word. */
function opened(token: string) {
  const [, command = "", inside] = /^\\(ce|text)\{(.*)\}$/s.exec(token) ?? [];
  if (!inside) return [token];
  const parts: string[] = [];
  for (const part of inside.split(PARTINGS[command]!)) {
    parts.push(parts.length === 0 || isClosed(parts.at(-1)!) ? part : parts.pop() + part);
  }
  return parts.map((part) => `\\${command}{${part}}`);
}

/** A stretch that stays in one line. `cost` is how badly a break before it reads, from 0. */
type Term = { tex: string; cost: number; switches: string };

const endsLine = ({ tex }: Term) => tex.trimEnd().endsWith("\\\\");

const COST_IN_BRACKETS = 3;

function breakCost(token: string, previous: string) {
  if (!previous || [BINDS, RELATION, SUM, PRODUCT].some((kind) => kind.test(previous))) return null;
  if (SEPARATOR.test(token)) return null;
  if (SEPARATOR.test(previous) || RELATION.test(token) || token === "\\not" || /^\\ce\{(?:<=>|<->|->)/.test(token))
    return 0;
  if (SUM.test(token) || (/^\\(?:ce|text)\{/.test(token) && previous.endsWith(" }"))) return 1;
  const isNextFactor = /^(?:\(|\\left\()/.test(token) && previous.endsWith(")");
  return PRODUCT.test(token) || isNextFactor ? 2 : null;
}

function termsOf(tex: string) {
  const terms: Term[] = [{ tex: "", cost: 0, switches: "" }];
  let [previous, switches, brackets] = ["", "", 0];
  for (const token of topLevel(tex).flatMap(opened)) {
    const isBlank = token.trim() === "";
    const cost = isBlank ? null : breakCost(token, previous);
    if (cost !== null) terms.push({ tex: "", cost: cost + (brackets > 0 ? COST_IN_BRACKETS : 0), switches });
    terms.at(-1)!.tex += token;
    if (SWITCH.test(token)) switches += `${token} `;
    else if (!isBlank) previous = token;
    brackets = Math.max(0, brackets + (BRACKET_DEPTH[token] ?? 0));
  }
  return terms;
}

/** The empty group keeps a leading minus an operator, with its room. */
function texOf(terms: Term[]) {
  const { switches, cost } = terms[0]!;
  return switches + (cost > 0 ? "{}" : "") + terms.map((term) => term.tex).join("");
}

/** Lines that `fits` accepts, where there are such: a stretch is broken at dearer places only if it is too wide alone. */
function linesOf(terms: Term[], fits: (terms: Term[]) => boolean): Term[][] {
  if (terms.length === 1 || fits(terms)) return [terms];
  const cheapest = Math.min(...terms.slice(1).map(({ cost }) => cost));
  const stretches: Term[][] = [];
  for (const [at, term] of terms.entries()) {
    if (at === 0 || term.cost === cheapest) stretches.push([]);
    stretches.at(-1)!.push(term);
  }
  const lines: Term[][] = [];
  for (const stretch of stretches) {
    const longer = [...(lines.at(-1) ?? []), ...stretch];
    if (lines.length > 0 && fits(longer)) lines[lines.length - 1] = longer;
    else if (lines.length === 1 && !fits(stretch)) lines.splice(0, 1, ...joinedHead(lines[0]!, stretch, fits));
    else lines.push(...linesOf(stretch, fits));
  }
  return lines;
}

/** "S" does not stand alone above "= 1 + 2 + …" when that must break anyway. */
function joinedHead(head: Term[], stretch: Term[], fits: (terms: Term[]) => boolean) {
  if (stretch.length === 1 || !fits([...head, stretch[0]!])) return [head, ...linesOf(stretch, fits)];
  const first = { ...head[0]!, tex: [...head, stretch[0]!].map(({ tex }) => tex).join("") };
  return linesOf([first, ...stretch.slice(1)], fits);
}

/** A formula is rearranged rather than set smaller than this: not every reader of Word files heeds its size. */
const MILD_SCALE = 0.85;
/** The share of a line that a name such as "S" may take in front of what must be rearranged. */
const HEAD_SHARE = 1 / 5;

/** What opens a group, what it holds, and what closes it. */
const IN_BRACES = /^(\{)(.*)(\})$/s;
const IN_BRACKETS = /^(\\left\s*(?:\\[A-Za-z]+|\\?.))(.*)(\\right.+)$/s;
const FOLDS_ITS_ARGUMENTS = /^\\(?:[dt]?frac|sqrt)$/;

/** Before a single bond of a chain, but not in a branch or in the label of an arrow. */
const BEFORE_BOND = /(?<=[A-Za-z\d)\]])(?=-[A-Z[])(?![^(]*\)|[^[]*\])/;

/** A molecule that is too wide for `room` goes on in the next line with a bond. */
function chainLines(tex: string, room: number, widthOf: (tex: string) => number) {
  const [, before, chain, after] = /^(\{\}|)\\ce\{([^{}$]+)\}(\s*(?:\\text\{.*\})?)$/.exec(tex) ?? [];
  if (!chain) return [tex];
  const links = chain.split(BEFORE_BOND).map((link) => ({ tex: `\\ce{${link}}`, cost: 0, switches: "" }));
  links[0]!.tex = before + links[0]!.tex;
  links.at(-1)!.tex += after;
  return linesOf(links, (terms) => widthOf(texOf(terms)) <= room).map(texOf);
}

/** A numerator, a radicand or a bracket that is too wide for `room` is written in several lines, one above the other. */
function folded(tex: string, room: number, widthOf: (tex: string) => number): string {
  const excess = widthOf(tex) - room;
  if (excess <= 0) return tex;
  let command = "";
  const fold = (token: string) => {
    const [, open, inside, close] = IN_BRACES.exec(token) ?? IN_BRACKETS.exec(token) ?? [];
    if (!inside && token.trim()) command = token;
    if (!inside || (open === "{" && !FOLDS_ITS_ARGUMENTS.test(command))) return token;
    const left = Math.max(widthOf(inside) - excess, room / 2);
    const fits = (terms: Term[]) => widthOf(texOf(terms)) <= left;
    const lines = linesOf(termsOf(inside), fits).map((line) => folded(texOf(line), left, widthOf));
    return `${open} ${lines.length > 1 ? `\\begin{gathered}${lines.join(" \\\\ ")}\\end{gathered}` : lines[0]}${close}`;
  };
  return topLevel(tex).map(fold).join("");
}

const ALIGNED = /^\\begin\{(aligned|align\*?|gathered|gather\*?|split)\}((?:(?!\\end\{\1\}).)*)\\end\{\1\}(.*)$/s;

/** The rows of a calculation that is set as one block, without the marks at which they were aligned. */
function rowsOf(tex: string) {
  const [, , inside, after] = ALIGNED.exec(tex) ?? [];
  if (!inside) return [];
  const rows = [""];
  for (const token of topLevel(inside.replace(/(?<=\\\\)\[[\d.]+[a-z]{2}\]/g, ""))) {
    if (token === "\\\\") rows.push("");
    else rows[rows.length - 1] += token === "&" ? " " : token;
  }
  return rows.filter((row) => row.trim()).map((row, at, { length }) => (at < length - 1 ? row : row + after).trim());
}

/** A reaction is often set upright as a whole; said as a switch, that can break. */
function ungrouped(tex: string) {
  const [command, group, ...rest] = topLevel(tex);
  const isWhole =
    command === "\\mathrm" && group?.startsWith("{") && rest.every((token) => /^(?:\s|\\text\{)/.test(token));
  return isWhole ? `\\rm ${group!.slice(1, -1)}${rest.join("")}` : tex;
}

/** No sign of TeX is printed wider: a formula that is short enough need not be measured. */
const WIDEST_SIGN = 1.5;
/** Among words a formula is cut finer than it must be, so that its first piece can fill the line that has begun. */
const INLINE_SHARE = 1 / 3;

/** For what the estimate misses, and for the full stop after a formula. */
const SLACK = 0.98;
const PUNCTUATION_ROOM = 0.25;

export const usableRoom = (room: number) => Math.max(1, room * SLACK - PUNCTUATION_ROOM);
export const roomFor = (width: number) => (width + PUNCTUATION_ROOM) / SLACK;

/** The formula itself when it fits into `room` ems; else its pieces. */
export function fitFormula(formula: Formula, room: number): Formula[] {
  const { tex, display } = formula;
  if (tex.length * WIDEST_SIGN <= room) return [formula];
  const widthOf = (piece: string) => formulaWidth(piece, display) ?? 0;
  const isReadable = (piece: string) => formulaWidth(piece, display) !== null;
  const usable = usableRoom(room);
  if (widthOf(tex) <= usable) return [formula];

  const isFarTooWide = (piece: string) => widthOf(piece) * MILD_SCALE > usable;
  const rows = isFarTooWide(tex) ? rowsOf(tex) : [];
  if (rows.length > 0 && rows.every(isReadable))
    return rows.flatMap((row) => fitFormula({ t: "math", tex: row, display: true }, room));

  const limit = display ? usable : usable * INLINE_SHARE;
  const fits = (terms: Term[]) => !terms.slice(0, -1).some(endsLine) && widthOf(texOf(terms)) <= limit;
  const lines = UNBREAKABLE.test(tex) ? [tex] : linesOf(termsOf(ungrouped(tex)), fits).map(texOf);
  const [head = "", next = ""] = lines;
  if (widthOf(head) <= usable * HEAD_SHARE && widthOf(next) > usable && !head.includes("\\\\"))
    lines.splice(0, 2, head + next);
  const pieces = lines.flatMap((line) => (isFarTooWide(line) ? chainLines(line, usable, widthOf) : line));
  return (pieces.every(isReadable) ? pieces : [tex]).map((line) => {
    const piece = [isFarTooWide(line) ? folded(line, usable, widthOf) : line, line].find(isReadable)!;
    const scale = Math.floor((100 * usable) / widthOf(piece)) / 100;
    return { ...formula, tex: piece, ...(scale < 1 && { scale: Math.max(0.01, scale) }) };
  });
}
