/** One table as a worksheet that is ready to fill in and to print: a title, a frozen header, totals, and A4 pages. */
import { sum } from "#core/base/lists.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { codePointLength } from "#core/base/text.ts";
import { isFormula } from "#render/file/formula.ts";
import { awaitsNames, isShortValue, isTotalRow, rectangular } from "#render/file/table.ts";
import { inCapitals } from "#render/nodes.ts";
import { escapeXml, XML_DECLARATION } from "../xml.ts";
import { cellRef, parseCellNumber, plainCellText, rewriteFormula, type SheetLookup, shownText } from "./cells.ts";
import { countedList, SPREADSHEET_NAMESPACE, XlsxCellStyle } from "./styles.ts";
import type { SheetTable } from "./tables.ts";

const MAX_ROWS = 5000;
const MAX_COLUMNS = 50;
/** Excel calls a file with a longer text in one cell damaged. */
const MAX_CELL_TEXT = 32_767;

/** Widths are in characters, heights in points. */
const MIN_WIDTH = 6;
const MAX_WIDTH = 48;
const FORMULA_WIDTH = 9;
const BOLD_LETTER_WIDTH = 1.25;
const NAME_WIDTH = 26;
/** A wider table is printed in landscape. */
const PORTRAIT_WIDTH = 118;
const HEAD_HEIGHT = 36;
const LINE_HEIGHT = 16;
const MAX_HEIGHT = 409;

const FOOTER = '&C&"Times New Roman,Regular"&10Trang &P/&N';

/** A note is only printed under a title. */
function sheetTitleRows(table: SheetTable) {
  const title = plainCellText(table.title ?? "");
  const note = plainCellText(table.note ?? "");
  if (!title) return [];
  const titleRow = { text: inCapitals(title), style: XlsxCellStyle.title, height: 26, letterWidth: 1.6 };
  return note ? [titleRow, { text: note, style: XlsxCellStyle.note, height: 20, letterWidth: 1 }] : [titleRow];
}

/** How many rows stand above the header: title, note, and an empty one. */
export function tableHeadOffset(table: SheetTable) {
  const { length } = sheetTitleRows(table);
  return length > 0 ? length + 1 : 0;
}

/** A header may wrap once, but never inside a word. */
function columnWidth(header: string, body: string[], shown: (text: string) => string) {
  const longestWord = Math.max(...header.split(/\s+/).map(codePointLength));
  const headerNeed = Math.ceil(Math.max(longestWord, Math.ceil(codePointLength(header) / 2)) * BOLD_LETTER_WIDTH + 3);
  const needs = body.map((text) => Math.ceil(codePointLength(shown(text)) * 1.15) + 3);
  const least = awaitsNames(header, body) ? NAME_WIDTH : body.some(isFormula) ? FORMULA_WIDTH : MIN_WIDTH;
  return Math.min(MAX_WIDTH, Math.max(least, headerNeed, ...needs));
}

/** Excel cuts off a title that is wider than its merged cells: the columns of a narrow table grow to carry it. */
function widenedFor(lineWidth: number, widths: number[]) {
  const factor = Math.max(1, Math.min(lineWidth, PORTRAIT_WIDTH) / sum(widths));
  return widths.map((width) => Math.min(MAX_WIDTH, Math.round(width * factor)));
}

/** Rows have a fixed height, which would hide all but one line of a text that wraps in its cell. */
function wrappedHeight(texts: string[], widths: number[]) {
  const letterWidth = isTotalRow(texts) ? BOLD_LETTER_WIDTH : 1;
  const lines = Math.max(...texts.map((text, at) => Math.ceil((codePointLength(text) * letterWidth) / widths[at]!)));
  return lines > 1 ? Math.min(MAX_HEIGHT, lines * LINE_HEIGHT + 4) : undefined;
}

function textCell(ref: string, style: number, text: string) {
  if (!text) return `<c r="${ref}" s="${style}"/>`;
  const content = escapeXml(truncateText(text, MAX_CELL_TEXT));
  return `<c r="${ref}" s="${style}" t="inlineStr"><is><t xml:space="preserve">${content}</t></is></c>`;
}

/** A formula has no stored result: the workbook asks to be calculated when it is opened. */
function valueCell(ref: string, style: number, text: string, formula: string | null) {
  if (formula !== null) return `<c r="${ref}" s="${style}"><f>${escapeXml(formula)}</f></c>`;
  const number = parseCellNumber(text);
  return number === null ? textCell(ref, style, text) : `<c r="${ref}" s="${style}"><v>${number}</v></c>`;
}

