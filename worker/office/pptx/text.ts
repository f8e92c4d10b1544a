/** The text of a shape or table cell on a slide. */
import { clamp } from "#core/base/numbers.ts";
import type { ReadBlock, ReadCell } from "../../read-page.ts";
import { mapSymbolText } from "../../text/symbol-fonts.ts";
import { blockOf, lookOfRuns, type StyledText } from "../content.ts";
import { equationAfter, isEquation } from "../equation.ts";
import { exact, joinTexts, type Run, textOfRuns } from "../stretches.ts";
import {
  childElements,
  childrenNamed,
  firstChildNamed,
  intAttribute,
  type MaybeNode,
  pickAlternateContent,
  textOf,
  type XmlNode,
} from "../xml.ts";

function readRun(run: XmlNode) {
  const properties = firstChildNamed(run, "a:rPr");
  const typeface = (name: string) => firstChildNamed(properties, name)?.attrs.typeface;
  const font = typeface("a:latin") ?? "";
  const baseline = Number.parseFloat(properties?.attrs.baseline ?? "");
  const shift = baseline > 0 ? "raised" : baseline < 0 ? "lowered" : undefined;
  // The codes of a symbol font stand in the private-use area, among the letters.
  const pieces = textOf(firstChildNamed(run, "a:t") ?? run)
    .split(/([\uF020-\uF0FF]+)/)
    .map(
      (text, at): Run =>
        at % 2 ? { ...exact(mapSymbolText(text, typeface("a:sym") ?? font)), shift } : { text, font, shift },
    )
    .filter(({ text }) => text);
  return { text: pieces.map(({ text }) => text).join(""), font, bold: properties?.attrs.b === "1", pieces };
}

function readSlideParagraph(paragraph: XmlNode) {
  const pieces: Run[] = [];
  const runs: StyledText[] = [];
  function walk(parent: XmlNode) {
    for (const child of childElements(parent)) {
      if (child.name === "a:r" || child.name === "a:fld") {
        const run = readRun(child);
        if (run.text) runs.push(run);
        pieces.push(...run.pieces);
      } else if (child.name === "a:br") pieces.push(exact("\n"));
      else if (isEquation(child)) pieces.push(exact(equationAfter(pieces.at(-1)?.text, child)));
      else if (child.name === "mc:AlternateContent")
        pickAlternateContent(child, walk, () => pieces.filter(({ text }) => text).length);
    }
  }
  walk(paragraph);
  return { ...textOfRuns(pieces), ...lookOfRuns(runs) };
}

/** A block for each paragraph with text. In a `bulleted` body they are list items unless they say otherwise. */
export function readTextBody(body: MaybeNode, { title = false, bulleted = false } = {}): ReadBlock[] {
  return childrenNamed(body, "a:p").flatMap((paragraph) => {
    const { text, ...look } = readSlideParagraph(paragraph);
    if (!text) return [];
    if (title) return blockOf("heading", text, { ...look, headingLevel: 1 });
    const says = (name: string) => firstChildNamed(paragraph, "a:pPr", name) !== undefined;
    const isItem = says("a:buChar") || says("a:buAutoNum") || (bulleted && !says("a:buNone"));
    return blockOf(isItem ? "list_item" : "paragraph", text, look);
  });
}

/** Every row has an element for each column; those that a merged cell covers say so. No span leaves the table. */
export function readSlideTable(table: XmlNode): ReadCell[] {
  const hasHeader = ["1", "true"].includes(firstChildNamed(table, "a:tblPr")?.attrs.firstRow ?? "");
  return childrenNamed(table, "a:tr").flatMap((tableRow, row, rows) =>
    childrenNamed(tableRow, "a:tc").flatMap((cell, col, columns) => {
      if (cell.attrs.hMerge === "1" || cell.attrs.vMerge === "1") return [];
      const span = (name: string, room: number) => clamp(intAttribute(cell, name) ?? 1, 1, room);
      const lines = readTextBody(firstChildNamed(cell, "a:txBody"));
      return {
        row,
        col,
        rowSpan: span("rowSpan", rows.length - row),
        colSpan: span("gridSpan", columns.length - col),
        ...joinTexts(lines, "\n"),
        header: hasHeader && row === 0,
        font: lines[0]?.font ?? "",
      };
    }),
  );
}
