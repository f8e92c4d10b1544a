/** The text of a shape or table cell on a slide. */
import { clamp } from "#core/base/numbers.ts";
import type { ReadBlock, ReadCell } from "../../read-page.ts";
import { mapSymbolText } from "../../text/symbol-fonts.ts";
import { blockOf, lookOfRuns, type StyledText } from "../content.ts";
import { appendEquation, isEquation } from "../equation.ts";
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

function readRun(run: XmlNode): StyledText {
  const properties = firstChildNamed(run, "a:rPr");
  const typeface = (name: string) => firstChildNamed(properties, name)?.attrs.typeface;
  const font = typeface("a:latin") ?? "";
  const text = mapSymbolText(textOf(firstChildNamed(run, "a:t") ?? run), typeface("a:sym") ?? font);
  return { text, font, bold: properties?.attrs.b === "1" };
}

function readSlideParagraph(paragraph: XmlNode) {
  let text = "";
  const runs: StyledText[] = [];
  function walk(parent: XmlNode) {
    for (const child of childElements(parent)) {
      if (child.name === "a:r" || child.name === "a:fld") {
        const run = readRun(child);
        if (run.text) runs.push(run);
        text += run.text;
      } else if (child.name === "a:br") text += "\n";
      else if (isEquation(child)) text = appendEquation(text, child);
      else if (child.name === "mc:AlternateContent") pickAlternateContent(child, walk, () => text.length);
    }
  }
  walk(paragraph);
  return { text: text.trim(), ...lookOfRuns(runs) };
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
        text: lines.map(({ text }) => text).join("\n"),
        header: hasHeader && row === 0,
        font: lines[0]?.font ?? "",
      };
    }),
  );
}
