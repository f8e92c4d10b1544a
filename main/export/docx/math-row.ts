/**
 * Gives a row of a formula its structure. TeX knows a row only as one sign after the other; Office Math wants to be told
 * which brackets belong together, what carries an index, and what a function or an integral applies to.
 */
import { dashToComma } from "#core/base/plain-text.ts";
import { escapeXml } from "../xml.ts";

export type Atom =
  /** Text. Its `style` is the content of its run properties. */
  | { kind: "letters" | "space"; text: string; style: string }
  | { kind: "operator" | "bracket"; text: string }
  /** Finished Office Math; a "relation" is an arrow or another sign with something set over or under it. */
  | { kind: "operand" | "relation"; xml: string }
  /** Indices that have not found their base yet. An absent one is empty. */
  | { kind: "scripts"; sub: string; sup: string }
  /** A sum or an integral that has not found its operand yet. */
  | { kind: "nary"; sign: string; sub: string; sup: string; stacked: boolean }
  /** Stands between a function's name and its argument. */
  | { kind: "apply" };

type Scripts = { sub: string; sup: string };

export const element = (name: string, ...content: string[]) => `<m:${name}>${content.join("")}</m:${name}>`;
export const property = (name: string, value: string | number) => `<m:${name} m:val="${escapeXml(String(value))}"/>`;

export const UPRIGHT = property("sty", "p");
/**
 * Upright and not to be interpreted. Word draws it like any upright text. LibreOffice parses what is not so marked,
 * sets it in italics, and shows an error sign for an operator that lacks an operand.
 */
export const LITERAL = `<m:lit/>${UPRIGHT}`;

const ommlRun = (text: string, style: string) =>
  element("r", style && element("rPr", style), `<m:t xml:space="preserve">${escapeXml(dashToComma(text))}</m:t>`);

/** A finished formula that ends in `marks`, set as ordinary text. */
export const punctuatedMath = (xml: string, marks: string) =>
  marks ? xml.replace(/(?=<\/m:oMath>$)/, ommlRun(marks, "<m:nor/>")) : xml;

/** A finished formula in type of so many half-points. */
export const sizedMath = (xml: string, size: number) =>
  xml.replaceAll(
    "<m:t ",
    `<w:rPr><w:rFonts w:ascii="Cambria Math" w:hAnsi="Cambria Math"/><w:sz w:val="${size}"/></w:rPr><m:t `,
  );

/** A place in a structure. An empty one would be drawn as a box that asks to be filled, so it gets a zero-width space. */
export const slot = (name: string, xml: string) => element(name, xml || ommlRun("\u200b", LITERAL));

export const literal = (text: string): Atom => ({ kind: "letters", text, style: LITERAL });
export const operand = (xml: string): Atom => ({ kind: "operand", xml });

const isOperand = (atom: Atom | undefined) => atom?.kind === "letters" || atom?.kind === "operand";

/** Brackets that grow with what they hold; an empty text leaves that side open. */
export const delimited = (open: string, xml: string, close: string) =>
  element("d", element("dPr", property("begChr", asFence(open)), property("endChr", asFence(close))), slot("e", xml));

/** The typesetter writes bars as the relations "divides" and "parallel", which do not grow. */
const asFence = (sign: string) => sign.replace("∣", "|").replace("∥", "‖");

export function ommlScripts(base: string, { sub, sup }: Scripts) {
  if (!sub && !sup) return base;
  const name = `s${sub && "Sub"}${sup && "Sup"}`;
  return element(name, slot("e", base), sub && slot("sub", sub), sup && slot("sup", sup));
}

/** What may close each opening bracket. Round and square ones mix, as in the interval [0; 1). */
const CLOSERS: Record<string, string> = { "(": ")]", "[": ")]", "{": "}", "⟨": "⟩", "⌊": "⌋", "⌈": "⌉" };
export const BARS = ["∣", "∥"];
export const BRACKETS = [...Object.keys(CLOSERS), ...Object.values(CLOSERS).flatMap((signs) => [...signs])];

/** Each pair of brackets becomes one operand; a bracket without a partner stays a character. */
function pairBrackets(atoms: Atom[]) {
  const row: Atom[] = [];
  const open: { sign: string; at: number }[] = [];

  /** A bar closes after an operand; a bracket looks past bars that stay single, as in P(A | B). */
  function partnerOf(sign: string) {
    const last = open.at(-1);
    if (BARS.includes(sign)) {
      const closes = last?.sign === sign && last.at < row.length - 1 && row.at(-1)?.kind !== "operator";
      return closes ? last : undefined;
    }
    const bracket = open.findLast((entry) => !BARS.includes(entry.sign));
    return bracket && CLOSERS[bracket.sign]!.includes(sign) ? bracket : undefined;
  }

  for (const [index, atom] of atoms.entries()) {
    if (atom.kind !== "bracket") {
      row.push(atom);
      continue;
    }
    const partner = partnerOf(atom.text);
    if (partner) {
      open.length = open.indexOf(partner);
      const inside = row.splice(partner.at).slice(1);
      row.push(operand(delimited(partner.sign, bindRow(inside), atom.text)));
      continue;
    }
    // A bar with indices is the one at which an integral is evaluated.
    const opens = BARS.includes(atom.text) ? atoms[index + 1]?.kind !== "scripts" : atom.text in CLOSERS;
    if (opens) open.push({ sign: atom.text, at: row.length });
    row.push(literal(atom.text));
  }
  return row;
}

