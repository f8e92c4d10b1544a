/** A Word table as a grid of texts. Whatever a cell holds, other tables and text boxes too, becomes lines of its text. */
import type { ReadCell } from "../../read-page.ts";
import { joinTexts } from "../stretches.ts";
import { childElements, descendantsNamed, firstChildNamed, isOn, type XmlNode } from "../xml.ts";
import type { EmbeddedObject } from "./embedded.ts";
import { type ParagraphContent, readParagraph } from "./paragraph.ts";
import { intValue, type Styles, styleOf } from "./styles.ts";

/** Content controls and custom markup may stand around paragraphs, tables, rows and cells. */
export const isBlockWrapper = ({ name }: XmlNode) =>
  name === "w:sdt" || name === "w:sdtContent" || name === "w:customXml";

const unwrapped = (parent: XmlNode, name: string): XmlNode[] =>
  childElements(parent).flatMap((child) =>
    child.name === name ? child : isBlockWrapper(child) ? unwrapped(child, name) : [],
  );

/** Far more columns than Word can show; only a damaged file names a greater span. */
const MAX_SPAN = 256;
const columnsOf = (node: XmlNode, ...path: string[]) => Math.min(Math.max(intValue(node, ...path) ?? 0, 0), MAX_SPAN);

/** Every paragraph at any depth, each followed by those of its text boxes. */
const paragraphsIn = (container: XmlNode, styles: Styles): ParagraphContent[] =>
  descendantsNamed(container, "w:p").flatMap((paragraph) => {
    const content = readParagraph(paragraph, styleOf(styles, paragraph), styles);
    return [content, ...content.boxes.flatMap((box) => paragraphsIn(box, styles))];
  });

/** `diagrams` has the texts of each diagram, by the relationship of its data. */
export function readTable(table: XmlNode, styles: Styles, diagrams: Map<string, string[]>) {
  const cells: ReadCell[] = [];
  const figures: EmbeddedObject[] = [];
  const notes: string[] = [];
  let unread = false;

  function linesOf(object: EmbeddedObject) {
    if (object.kind === "figure") {
      figures.push(object);
      return [];
    }
    const texts = object.kind === "diagram" ? diagrams.get(object.dm) : undefined;
    if (texts?.length) return texts;
    unread = true;
    // A formula's placeholder stands in its paragraph already.
    return object.kind === "formula" ? [] : [object.text];
  }

  function readCell(cell: XmlNode) {
    const paragraphs = paragraphsIn(cell, styles);
    notes.push(...paragraphs.flatMap((paragraph) => paragraph.notes));
    const lines = paragraphs.flatMap((paragraph) => [
      paragraph,
      ...paragraph.embedded.flatMap(linesOf).map((text) => ({ text })),
    ]);
    return { ...joinTexts(lines, "\n"), font: paragraphs.find(({ text }) => text)?.font ?? "" };
  }

  /** By column: the cell that a vertical merge would continue. */
  const above: ReadCell[] = [];
  unwrapped(table, "w:tr").forEach((tableRow, row) => {
    const header = isOn(firstChildNamed(tableRow, "w:trPr", "w:tblHeader"));
    // A row may leave its first columns out; its cells must still stand under their headings.
    let col = columnsOf(tableRow, "w:trPr", "w:gridBefore");
    for (const tableCell of unwrapped(tableRow, "w:tc")) {
      const colSpan = columnsOf(tableCell, "w:tcPr", "w:gridSpan") || 1;
      const merge = firstChildNamed(tableCell, "w:tcPr", "w:vMerge");
      const continued = merge && (merge.attrs["w:val"] ?? "continue") === "continue" ? above[col] : undefined;
      if (continued) continued.rowSpan = row - continued.row + 1;
      else {
        const cell = { row, col, rowSpan: 1, colSpan, header, ...readCell(tableCell) };
        cells.push(cell);
        for (let covered = col; covered < col + colSpan; covered++) above[covered] = cell;
      }
      col += colSpan;
    }
  });
  return { cells, figures, notes, unread };
}
