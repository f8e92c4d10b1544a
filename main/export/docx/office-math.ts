/**
 * Turns TeX into Office Math, so that a formula in a Word file is one that the teacher can edit. The typesetter writes
 * MathML, each element of which becomes atoms of a row. A formula is converted whole or not at all.
 */
import type { KatexOptions } from "katex";
import { typeset } from "#render/typeset.ts";
import {
  type Atom,
  arrangeRow,
  BARS,
  BRACKETS,
  delimited,
  element,
  LITERAL,
  literal,
  ommlScripts,
  operand,
  property,
  STROKE,
  slot,
  struck,
  UPRIGHT,
} from "./math-row.ts";
import { elementChildren, elementText, hasElements, type MathElement, MathmlError, mathmlTokenize } from "./mathml.ts";

export type OfficeMath = { ok: true; xml: string } | { ok: false };

const MATHML_OPTIONS: KatexOptions = { output: "mathml", throwOnError: true, strict: "ignore", trust: false };

/** Office Math names an accent by its combining mark. */
const ACCENT_COMBINING: Record<string, string> = {
  "^": "\u0302",
  ˆ: "\u0302",
  "~": "\u0303",
  "˜": "\u0303",
  ˉ: "\u0305",
  "¯": "\u0305",
  "‾": "\u0305",
  "˙": "\u0307",
  "¨": "\u0308",
  ˇ: "\u030c",
  "˘": "\u0306",
  ˊ: "\u0301",
  "´": "\u0301",
  ˋ: "\u0300",
  "`": "\u0300",
  "→": "\u20d7",
  "←": "\u20d6",
};

const INTEGRALS = [..."∫∬∭∮∯∰"];
const BIG_OPERATORS = [...INTEGRALS, ..."∑∏∐⋃⋂⋁⋀⨁⨂"];
/** Functions whose index stands under their name. */
const LIMIT_NAME = /^(?:lim|max|min|sup|inf)/;
const BRACES: Record<string, string[]> = {
  "⏟": [property("chr", "⏟")],
  "⏞": [property("chr", "⏞"), property("pos", "top"), property("vertJc", "bot")],
};
/** What the typesetter calls an operator, and takes no operands. */
const PUNCTUATION = /^[,;.:!?′″‴…⋯]+$/;
/** Primes and the degree sign are raised by their own shape; as an exponent they would be too small to see. */
const RAISED_SIGNS = new Map(Object.entries({ "′": "′", "′′": "″", "∘": "°" }));
/** Not every word processor heeds a run's alphabet, and the rationals must not read as a set called Q. */
const NUMBER_SETS = new Map(Object.entries({ N: "ℕ", Z: "ℤ", Q: "ℚ", R: "ℝ", C: "ℂ" }));
const FUNCTION_APPLICATION = "\u2061";
/** Marks a space of negative width. */
const INVISIBLE_SEPARATOR = "\u2063";

function identifierStyle(text: string, variant: string | undefined) {
  if (variant === "double-struck" || variant === "script") return property("scr", variant) + UPRIGHT;
  if (variant === "bold") return property("sty", "b");
  return variant === "normal" || [...text].length > 1 ? LITERAL : "";
}

function operatorAtom(text: string): Atom {
  if (text === FUNCTION_APPLICATION) return { kind: "apply" };
  if (BRACKETS.includes(text)) return { kind: "bracket", text };
  if (BIG_OPERATORS.includes(text)) {
    return { kind: "nary", sign: text, sub: "", sup: "", stacked: !INTEGRALS.includes(text) };
  }
  return PUNCTUATION.test(text) || /\p{L}/u.test(text) ? literal(text) : { kind: "operator", text };
}

function tokenAtoms(token: MathElement): Atom[] {
  if (hasElements(token)) return rowAtoms(elementChildren(token));
  // LibreOffice would read these two as the end of a text and as an escape; their twins look the same.
  const written = elementText(token).replaceAll('"', "″").replaceAll("\\", "∖");
  // A font would draw the stroke beside its sign.
  const text = written.includes(STROKE) ? written.normalize() : written;
  if (!text || text.includes(INVISIBLE_SEPARATOR)) return [];
  if (!text.trim()) return [{ kind: "space", text, style: LITERAL }];
  // A bar is an identifier in |x| and an operator in "a divides b", unless it was given a size.
  if (BARS.includes(text) && (token.name === "mi" || token.attrs.minsize)) return [{ kind: "bracket", text }];
  if (text !== STROKE && text.includes(STROKE)) return [struck(text)];
  if (token.name === "mo") return [operatorAtom(text)];
  if (token.name !== "mi") return [literal(text)];
  const { mathvariant } = token.attrs;
  const letters = (mathvariant === "double-struck" && NUMBER_SETS.get(text)) || text;
  return [{ kind: "letters", text: letters, style: identifierStyle(text, mathvariant) }];
}

