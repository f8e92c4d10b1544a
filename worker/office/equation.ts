/**
 * Writes the equations of Word and PowerPoint as TeX. Their letters alone would lie: a half is not "12". Greek letters
 * and signs stay the characters that they are, which people, search and the formula renderer all read.
 */
import { childElements, childrenNamed, firstChildNamed, isOn, type MaybeNode, textOf, type XmlNode } from "./xml.ts";

const FUNCTION_NAME =
  /^(arc(sin|cos|tan)|(sin|cos|tan|cot)h?|sec|csc|exp|log|ln|lg|lim|min|max|sup|inf|det|dim|deg|gcd|ker|arg)$/;

const ESCAPES: Record<string, string> = {
  "\\": "\\backslash ",
  "^": "\\wedge ",
  "~": "\\sim ",
  "−": "-",
  "∆": "Δ",
  "∙": "⋅",
};

const ALPHABETS: Record<string, string> = { "double-struck": "\\mathbb", script: "\\mathcal", fraktur: "\\mathfrak" };

const LARGE_OPERATORS: Record<string, string> = {
  "∫": "\\int",
  "∬": "\\iint",
  "∭": "\\iiint",
  "∮": "\\oint",
  "∯": "\\oiint",
  "∑": "\\sum",
  "∏": "\\prod",
  "∐": "\\coprod",
  "⋃": "\\bigcup",
  "⋂": "\\bigcap",
  "⋁": "\\bigvee",
  "⋀": "\\bigwedge",
};

/** By the combining character that names the accent. */
const ACCENTS: Record<string, string> = {
  "\u0300": "\\grave",
  "\u0301": "\\acute",
  "\u0302": "\\widehat",
  "\u0303": "\\widetilde",
  "\u0304": "\\overline",
  "\u0305": "\\overline",
  "\u0306": "\\breve",
  "\u0307": "\\dot",
  "\u0308": "\\ddot",
  "\u030C": "\\check",
  "\u20D1": "\\overrightarrow",
  "\u20D6": "\\overleftarrow",
  "\u20D7": "\\overrightarrow",
  "\u20E1": "\\overleftrightarrow",
};

const FENCES: Record<string, string> = {
  ...Object.fromEntries([..."()[]|/⌊⌋⌈⌉"].map((fence) => [fence, fence])),
  "": ".",
  "{": "\\{",
  "}": "\\}",
  "‖": "\\|",
  "⟨": "\\langle ",
  "⟩": "\\rangle ",
  "\u2329": "\\langle ",
  "\u232A": "\\rangle ",
};

/** PowerPoint stores the italic and bold letters of a formula as characters of their own. */
const STYLED_LETTERS = /[\u{1D400}-\u{1D49B}\u{1D6A8}-\u{1D7D7}ℎⅆⅇⅈ]/gu;
/** Word's invisible operators, and the brackets by which it groups what was typed. */
const INVISIBLE = /[\u200B\u2061-\u2064〖〗]/g;
/** Stretches of words, and what lies between them. Words with a Vietnamese letter are text, whose blanks count. */
const WORDS = /[\p{sc=Latin}\s]+|[^\p{sc=Latin}\s]+/gu;
const VIETNAMESE_LETTER = /(?![a-zA-Z])\p{sc=Latin}/u;

