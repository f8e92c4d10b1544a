/** How wide texts and formulas will be printed, known without a browser. Widths are in ems of the text around them. */
import { splitTextMath } from "#core/artifact/math-spans.ts";
import { sum } from "#core/base/lists.ts";
import { type TypesetNode, typesetTree } from "./typeset.ts";

/** The signs of a face by their width in hundredths, rounded up. Accents take no room, but the horn of ư and ơ does. */
const glyphTable = (signs: Record<number, string>) =>
  new Map(Object.entries(signs).flatMap(([width, all]) => [...all].map((sign) => [sign, Number(width) / 100])));

const FACES = {
  "Noto Serif": glyphTable({
    ...{ 8: "\u031b", 26: " \u00a0',.", 28: "`‘’·", 32: "-/:;\\iıjl", 36: "!()J[]t", 40: "If°²³", 44: '"{}' },
    ...{ 48: "?_rs“”", 52: "*cz–", 56: "#$+0123456789<=>S^aeg|~×", 60: "FPZkovxy", 64: "CELTYbdhpquđ" },
    ...{ 68: "BRVXn", 72: "AGKU", 76: "&DNOQĐ", 80: "H", 88: "w", 92: "%@", 96: "Mm", 108: "W" },
  }),
  "Times New Roman": glyphTable({
    ...{ 8: "\u031b", 25: " \u00a0'|,.", 28: "/:;\\ijlt·", 34: "!()-I[]`fr‘’²³", 40: "Js°", 45: '"?acez“”' },
    ...{ 50: "#$*0123456789_bdghknopquvxyđ–^{}", 57: "+<=>FPS~×", 62: "ELTZ", 67: "BCR" },
    ...{ 73: "ADGHKNOQUVXYwĐ", 78: "&m", 84: "%", 92: "@M", 95: "W" },
  }),
};
export type Face = keyof typeof FACES;

/** Bold letters are at most about so much wider; bold digits are not. */
const BOLD_WIDENING = 1.13;

export function textWidth(text: string, face: Face, bold = false) {
  let width = 0;
  for (const sign of text.normalize("NFD")) {
    const plain = FACES[face].get(sign) ?? (/\p{M}/u.test(sign) ? 0 : 1);
    width += bold && sign > "@" ? plain * BOLD_WIDENING : plain;
  }
  return width;
}

/** As `document.css` has them: the size of a formula, that of the words in it, and a letter of its program text. */
const FORMULA_SIZE = 1.1;
const WORDS_SIZE = 0.92;
const TYPEWRITER_WIDTH = 0.6;

/** The typesetter's eleven sizes, which its classes name from 1. */
const SIZES = [0.5, 0.6, 0.7, 0.8, 0.9, 1, 1.2, 1.44, 1.728, 2.074, 2.488];

/** The room that its stylesheet gives to a class. */
const CLASS_ROOM: Record<string, number> = {
  nulldelimiter: 0.12,
  "x-arrow-pad": 1,
  boxpad: 0.6,
  "katex-root": -0.27,
  "cancel-pad": 0.4,
  "cancel-lap": -0.4,
};
const WITHOUT_WIDTH = ["rlap", "llap", "clap", "accent-body", "vlist-s"];

const ems = (length: string | undefined) => (length?.endsWith("em") ? Number.parseFloat(length) : 0);

const letterWidths = new Map<string, number>();

function letterWidth(letter: string, variant: string) {
  const tex = `\\${variant}{${letter}}`;
  if (!letterWidths.has(tex)) letterWidths.set(tex, nodeWidth(typesetTree(tex, false), false));
  return letterWidths.get(tex)!;
}

/** Of the signs that the typesetter has joined into one text, it remembers the width of the first only. */
function signsWidth({ text = "", width = 0, classes = [] }: TypesetNode, inWords: boolean) {
  if (classes.includes("texttt")) return text.length * TYPEWRITER_WIDTH;
  if (inWords) return WORDS_SIZE * textWidth(text, "Noto Serif", classes.includes("textbf"));
  if (text.length === 1 && width > 0) return width;
  const variant = classes.find((name) => /^math(?:normal|bf|it|tt|sf|bb|cal)$/.test(name)) ?? "mathrm";
  const isKnown = (sign: string) => text.length > 1 && /[\dA-Za-z./]/.test(sign);
  return sum([...text].map((sign) => (isKnown(sign) ? letterWidth(sign, variant) : textWidth(sign, "Noto Serif"))));
}

function sizeChange(classes: string[]) {
  const [from, to] = [/^reset-size(\d+)$/, /^size(\d+)$/].map((name) => {
    const number = classes.map((each) => name.exec(each)?.[1]).find(Boolean);
    return SIZES[Number(number) - 1];
  });
  return from && to ? to / from : 1;
}

/** Boxes stand in a row, except in a "vlist", which stacks them, and in the table of rows around it. */
function nodeWidth(node: TypesetNode, inWords: boolean): number {
  const { classes = [], style = {}, children = [] } = node;
  if (classes.some((name) => WITHOUT_WIDTH.includes(name))) return 0;
  const widths = children.map((child) => nodeWidth(child, inWords || classes.includes("text")));
  const stacked = classes.includes("vlist") || classes.includes("vlist-t");
  const content = node.text
    ? signsWidth(node, inWords) + (node.italic ?? 0)
    : stacked
      ? Math.max(0, ...widths)
      : sum(widths);
  const around = [style.marginLeft, style.marginRight, style.paddingLeft, style.borderRightWidth].map(ems);
  const box = Math.max(content, ems(style.minWidth), ems(style.width)) + sum(around);
  return (box + sum(classes.map((name) => CLASS_ROOM[name] ?? 0))) * sizeChange(classes);
}

/** Every code of an exam has the same formulas. */
const measured = new Map<string, number | null>();
const MAX_MEASURED = 5000;

/** Set in one line; null when the formula cannot be read. */
export function formulaWidth(tex: string, display = false) {
  const key = `${display} ${tex}`;
  if (!measured.has(key)) {
    if (measured.size >= MAX_MEASURED) measured.clear();
    try {
      measured.set(key, FORMULA_SIZE * nodeWidth(typesetTree(tex, display), false));
    } catch {
      // It is printed as it was typed, and wraps like any text.
      measured.set(key, null);
    }
  }
  return measured.get(key) ?? null;
}

/** Of a text with formulas; one of several lines has no width. */
export const lineWidth = (text: string, face: Face) =>
  sum(
    splitTextMath(text).map((run) => {
      if (run.kind === "text") return run.text.includes("\n") ? Infinity : textWidth(run.text, face);
      if (run.display || run.tex.includes("\n")) return Infinity;
      return formulaWidth(run.tex) ?? textWidth(`$${run.tex}$`, face);
    }),
  );