/** Em spaces for a wide gap, a narrow space for a small one. A line break cannot be had, and keeps the lines apart. */
function spaceAtoms({ attrs }: MathElement): Atom[] {
  const ems = attrs.linebreak ? 1 : Number.parseFloat(attrs.width ?? "0");
  if (!(ems > 0)) return [];
  const text = ems < 0.75 ? "\u2005" : "\u2003".repeat(Math.min(Math.round(ems), 20));
  return [{ kind: "space", text, style: LITERAL }];
}

/** The fences of `\left` and `\right` stand at the ends of a row of their own; that of `\middle` has spaces. */
const fenceOf = (candidate: MathElement | undefined) =>
  candidate?.name === "mo" && candidate.attrs.fence === "true" && !candidate.attrs.lspace ? elementText(candidate) : "";

function rowAtoms(elements: MathElement[]): Atom[] {
  const open = fenceOf(elements[0]);
  const inside = open ? elements.slice(1) : [...elements];
  const close = fenceOf(inside.at(-1));
  if (close) inside.pop();
  const atoms = inside.flatMap(atomsOf);
  return open || close ? [operand(delimited(open, arrangeRow(atoms), close))] : atoms;
}

const ommlSequence = (elements: MathElement[]) => arrangeRow(rowAtoms(elements));
const ommlElement = (source: MathElement | undefined) => (source ? arrangeRow(atomsOf(source)) : "");

function exactly(count: 2 | 3, parent: MathElement) {
  const children = elementChildren(parent);
  if (children.length !== count)
    throw new MathmlError(`${parent.name} needs ${count === 2 ? "two" : "three"} children`);
  return children as [MathElement, MathElement, MathElement?];
}

function limits(base: string, under: string, over: string) {
  const upper = over ? element("limUpp", slot("e", base), slot("lim", over)) : base;
  return under ? element("limLow", slot("e", upper), slot("lim", under)) : upper;
}

/** A base with what stands beside it (`stacked` false) or under and over it. */
function decorate(baseElement: MathElement, sub: string, sup: string, stacked: boolean): Atom[] {
  const base = atomsOf(baseElement);
  if (!sub && !sup) return base;
  const only = base.length === 1 ? base[0] : undefined;
  if (only?.kind === "nary") return [{ ...only, sub, sup, stacked: stacked || only.stacked }];
  const isFunction = base.at(-1)?.kind === "apply";
  if (stacked || (isFunction && !sup && LIMIT_NAME.test(elementText(baseElement)))) {
    const xml = limits(arrangeRow(base), sub, sup);
    if (only?.kind === "operator") return [{ kind: "relation", xml }];
    return isFunction ? [operand(xml), { kind: "apply" }] : [operand(xml)];
  }
  // Indices on nothing, on a bracket or on an operator are meant for something that only the row can tell.
  if (base.length === 0 || only?.kind === "bracket" || only?.kind === "operator") {
    return [...base, { kind: "scripts", sub, sup }];
  }
  const scripted = operand(ommlScripts(arrangeRow(base), { sub, sup }));
  return isFunction ? [scripted, { kind: "apply" }] : [scripted];
}

function scriptAtoms(script: MathElement) {
  const [base, first, second] = elementChildren(script);
  if (!base || !first || (script.name === "msubsup" && !second)) {
    throw new MathmlError(`${script.name} without its scripts`);
  }
  const raised = script.name === "msup" && RAISED_SIGNS.get(elementText(first));
  if (raised) return [...atomsOf(base), literal(raised)];
  const [sub, sup] = script.name === "msup" ? [undefined, first] : [first, second];
  return decorate(base, ommlElement(sub), ommlElement(sup), false);
}

function accent(base: MathElement, sign: string) {
  const mark = property("chr", ACCENT_COMBINING[sign] ?? sign);
  return element("acc", element("accPr", mark), slot("e", ommlElement(base)));
}

