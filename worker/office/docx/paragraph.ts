/** The content of one Word paragraph: its text as it reads with tracked changes accepted, and what hangs on it. */

import { encodingOfFont } from "../../text/legacy-conversion.ts";
import { isSymbolFont, mapSymbolText, symbolChar } from "../../text/symbol-fonts.ts";
import { lookOfRuns, type StyledText } from "../content.ts";
import { equationAfter, isEquation } from "../equation.ts";
import { exact, type Run, textOfRuns } from "../stretches.ts";
import {
  childElements,
  descendantsNamed,
  firstChildNamed,
  pickAlternateContent,
  textOf,
  type XmlNode,
} from "../xml.ts";
import { type EmbeddedObject, readEmbedded } from "./embedded.ts";
import { intValue, type ResolvedStyle, readRunProperties, type Styles, styleChain, textValue } from "./styles.ts";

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
  // The "ư" of TCVN3 has the code of the soft hyphen, and Word stores it as one.
  ["w:softHyphen", "\u00ad"],
]);
const SHIFTS = new Map<string, Run["shift"]>([
  ["superscript", "raised"],
  ["subscript", "lowered"],
]);
/** A note is named by its `docxPath`: one of these and its id. */
const NOTE_PREFIXES = new Map([
  ["w:footnoteReference", "fn"],
  ["w:endnoteReference", "en"],
]);

/** Word takes a run's ASCII characters from one font and the higher ones from another. Either may be a symbol font. */
function runFormat(run: XmlNode, style: ResolvedStyle, styles: Styles) {
  const properties = firstChildNamed(run, "w:rPr");
  const own = readRunProperties(properties);
  const characterStyles = styleChain(styles, textValue(properties, "w:rStyle"));
  const inheritedFont = characterStyles.find(({ font }) => font)?.font ?? style.font;
  const { font = inheritedFont, bold = style.bold, size = style.size } = own;
  const { "w:ascii": ascii, "w:hAnsi": high } = firstChildNamed(properties, "w:rFonts")?.attrs ?? {};
  const highFont = high ?? (ascii === undefined ? font : style.font);
  const letterFonts = [high ?? ascii ?? inheritedFont, ascii ?? inheritedFont];
  return {
    font,
    bold,
    size,
    symbols: isSymbolFont(highFont) ? ("all" as const) : ("ascii" as const),
    letterFont: isSymbolFont(font) ? null : (letterFonts.find(encodingOfFont) ?? letterFonts[0]!),
    shift: SHIFTS.get([own, ...characterStyles].find(({ vertAlign }) => vertAlign)?.vertAlign ?? ""),
    position: intValue(properties, "w:position") ?? 0,
  };
}

export function readParagraph(paragraph: XmlNode, style: ResolvedStyle, styles: Styles) {
  const pieces: Run[] = [];
  const runs: (StyledText & { size: number })[] = [];
  const embedded: EmbeddedObject[] = [];
  const boxes: XmlNode[] = [];
  const notes: string[] = [];
  let sizeOnLine = 0;

  const append = (piece: Run) => piece.text && pieces.push(piece);

  /** Visits the children, and of alternate content those of the branch that counts. */
  function walk(parent: XmlNode, visit: (child: XmlNode) => void) {
    const measure = () => pieces.length + embedded.length + boxes.length + notes.length;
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
    for (const object of found.embedded) if (object.kind === "formula") append(exact(object.text));
  }

  function addRun(run: XmlNode) {
    const { font, bold, size, symbols, letterFont, position, ...format } = runFormat(run, style, styles);
    // Small type that was moved off the line by hand is a script too.
    const isMoved = position !== 0 && size < sizeOnLine;
    const shift = format.shift ?? (isMoved ? (position > 0 ? "raised" : "lowered") : undefined);
    if (!shift) sizeOnLine = size;
    const first = pieces.length;
    walk(run, (piece) => {
      const { name, attrs } = piece;
      if (name === "w:t") append({ text: mapSymbolText(textOf(piece), font, symbols), font: letterFont, shift });
      else if (name === "w:sym") {
        const symbol = symbolChar(attrs["w:font"] ?? font, Number.parseInt(attrs["w:char"] ?? "", 16));
        append({ ...exact(symbol ?? "\uFFFD"), shift });
      } else if (DRAWINGS.has(name)) addDrawing(piece);
      else if (NOTE_PREFIXES.has(name)) notes.push(`${NOTE_PREFIXES.get(name)}${attrs["w:id"]}`);
      else append({ text: CHARACTERS.get(name) ?? "", font: letterFont, shift });
    });
    const text = pieces
      .slice(first)
      .map((piece) => piece.text)
      .join("");
    if (text) runs.push({ text, font, bold, size });
  }

  function addEquation(equation: XmlNode) {
    append(exact(equationAfter(pieces.at(-1)?.text, equation)));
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
  const mostlyPlain = runs.reduce((more, { text, bold }) => more + (bold ? -text.length : text.length), 0) > 0;
  return { ...textOfRuns(pieces), ...lookOfRuns(runs), mostlyPlain, size, embedded, boxes, notes };
}
export type ParagraphContent = ReturnType<typeof readParagraph>;