const asText = (text: string) => `\\text{${text.replace(/[{}#$%&_]/g, "\\$&").replace(/[\\^~]/g, " ")}}`;
const asMath = (text: string) =>
  text.replace(/\s+/g, " ").replace(/[{}#$%&_\\^~−∆∙]/g, (char) => ESCAPES[char] ?? `\\${char}`);

const property = (node: XmlNode, name: string) => firstChildNamed(node, `${node.name}Pr`, name);
const setting = (node: XmlNode, name: string) => property(node, name)?.attrs["m:val"];

function runToTex(run: XmlNode, aligned: boolean) {
  const text = [...childrenNamed(run, "m:t"), ...childrenNamed(run, "w:t")]
    .map(textOf)
    .join("")
    .normalize("NFC")
    .replace(STYLED_LETTERS, (letter) => letter.normalize("NFKC"))
    .replace(INVISIBLE, "");
  if (FUNCTION_NAME.test(text.trim())) return `\\${text.trim()}`;
  if (text.trim() !== "" && isOn(property(run, "m:nor"), "m:val")) return asText(text);
  // In a column of equations an ampersand is no sign: it marks where they are aligned.
  const pieces = (aligned ? text.replaceAll("&", "") : text).match(WORDS) ?? [];
  const tex = pieces.map((piece) => (VIETNAMESE_LETTER.test(piece) ? asText(piece) : asMath(piece))).join("");
  const alphabet = ALPHABETS[setting(run, "m:scr") ?? ""];
  return alphabet ? tex.replace(/(?<![\\a-zA-Z])[A-Z]+/g, (letters) => `${alphabet}{${letters}}`) : tex;
}

const contentOf = (node: MaybeNode, aligned = false): string =>
  childElements(node)
    .map((child) => (child.name === "m:r" ? runToTex(child, aligned) : elementToTex(child)))
    // A blank keeps the next letter out of a command's name.
    .map((tex) => tex.replace(/\\[a-zA-Z]+$/, "$& "))
    .join("")
    .trim();

/** In TeX a prime is raised already. */
const script = (mark: "_" | "^", tex: string) => (mark === "^" && /^'+$/.test(tex) ? tex : tex && `${mark}{${tex}}`);

/** A script belongs to one token; what is longer, or has a script already, is made one by braces. */
const asToken = (tex: string) => (/^([^']|\d+|\\[a-z]+)$/u.test(tex) ? tex : `{${tex}}`);

/** Rows one under another; a row that opens with "[" must not be read as the length of the gap before it. */
const stacked = (rows: string[]) => rows.map((row) => row.replace(/^\[/, "{[}")).join(" \\\\ ");

function fractionToTex(type: string | undefined, above: string, below: string) {
  return type === "noBar" ? `{${above} \\atop ${below}}` : `\\frac{${above}}{${below}}`;
}

function fencesToTex(node: XmlNode) {
  const [open, close] = [setting(node, "m:begChr") ?? "(", setting(node, "m:endChr") ?? ")"];
  const inside = childrenNamed(node, "m:e")
    .map((part) => contentOf(part))
    .join(asMath(setting(node, "m:sepChr") ?? "|"));
  const isTall = /\\(frac|begin|atop|sum|prod|i+nt)/.test(inside);
  return isTall && FENCES[open] && FENCES[close]
    ? `\\left${FENCES[open]}${inside}\\right${FENCES[close]}`
    : `${asMath(open)}${inside}${asMath(close)}`;
}

function groupToTex(sign: string, onTop: boolean, base: string) {
  if (sign === "⏟" || sign === "⏞") return `\\${onTop ? "over" : "under"}brace{${base}}`;
  return `\\${onTop ? "over" : "under"}set{${asMath(sign)}}{${base}}`;
}

function elementToTex(node: XmlNode): string {
  const part = (name: string) => contentOf(firstChildNamed(node, name));
  const scripts = () => script("_", part("m:sub")) + script("^", part("m:sup"));
  switch (node.name) {
    case "m:f":
      return fractionToTex(setting(node, "m:type"), part("m:num"), part("m:den"));
    case "m:sSub":
    case "m:sSup":
    case "m:sSubSup":
      return asToken(part("m:e")) + scripts();
    case "m:sPre":
      return `{}${scripts()}${part("m:e")}`;
    case "m:rad": {
      const degree = part("m:deg");
      return `\\sqrt${degree && `[${degree}]`}{${part("m:e")}}`;
    }
    case "m:nary": {
      const sign = setting(node, "m:chr") ?? "∫";
      return `${LARGE_OPERATORS[sign] ?? asMath(sign)}${scripts()} ${part("m:e")}`;
    }
    case "m:d":
      return fencesToTex(node);
    case "m:func":
      return `${part("m:fName")} ${part("m:e")}`;
    case "m:limLow": {
      const base = part("m:e");
      return /^\\[a-z]+$/.test(base) ? base + script("_", part("m:lim")) : `\\underset{${part("m:lim")}}{${base}}`;
    }
    case "m:limUpp":
      return `\\overset{${part("m:lim")}}{${part("m:e")}}`;
    case "m:acc": {
      const accent = setting(node, "m:chr") ?? "\u0302";
      return ACCENTS[accent] ? `${ACCENTS[accent]}{${part("m:e")}}` : groupToTex(accent, true, part("m:e"));
    }
    case "m:bar":
      return `\\${setting(node, "m:pos") === "top" ? "over" : "under"}line{${part("m:e")}}`;
    case "m:groupChr":
      return groupToTex(setting(node, "m:chr") ?? "⏟", setting(node, "m:pos") === "top", part("m:e"));
    case "m:borderBox":
      return `\\boxed{${part("m:e")}}`;
    case "m:m": {
      const cellsOf = (row: XmlNode) => childrenNamed(row, "m:e").map((cell) => contentOf(cell));
      const rows = childrenNamed(node, "m:mr").map((row) => cellsOf(row).join(" & "));
      return `\\begin{matrix}${stacked(rows)}\\end{matrix}`;
    }
    case "m:eqArr":
      return `\\begin{array}{l}${stacked(childrenNamed(node, "m:e").map((row) => contentOf(row, true)))}\\end{array}`;
    case "w:del":
    case "w:moveFrom":
      return "";
    default:
      // Boxes, tracked insertions and whatever has no form in TeX give their content; properties have none.
      return contentOf(node);
  }
}

export const isEquation = ({ name }: XmlNode) => name === "m:oMath" || name === "m:oMathPara" || name === "a14:m";

/** Between dollar signs; the equations of a display each on a line. An empty equation gives nothing. */
export function equationText(node: XmlNode): string {
  const lines = childElements(node).filter(isEquation);
  if (node.name !== "m:oMath" && lines.length > 0) return lines.map(equationText).filter(Boolean).join("\n");
  const tex = contentOf(node);
  return tex && `$${tex}$`;
}

/** Two dollar signs in a row would open a display. */
export const equationAfter = (before: string | undefined, node: XmlNode) =>
  (before?.endsWith("$") ? " " : "") + equationText(node);