/** `mover` and `munder`: an accent, a line, a brace, or a limit. */
function markedAtoms(source: MathElement): Atom[] {
  const [base, mark] = exactly(2, source);
  const sign = mark.name === "mo" ? elementText(mark) : "";
  const brace = BRACES[sign];
  if (sign && source.attrs.accent === "true") return [operand(accent(base, sign))];
  if (brace) return [operand(element("groupChr", element("groupChrPr", ...brace), slot("e", ommlElement(base))))];
  if (sign === "‾" && source.attrs.accentunder === "true") {
    return [operand(element("bar", element("barPr", property("pos", "bot")), slot("e", ommlElement(base))))];
  }
  const limit = ommlElement(mark);
  return source.name === "munder" ? decorate(base, limit, "", true) : decorate(base, "", limit, true);
}

function fraction(source: MathElement) {
  const [numerator, denominator] = exactly(2, source);
  const noBar = ["0", "0px", "0em"].includes(source.attrs.linethickness ?? "");
  const properties = noBar ? element("fPr", property("type", "noBar")) : "";
  return element("f", properties, slot("num", ommlElement(numerator)), slot("den", ommlElement(denominator)));
}

function childrenNamed(name: string, parent: MathElement) {
  const children = elementChildren(parent);
  const stranger = children.find((child) => child.name !== name);
  if (stranger) throw new MathmlError(`${stranger.name} in ${parent.name}`);
  return children;
}

function matrix(source: MathElement) {
  const rows = childrenNamed("mtr", source).map((row) =>
    childrenNamed("mtd", row).map((cell) => ommlSequence(elementChildren(cell))),
  );
  const count = Math.max(1, ...rows.map((cells) => cells.length));
  const alignment = source.attrs.columnalign?.startsWith("left") ? "left" : "center";
  const columns = element("mcs", element("mc", element("mcPr", property("count", count), property("mcJc", alignment))));
  const rowXml = (cells: string[]) =>
    element("mr", ...Array.from({ length: count }, (_, column) => slot("e", cells[column] ?? "")));
  return element("m", element("mPr", columns), ...(rows.length > 0 ? rows : [[]]).map(rowXml));
}

function atomsOf(source: MathElement): Atom[] {
  switch (source.name) {
    case "math":
    case "mrow":
    case "mstyle":
    case "mpadded":
      return rowAtoms(elementChildren(source));
    case "semantics":
      return elementChildren(source).slice(0, 1).flatMap(atomsOf);
    case "annotation":
    case "mphantom":
      return [];
    case "mspace":
      return spaceAtoms(source);
    case "mi":
    case "mn":
    case "mo":
    case "mtext":
      return tokenAtoms(source);
    case "msub":
    case "msup":
    case "msubsup":
      return scriptAtoms(source);
    case "mover":
    case "munder":
      return markedAtoms(source);
    case "munderover": {
      const [base, under, over] = exactly(3, source);
      return decorate(base, ommlElement(under), ommlElement(over), true);
    }
    case "mfrac":
      return [operand(fraction(source))];
    case "msqrt": {
      const radicand = slot("e", ommlSequence(elementChildren(source)));
      return [operand(element("rad", element("radPr", property("degHide", 1)), element("deg"), radicand))];
    }
    case "mroot": {
      const [radicand, degree] = exactly(2, source);
      return [operand(element("rad", slot("deg", ommlElement(degree)), slot("e", ommlElement(radicand))))];
    }
    case "mtable":
      return [operand(matrix(source))];
    default:
      throw new MathmlError(source.name);
  }
}

export function mathmlToOmml(mathml: string): OfficeMath {
  try {
    const [math, ...more] = elementChildren(mathmlTokenize(mathml));
    if (math?.name !== "math" || more.length > 0) return { ok: false };
    return { ok: true, xml: slot("oMath", ommlElement(math)) };
  } catch (error) {
    if (error instanceof MathmlError) return { ok: false };
    throw error;
  }
}

function texToMathml(tex: string) {
  try {
    return /<math.*<\/math>/s.exec(typeset(tex, false, MATHML_OPTIONS))?.[0];
  } catch {
    // The typesetter's refusal is an answer, not a fault.
    return undefined;
  }
}

export function texToOmml(tex: string): OfficeMath {
  const mathml = texToMathml(tex);
  return mathml ? mathmlToOmml(mathml) : { ok: false };
}
