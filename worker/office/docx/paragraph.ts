/** The content of one Word paragraph: its text as it reads with tracked changes accepted, and what hangs on it. */
import { isSymbolFont, mapSymbolText, symbolChar } from "../../text/symbol-fonts.ts";
import { lookOfRuns, type StyledText } from "../content.ts";
import { appendEquation, isEquation } from "../equation.ts";
import {
  childElements,
  descendantsNamed,
  firstChildNamed,
  pickAlternateContent,
  textOf,
  type XmlNode,
} from "../xml.ts";
import { type EmbeddedObject, readEmbedded } from "./embedded.ts";
import { type ResolvedStyle, readRunProperties } from "./styles.ts";

/** What stands in any other element, such as deleted text and text that was moved away, is left out. */
const WRAPPERS = new Set(
  ["hyperlink", "ins", "moveTo", "smartTag", "fldSimple", "sdt", "sdtContent", "customXml", "dir", "bdo"].map(
    (name) => `w:${name}`,
  ),
);
const DRAWINGS = new Set(["w:drawing", "w:pict", "w:object"]);
const CHARACTERS = new Map([
  ["w:tab", "\t"],
  ["w:br", "\n"],
  ["w:cr", "\n"],
  ["w:noBreakHyphen", "-"],
]);
/** A note is named by its `docxPath`: one of these and its id. */
const NOTE_PREFIXES = new Map([
  ["w:footnoteReference", "fn"],
  ["w:endnoteReference", "en"],
]);

/** Word takes a run's ASCII characters from one font and the higher ones from another. Either may be a symbol font. */
function runFormat(run: XmlNode, style: ResolvedStyle) {
  const properties = firstChildNamed(run, "w:rPr");
  const { font = style.font, bold = style.bold, size = style.size } = readRunProperties(properties);
  const { "w:ascii": ascii, "w:hAnsi": high } = firstChildNamed(properties, "w:rFonts")?.attrs ?? {};
  const highFont = high ?? (ascii === undefined ? font : style.font);
  return { font, bold, size, symbols: isSymbolFont(highFont) ? ("all" as const) : ("ascii" as const) };
}

export function readParagraph(paragraph: XmlNode, style: ResolvedStyle) {
  let text = "";
  const runs: (StyledText & { size: number })[] = [];
  const embedded: EmbeddedObject[] = [];
  const boxes: XmlNode[] = [];
  const notes: string[] = [];

  /** Visits the children, and of alternate content those of the branch that counts. */
  function walk(parent: XmlNode, visit: (child: XmlNode) => void) {
    const measure = () => text.length + embedded.length + boxes.length + notes.length;
    for (const child of childElements(parent)) {
      if (child.name === "mc:AlternateContent") pickAlternateContent(child, (branch) => walk(branch, visit), measure);
      else visit(child);
    }
  }

  function addDrawing(drawing: XmlNode) {
    const found = readEmbedded(drawing);
    embedded.push(...found.embedded);
    boxes.push(...found.boxes);
    // A formula is a word of its sentence too.
    for (const object of found.embedded) if (object.kind === "formula") text += object.text;
  }

  function addRun(run: XmlNode) {
    const { font, bold, size, symbols } = runFormat(run, style);
    const before = text;
    text = "";
    walk(run, (piece) => {
      const { name, attrs } = piece;
      if (name === "w:t") text += mapSymbolText(textOf(piece), font, symbols);
      else if (name === "w:sym") {
        text += symbolChar(attrs["w:font"] ?? font, Number.parseInt(attrs["w:char"] ?? "", 16)) ?? "\uFFFD";
      } else if (DRAWINGS.has(name)) addDrawing(piece);
      else if (NOTE_PREFIXES.has(name)) notes.push(`${NOTE_PREFIXES.get(name)}${attrs["w:id"]}`);
      else text += CHARACTERS.get(name) ?? "";
    });
    if (text) runs.push({ text, font, bold, size });
    text = before + text;
  }

  function addEquation(equation: XmlNode) {
    text = appendEquation(text, equation);
    // An object of an equation editor may have been pasted into it.
    descendantsNamed(equation, "w:object").forEach(addDrawing);
  }

  function add(child: XmlNode) {
    if (child.name === "w:r") addRun(child);
    else if (isEquation(child)) addEquation(child);
    else if (WRAPPERS.has(child.name)) walk(child, add);
  }
  walk(paragraph, add);

  const size = runs.reduce((largest, run) => Math.max(largest, run.size), 0);
  return { text: text.trim(), ...lookOfRuns(runs), size, embedded, boxes, notes };
}
export type ParagraphContent = ReturnType<typeof readParagraph>;
