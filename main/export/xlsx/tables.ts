/** Cuts a file that the assistant wrote into the tables of a workbook, and names their sheets. */
import { truncateText } from "#core/base/plain-text.ts";
import { type FileBlock, readFileBlocks } from "#render/file/blocks.ts";
import { stripInvalidXml } from "../xml.ts";
import { plainCellText } from "./cells.ts";

export interface SheetTable {
  /** The heading above the table, and the first paragraph between them. */
  title: string | null;
  note: string | null;
  /** The first is the header. */
  rows: string[][];
}

function linesOf(block: FileBlock) {
  if ("lines" in block) return block.lines;
  if (block.kind === "item") return [`${block.mark} ${block.text}`];
  return "text" in block && block.text ? [block.text] : [];
}

/** At least one: a file without a table becomes one column of its lines. */
export function fileSheetTables(markdown: string): SheetTable[] {
  const blocks = readFileBlocks(markdown);
  const tables: SheetTable[] = [];
  let title: string | null = null;
  let note: string | null = null;
  for (const block of blocks) {
    if (block.kind === "para") note ??= block.lines.join(" ");
    if (block.kind === "heading") title = block.text;
    if (block.kind === "table") tables.push({ title, note, rows: block.rows });
    if (block.kind === "heading" || block.kind === "table") note = null;
  }
  return tables.length > 0
    ? tables
    : [{ title: null, note: null, rows: blocks.flatMap(linesOf).map((line) => [line]) }];
}

/** Excel counts UTF-16 units, and takes no apostrophe at either end of a name. */
const MAX_SHEET_NAME = 31;
const cutName = (name: string, length: number) =>
  truncateText(name.replace(/^[' ]+/, ""), length).replace(/[' ]+$/, "");

/** A title without what a sheet's name may not hold; possibly empty. */
export const asSheetName = (title: string, length = MAX_SHEET_NAME) =>
  cutName(stripInvalidXml(title).replace(/[\\/?*[\]:\s]+/g, " "), length);

/** A name for each table; no two differ only in letter case. */
export function sheetNames(tables: SheetTable[]) {
  const taken = new Set<string>();
  return tables.map(({ title }, at) => {
    const base = asSheetName(plainCellText(title ?? "")) || `Trang ${at + 1}`;
    let name = base;
    for (let copy = 2; taken.has(name.toLowerCase()); copy += 1) {
      const suffix = ` (${copy})`;
      name = cutName(base, MAX_SHEET_NAME - suffix.length) + suffix;
    }
    taken.add(name.toLowerCase());
    return name;
  });
}