/** Indices belong to the operand before them; after an operator or at the start, as for a nuclide, to the one after. */
function attachScripts(atoms: Atom[]) {
  const row: Atom[] = [];
  for (let index = 0; index < atoms.length; index += 1) {
    const atom = atoms[index]!;
    if (atom.kind !== "scripts") {
      row.push(atom);
    } else if (isOperand(row.at(-1))) {
      row.push(operand(ommlScripts(writeRow([row.pop()!]), atom)));
    } else if (isOperand(atoms[index + 1])) {
      index += 1;
      const base = writeRow([atoms[index]!]);
      row.push(operand(element("sPre", slot("sub", atom.sub), slot("sup", atom.sup), slot("e", base))));
    } else {
      row.push(operand(ommlScripts("", atom)));
    }
  }
  return row;
}

/** Signs that join the factors of one term. */
const PRODUCT_SIGNS = ["⋅", "×", "/", "∗"];

/** How many atoms at the start of a row make one term, with its sign. */
function termLength(row: Atom[]) {
  const end = row.findIndex((atom, index) => {
    if (atom.kind !== "operator") return atom.kind === "relation";
    return !PRODUCT_SIGNS.includes(atom.text) && !(index === 0 && SIGNS.includes(atom.text));
  });
  return end < 0 ? row.length : end;
}

function nary({ sign, sub, sup, stacked }: Extract<Atom, { kind: "nary" }>, xml: string) {
  const properties = [
    property("chr", sign),
    property("limLoc", stacked ? "undOvr" : "subSup"),
    sub ? "" : property("subHide", 1),
    sup ? "" : property("supHide", 1),
  ];
  return element("nary", element("naryPr", ...properties), element("sub", sub), element("sup", sup), slot("e", xml));
}

/** A function takes the operand after it, a sum or an integral the whole term. From the right, since they nest. */
function bindOperands(atoms: Atom[]) {
  const left = [...atoms];
  const row: Atom[] = [];
  for (let atom = left.pop(); atom; atom = left.pop()) {
    if (atom.kind === "nary") {
      row.unshift(operand(nary(atom, writeRow(row.splice(0, termLength(row))))));
    } else if (atom.kind !== "apply") {
      row.unshift(atom);
    } else if (isOperand(left.at(-1)) && isOperand(row[0])) {
      const name = element("fName", writeRow([left.pop()!]));
      row.unshift(operand(element("func", name, element("e", writeRow([row.shift()!])))));
    }
  }
  return row;
}

/** Operators that need no operand on their left. */
const SIGNS = ["+", "−", "±", "∓"];

/** An operator is one only between its operands; the minus of an ion's charge, or a leading "=", is a character. */
function hasOperands(row: Atom[], index: number, text: string): boolean {
  const [before, after] = [row[index - 1], row[index + 1]];
  if (!SIGNS.includes(text) && (!before || before.kind === "operator")) return false;
  // LibreOffice would lift a leading sign into the numerator.
  if (!before && after?.kind === "operand" && after.xml.startsWith("<m:f>")) return false;
  if (after?.kind !== "operator") return after !== undefined;
  return SIGNS.includes(after.text) && hasOperands(row, index + 1, after.text);
}

/** LibreOffice sets literal text flush left, over or under a fraction's bar too: a number must not count as such. */
const styleOf = ({ text, style }: { text: string; style: string }) =>
  style === LITERAL && /^\d+(?:[.,]\d+)?$/.test(text) ? UPRIGHT : style;

/** Writes a row in which everything is bound. Literal text that stands together becomes one run, as in 0,5 or NaOH. */
function writeRow(row: Atom[]) {
  const pieces: ({ text: string; style: string } | { xml: string })[] = [];
  for (const [index, atom] of row.entries()) {
    const last = pieces.at(-1);
    if ("xml" in atom) pieces.push(atom);
    else if (atom.kind === "operator") {
      pieces.push({ text: atom.text, style: hasOperands(row, index, atom.text) ? UPRIGHT : LITERAL });
    } else if ("style" in atom) {
      if (atom.style === LITERAL && last && "style" in last && last.style === LITERAL) last.text += atom.text;
      else pieces.push({ text: atom.text, style: atom.style });
    }
  }
  return pieces.map((piece) => ("xml" in piece ? piece.xml : ommlRun(piece.text, styleOf(piece)))).join("");
}

/** What `\not` puts after a sign. */
export const STROKE = "\u0338";

/** A run of its own: in one with a number, LibreOffice may draw the stroke through the number. */
export const struck = (sign: string) => operand(ommlRun(sign, LITERAL));

/** Before a sign that is a group, as that of divisibility is, the stroke stands alone: it belongs on that sign. */
function strikeThrough(atoms: Atom[]) {
  const row: Atom[] = [];
  let isStruck = false;
  for (const atom of atoms) {
    if ("text" in atom && atom.text === STROKE) isStruck = true;
    else if (!isStruck || atom.kind === "space") row.push(atom);
    else {
      row.push(...("text" in atom ? [struck((atom.text + STROKE).normalize())] : [literal(STROKE), atom]));
      isStruck = false;
    }
  }
  return row;
}

const bindRow = (atoms: Atom[]) => writeRow(bindOperands(attachScripts(atoms)));

/** The Office Math of a row; empty when nothing in it shows. */
export const arrangeRow = (atoms: Atom[]) => bindRow(pairBrackets(strikeThrough(atoms)));
