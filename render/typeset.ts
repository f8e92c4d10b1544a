/** The TeX typesetter of paper, slides and screen, with the chemistry commands that the prompts promise. */
import katex, { type KatexOptions } from "katex";
import "katex/contrib/mhchem";

/** How documents set their formulas. School books draw a vector's arrow over the whole name. */
export const TEX_OPTIONS = {
  throwOnError: true,
  output: "html",
  trust: false,
  strict: "ignore",
  macros: { "\\vec": "\\overrightarrow{#1}" },
} as const satisfies KatexOptions;

/**
 * The typesetter would build "ế" from an "e" and two accents that do not sit where Vietnamese has them. As macros for
 * their own code points the letters stay whole.
 */
const WHOLE_LETTERS = Object.fromEntries(
  [..."aăâeêioôơuưyAĂÂEÊIOÔƠUƯY"]
    .flatMap((vowel) =>
      ["", "\u0300", "\u0301", "\u0303", "\u0309", "\u0323"].map((tone) => (vowel + tone).normalize()),
    )
    .filter((letter) => letter > "z")
    .map((letter) => [letter, `\\@char{${letter.codePointAt(0)}}`]),
);

/** The typesetter writes a formula's own definitions into the macro table, so each formula gets a copy. */
const optionsFor = (display: boolean, options: KatexOptions): KatexOptions => ({
  ...options,
  displayMode: display,
  macros: { ...WHOLE_LETTERS, ...options.macros },
});

/** "Is not divisible by", in the ways that it is written. */
const STRUCK_DOTS = /\\(?:not|cancel)(?:\s|\\[,;! ])*(?:\\vdots|⋮|\{\s*(?:\\vdots|⋮)\s*\})/g;
/** The typesetter's stroke is made for a sign as wide as "=": it would miss the dots and strike the number after them. */
const NOT_DIVISIBLE = String.raw`\html@mathml{\mathrel{\mkern3mu\vdots\mathllap{\diagup\mkern-5.5mu}\mkern3mu}}{\,\not\vdots\,}`;

/** A sign in braces is no relation, and the stroke would stand beside it. */
const STRUCK_GROUP = /\\not\s*\{\s*(\\[A-Za-z]+|[=<>])\s*\}/g;

const sourceOf = (tex: string) =>
  tex
    .normalize()
    .replace(STRUCK_GROUP, "\\not$1 ")
    .replace(STRUCK_DOTS, () => NOT_DIVISIBLE);

/** The typesetter takes the dot from an "i" with an accent, and the accent then stands beside it. */
const DOTLESS_I = /\u0131([\u0300-\u0308])/g;

/** The markup of one formula; throws when it cannot be read. */
export const typeset = (tex: string, display: boolean, options: KatexOptions = TEX_OPTIONS) =>
  katex
    .renderToString(sourceOf(tex), optionsFor(display, options))
    .replace(DOTLESS_I, (_, accent) => `i${accent}`.normalize());

const BETWEEN_OPERANDS = /(?<=<\/span>)(?=<span class="katex-base">)/g;

/**
 * A formula among words. The stylesheets forbid a break at its ends, where a full stop or the rest of a word may touch
 * it, and with that every break: the places after its operators are named again.
 */
export function typesetInText(tex: string, display: boolean, options?: KatexOptions) {
  const html = typeset(tex, display, options);
  return display ? html : html.replace(BETWEEN_OPERANDS, "<wbr>");
}

/** An element of a formula's markup, or a text in it with its measures in ems. */
export interface TypesetNode {
  classes?: string[];
  style?: Partial<Record<string, string>>;
  children?: TypesetNode[];
  text?: string;
  width?: number;
  italic?: number;
}

/** What the typesetter reads: an operator, a bracket or any other part of a formula, and where that begins. */
interface ParsedNode {
  type: string;
  family?: string;
  loc?: { start: number; lexer: { input: string } };
}

/** The typesetter offers these, but its types do not. */
const trees = katex as unknown as {
  __parse(tex: string, options: KatexOptions): ParsedNode[];
  __renderToHTMLTree(tex: string, options: KatexOptions): TypesetNode;
};

/** What `typeset` writes, before it is written. */
export const typesetTree = (tex: string, display: boolean) =>
  trees.__renderToHTMLTree(sourceOf(tex), optionsFor(display, TEX_OPTIONS));

/** Where the operators begin that stand between two operands, outside all groups and brackets. */
export function operatorsIn(tex: string) {
  const places: number[] = [];
  let [depth, isAfterOperand] = [0, false];
  for (const { type, family = "", loc } of trees.__parse(tex, optionsFor(true, TEX_OPTIONS))) {
    if (type === "kern" || type === "spacing") continue;
    const isOperator = family === "rel" || family === "bin";
    // A sign that a macro stands for has its place in the macro.
    if (isOperator && isAfterOperand && depth === 0 && loc?.lexer.input === tex) places.push(loc.start);
    depth += Number(family === "open") - Number(family === "close");
    isAfterOperand = family === "close" || !(family || type === "htmlmathml");
  }
  return places;
}