const rowXml = (row: number, cells: string[], height?: number) =>
  `<row r="${row + 1}"${height ? ` ht="${height}" customHeight="1"` : ""}>${cells.join("")}</row>`;

const mergeFromA = (row: number, columns: number) =>
  columns > 1 ? [`<mergeCell ref="${cellRef(0, row)}:${cellRef(columns - 1, row)}"/>`] : [];

/** The label of a total spreads over the empty cells to its right. */
function labelSpan(cells: string[]) {
  if (!cells[0] || !isTotalRow(cells)) return 1;
  const nextFilled = cells.findIndex((text, column) => column > 0 && text !== "");
  return nextFilled < 0 ? cells.length : nextFilled;
}

function worksheetXml(headRow: number, widths: number[], rows: string[], merges: string[]) {
  const pane = `<pane ySplit="${headRow}" topLeftCell="A${headRow + 1}" activePane="bottomLeft" state="frozen"/>`;
  const columns = widths.map((width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`);
  const orientation = sum(widths) > PORTRAIT_WIDTH ? "landscape" : "portrait";
  return [
    `${XML_DECLARATION}<worksheet xmlns="${SPREADSHEET_NAMESPACE}">`,
    '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
    `<sheetViews><sheetView workbookViewId="0">${pane}</sheetView></sheetViews>`,
    '<sheetFormatPr defaultRowHeight="20" customHeight="1"/>',
    `<cols>${columns.join("")}</cols>`,
    `<sheetData>${rows.join("")}</sheetData>`,
    merges.length > 0 ? countedList("mergeCells", merges) : "",
    '<printOptions horizontalCentered="1"/>',
    '<pageMargins left="0.6" right="0.4" top="0.6" bottom="0.6" header="0.3" footer="0.3"/>',
    `<pageSetup paperSize="9" orientation="${orientation}" fitToWidth="1" fitToHeight="0"/>`,
    `<headerFooter><oddFooter>${escapeXml(FOOTER)}</oddFooter></headerFooter>`,
    "</worksheet>",
  ].join("");
}

/** `headRow` is the header's row number on the sheet, from 1. */
export function XlsxSheetWriter(table: SheetTable, lookup: SheetLookup) {
  const titleRows = sheetTitleRows(table);
  const offset = tableHeadOffset(table);
  const { columns, grid } = rectangular(table.rows, MAX_ROWS, MAX_COLUMNS);
  const [header = [""], ...others] = grid.map((cells) =>
    cells.map((text) => (isFormula(text) ? text.trim() : plainCellText(text))),
  );
  const body = others.filter((cells) => !isTotalRow(cells));
  const bodyColumns = columns.map((column) => body.map((cells) => cells[column]!));
  const shown = (text: string) => shownText(text, table.rows, lookup);
  const centred = bodyColumns.map(
    (texts, column) => !awaitsNames(header[column]!, texts) && texts.map(shown).every(isShortValue),
  );
  const widths = widenedFor(
    Math.max(0, ...titleRows.map(({ text, letterWidth }) => codePointLength(text) * letterWidth)),
    bodyColumns.map((texts, column) => columnWidth(header[column]!, texts, shown)),
  );

  function valueRow(cells: string[], row: number) {
    const { cell, centre, total, totalCentre } = XlsxCellStyle;
    const [plain, inMiddle] = isTotalRow(cells) ? [total, totalCentre] : [cell, centre];
    const xml = cells.map((text, column) =>
      valueCell(cellRef(column, row), centred[column] ? inMiddle : plain, text, rewriteFormula(text, offset, lookup)),
    );
    const labelWidth = sum(widths.slice(0, labelSpan(cells)));
    return rowXml(row, xml, wrappedHeight(cells.map(shown), widths.with(0, labelWidth)));
  }

  const headCells = header.map((text, column) => textCell(cellRef(column, offset), XlsxCellStyle.head, text));
  const rows = [
    ...titleRows.map(({ text, style, height }, row) => rowXml(row, [textCell(cellRef(0, row), style, text)], height)),
    rowXml(offset, headCells, HEAD_HEIGHT),
    ...others.map((cells, at) => valueRow(cells, offset + 1 + at)),
  ];
  const merges = [
    ...titleRows.flatMap((_, row) => mergeFromA(row, columns.length)),
    ...others.flatMap((cells, at) => mergeFromA(offset + 1 + at, labelSpan(cells))),
  ];
  return { xml: worksheetXml(offset + 1, widths, rows, merges), headRow: offset + 1 };
}
