/** The few looks that a cell can have, and the styles part that defines them. */
import { XML_DECLARATION } from "../xml.ts";

export const SPREADSHEET_NAMESPACE = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

/** A cell names its look by its place among the formats below; 0 is the default. */
export const XlsxCellStyle = { title: 1, note: 2, head: 3, cell: 4, centre: 5, total: 6, totalCentre: 7 } as const;

export const countedList = (name: string, items: string[]) =>
  `<${name} count="${items.length}">${items.join("")}</${name}>`;

const font = (size: number, face = "") =>
  `<font>${face}<sz val="${size}"/><name val="Times New Roman"/><family val="1"/></font>`;
const FONTS = { regular: font(12), bold: font(12, "<b/>"), title: font(14, "<b/>"), italic: font(12, "<i/>") };

const pattern = (type: string, colours = "") =>
  `<fill><patternFill patternType="${type}">${colours}</patternFill></fill>`;
const solid = (argb: string) => pattern("solid", `<fgColor rgb="${argb}"/><bgColor indexed="64"/>`);
/** Excel reserves the first two. */
const FILLS = { none: pattern("none"), gray125: pattern("gray125"), blue: solid("FFDCE6F1"), grey: solid("FFF2F2F2") };

const SIDES = ["left", "right", "top", "bottom"];
const BORDERS = [
  `<border>${SIDES.map((side) => `<${side}/>`).join("")}<diagonal/></border>`,
  `<border>${SIDES.map((side) => `<${side} style="thin"><color auto="1"/></${side}>`).join("")}<diagonal/></border>`,
];

/** The cells of the table are framed and wrap their text; the lines above it do neither. */
function format(face: keyof typeof FONTS, fill: keyof typeof FILLS, horizontal: "center" | "general", inTable = true) {
  const ids = `fontId="${Object.keys(FONTS).indexOf(face)}" fillId="${Object.keys(FILLS).indexOf(fill)}" borderId="${Number(inTable)}"`;
  const alignment = `<alignment horizontal="${horizontal}" vertical="center"${inTable ? ' wrapText="1"' : ""}/>`;
  return `<xf numFmtId="0" ${ids} xfId="0" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1">${alignment}</xf>`;
}

const PLAIN = 'numFmtId="0" fontId="0" fillId="0" borderId="0"';

export const xlsxStyleSheet = [
  `${XML_DECLARATION}<styleSheet xmlns="${SPREADSHEET_NAMESPACE}">`,
  countedList("fonts", Object.values(FONTS)),
  countedList("fills", Object.values(FILLS)),
  countedList("borders", BORDERS),
  countedList("cellStyleXfs", [`<xf ${PLAIN}/>`]),
  countedList("cellXfs", [
    `<xf ${PLAIN} xfId="0"/>`,
    format("title", "none", "center", false),
    format("italic", "none", "center", false),
    format("bold", "blue", "center"),
    format("regular", "none", "general"),
    format("regular", "none", "center"),
    format("bold", "grey", "general"),
    format("bold", "grey", "center"),
  ]),
  countedList("cellStyles", ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']),
  "</styleSheet>",
].join("");
