/** Packs the tables of a file that the assistant wrote as an Excel workbook, a worksheet each. */
import { strToU8, zipSync } from "fflate";
import { dashToComma } from "#core/base/plain-text.ts";
import { escapeXml, XML_DECLARATION } from "../xml.ts";
import { plainCellText, quotedSheet, type SheetLookup } from "./cells.ts";
import { tableHeadOffset, XlsxSheetWriter } from "./sheet.ts";
import { SPREADSHEET_NAMESPACE, xlsxStyleSheet } from "./styles.ts";
import { asSheetName, fileSheetTables, type SheetTable, sheetNames } from "./tables.ts";

const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const RELATIONSHIPS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

/**
 * A formula names a sheet by its whole heading or by its name, in any letter case. The whole heading goes first:
 * "… học kì 1" and "… học kì 2" may be cut to the same name.
 */
function sheetLookup(tables: SheetTable[], names: string[]): SheetLookup {
  const keyOf = (text: string) =>
    asSheetName(dashToComma(text).normalize("NFC"), Number.POSITIVE_INFINITY).toLowerCase();
  const headings = tables.map(({ title }) => keyOf(plainCellText(title ?? "")));
  const sheets = names.map(keyOf);
  return (written) => {
    const key = keyOf(written);
    const at = [headings.indexOf(key), sheets.indexOf(key), sheets.indexOf(asSheetName(key))].find(
      (found) => found >= 0,
    );
    return at === undefined ? null : { name: names[at]!, rows: tables[at]!.rows, shift: tableHeadOffset(tables[at]!) };
  };
}

/** The header row is repeated on every printed page. */
function workbookXml(sheets: { name: string; headRow: number }[]) {
  const entries = sheets.map(
    ({ name }, at) => `<sheet name="${escapeXml(name)}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`,
  );
  const printTitles = sheets.map(({ name, headRow }, at) => {
    const row = escapeXml(`${quotedSheet(name)}!$${headRow}:$${headRow}`);
    return `<definedName name="_xlnm.Print_Titles" localSheetId="${at}">${row}</definedName>`;
  });
  return [
    `${XML_DECLARATION}<workbook xmlns="${SPREADSHEET_NAMESPACE}" xmlns:r="${RELATIONSHIPS}">`,
    "<bookViews><workbookView/></bookViews>",
    `<sheets>${entries.join("")}</sheets><definedNames>${printTitles.join("")}</definedNames>`,
    '<calcPr fullCalcOnLoad="1"/></workbook>',
  ].join("");
}

/** A part of the package; `kind` names both its content type and the relationship that leads to it. */
type Part = { path: string; kind: string; xml: string };

function relationshipsXml(targets: Omit<Part, "xml">[]) {
  const entries = targets.map(
    ({ path, kind }, at) => `<Relationship Id="rId${at + 1}" Type="${RELATIONSHIPS}/${kind}" Target="${path}"/>`,
  );
  return `${XML_DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${entries.join("")}</Relationships>`;
}

const contentTypesXml = (parts: Part[]) =>
  [
    `${XML_DECLARATION}<Types xmlns="${PACKAGE}/content-types">`,
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    ...parts.map(
      ({ path, kind }) =>
        `<Override PartName="/xl/${path}" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${kind}+xml"/>`,
    ),
    "</Types>",
  ].join("");

export function packWorkbook(markdown: string) {
  const tables = fileSheetTables(markdown);
  const names = sheetNames(tables);
  const lookup = sheetLookup(tables, names);
  const sheets = tables.map((table, at) => ({ name: names[at]!, ...XlsxSheetWriter(table, lookup) }));
  const linked: Part[] = [
    ...sheets.map(({ xml }, at) => ({ path: `worksheets/sheet${at + 1}.xml`, kind: "worksheet", xml })),
    { path: "styles.xml", kind: "styles", xml: xlsxStyleSheet },
  ];
  const parts = [{ path: "workbook.xml", kind: "sheet.main", xml: workbookXml(sheets) }, ...linked];
  return zipSync({
    "[Content_Types].xml": strToU8(contentTypesXml(parts)),
    "_rels/.rels": strToU8(relationshipsXml([{ path: "xl/workbook.xml", kind: "officeDocument" }])),
    "xl/_rels/workbook.xml.rels": strToU8(relationshipsXml(linked)),
    ...Object.fromEntries(parts.map(({ path, xml }) => [`xl/${path}`, strToU8(xml)])),
  });
}
