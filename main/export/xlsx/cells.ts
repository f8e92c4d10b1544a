/** What the text of a table cell is in a worksheet: plain text, a number, or a formula. */
import { isFormula, readFormula } from "#render/file/formula.ts";
import { inlineWithMath } from "#render/file/inline.ts";
import { inlineText } from "#render/nodes.ts";

export const plainCellText = (text: string) => inlineText(inlineWithMath(text)).trim();

/** A worksheet keeps 15 digits; what is longer, or starts with a zero, is a code and not a number. */
const INTEGER = /^-?(?:0|[1-9]\d{0,14})$/;
const THOUSANDS = /^-?[1-9]\d{0,2}(?:\.\d{3}){1,4}$/;
const DECIMAL = /^-?(?:0|[1-9]\d{0,11})[.,]\d{1,6}$/;

/** As Vietnamese is written: 1.234 is more than a thousand and 1,234 a little over one. */
export function parseCellNumber(cellText: string) {
  const text = cellText.trim();
  if (INTEGER.test(text) || THOUSANDS.test(text)) return Number(text.replaceAll(".", ""));
  return DECIMAL.test(text) ? Number(text.replace(",", ".")) : null;
}

const columnName = (column: number): string =>
  (column >= 26 ? columnName(Math.floor(column / 26) - 1) : "") + String.fromCharCode(65 + (column % 26));

/** (0, 0) is A1. */
export const cellRef = (column: number, row: number) => `${columnName(column)}${row + 1}`;

/** Finds the sheet that a formula names: its name in the workbook, its table, and how far down that stands. */
export type SheetLookup = (name: string) => { name: string; rows: string[][]; shift: number } | null;

export const quotedSheet = (name: string) => `'${name.replaceAll("'", "''")}'`;

/** A file names the functions that came after Excel 2007 with a prefix; without it they show #NAME?. */
const NEWER_FUNCTIONS = new Set(
  `ACOT ACOTH ARABIC BASE BITAND BITOR BITXOR CHOOSECOLS CHOOSEROWS COMBINA CONCAT COT COTH CSC DAYS DECIMAL DROP
   FORMULATEXT HSTACK IFNA IFS ISFORMULA ISOWEEKNUM MAXIFS MINIFS NUMBERVALUE RANDARRAY SEC SEQUENCE SORTBY SWITCH TAKE
   TEXTAFTER TEXTBEFORE TEXTJOIN TEXTSPLIT TOCOL TOROW UNICHAR UNICODE UNIQUE VSTACK XLOOKUP XMATCH XOR`.split(/\s+/),
);
/** Every name with a point in it (RANK.EQ, STDEV.S) is a newer one, but for these. */
const OLDER_DOTTED_FUNCTIONS = ["ERROR.TYPE", "ISO.CEILING", "NETWORKDAYS.INTL", "WORKDAY.INTL"];

function storedFunctionName(name: string) {
  if (name === "FILTER" || name === "SORT") return `_xlfn._xlws.${name}`;
  const isNewer = NEWER_FUNCTIONS.has(name) || (name.includes(".") && !OLDER_DOTTED_FUNCTIONS.includes(name));
  return isNewer ? `_xlfn.${name}` : name;
}

const shiftRows = (cells: string, shift: number) => cells.replace(/\d+/g, (row) => String(Number(row) + shift));

/**
 * The formula as a worksheet stores it, or null for a text that is none. The assistant counts rows as if each table
 * began at A1; `shift` moves them to where the table stands.
 */
export function rewriteFormula(cellText: string, shift: number, lookup: SheetLookup) {
  const tokens = readFormula(cellText)?.map((token) => {
    if (token.kind === "number") return token.text.replace(",", ".");
    if (token.kind === "call") return `${storedFunctionName(token.text.slice(0, -1).toUpperCase())}(`;
    if (token.kind !== "reference") return token.text === ";" ? "," : token.text;
    if (token.sheet === undefined) return shiftRows(token.cells, shift);
    const sheet = lookup(token.sheet);
    return sheet ? `${quotedSheet(sheet.name)}!${shiftRows(token.cells, sheet.shift)}` : token.text;
  });
  return tokens?.join("") ?? null;
}

function textAt(rows: string[][], ref: string) {
  const [, letters = "", row] = /^\$?([A-Z]+)\$?(\d+)$/.exec(ref) ?? [];
  return rows[Number(row) - 1]?.find((_, column) => columnName(column) === letters) ?? "";
}

/**
 * The longest text that a cell is known to show. A formula may show a string or a cell that it hands on as it is, such
 * as a pupil's name from another sheet; of what it calculates nothing is known.
 */
export function shownText(cellText: string, rows: string[][], lookup: SheetLookup) {
  const tokens = readFormula(cellText)?.filter(({ kind }) => kind !== "space");
  if (!tokens) return cellText;
  const isEdge = (at: number, signs: string) => !tokens[at] || signs.includes(tokens[at].text.at(-1)!);
  const handedOn = tokens.filter((_, at) => isEdge(at - 1, "(,;") && isEdge(at + 1, ",;)"));
  const texts = handedOn.map((token) => {
    if (token.kind !== "reference") return token.kind === "string" ? token.text.slice(1, -1) : "";
    const text = textAt(token.sheet === undefined ? rows : (lookup(token.sheet)?.rows ?? []), token.cells);
    return isFormula(text) ? "" : plainCellText(text);
  });
  return texts.reduce((longest, text) => (text.length > longest.length ? text : longest), "");
}
