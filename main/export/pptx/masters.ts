/** What stands behind the slides: theme, master and layout, which are as plain as the format allows, and the notes pages. */
import { dashToComma } from "#core/base/plain-text.ts";
import { escapeXml } from "../xml.ts";
import { COLOURS_OF_MASTER, DRAWING_NAMESPACE, presentationPart, rectangle, shapeTree, typeface } from "./markup.ts";

/**
 * pptxTheme writes these entries in the order in which they stand here, and the format fixes that
 * order: dark and light pairs, six accents, then the two link colours. Each value is six hex
 * digits without a number sign, as srgbClr takes it.
 */
export const PPTX_THEME_COLOURS = {
  dk1: "141736",
  lt1: "FFFFFF",
  dk2: "0162CF",
  lt2: "E1EDFA",
  accent1: "0167D9",
  accent2: "0177FB",
  accent3: "9A4A06",
  accent4: "1E3A8A",
  accent5: "0F5F57",
  accent6: "B42318",
  hlink: "1E3A8A",
  folHlink: "5B21B6",
};

/**
 * The theme behind the notes pages takes these in every deck; the slides' theme takes them where
 * the input has null.
 */
export const PPTX_DEFAULT_FONTS = { tieuDe: "Noto Serif", than: "Times New Roman" };
export type PptxFonts = typeof PPTX_DEFAULT_FONTS;

/**
 * phClr stands for the colour of whatever shape refers to the style, so one fill serves every
 * entry of the style lists.
 */
const PLAIN_FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
/**
 * At 12700 EMU a point these are lines of 0.5, 1 and 1.5 points.
 */
const LINE_WIDTHS = [6350, 12700, 19050];

/**
 * The format asks for at least three entries in each of the four style lists, hence the repeats
 * and the three widths. Font names are cut and escaped by typeface, but the name and the colours
 * go in as they are, so they must already be fit for XML.
 */
export function pptxTheme(name: string, colours: Record<string, string>, { tieuDe, than }: PptxFonts) {
  const scheme = Object.entries(colours).map(([role, colour]) => `<a:${role}><a:srgbClr val="${colour}"/></a:${role}>`);
  const faces = (font: string) => typeface("latin", font) + typeface("ea", "") + typeface("cs", "");
  return (
    `<a:theme xmlns:a="${DRAWING_NAMESPACE}" name="${name}"><a:themeElements>` +
    `<a:clrScheme name="Lessora">${scheme.join("")}</a:clrScheme>` +
    `<a:fontScheme name="Lessora"><a:majorFont>${faces(tieuDe)}</a:majorFont><a:minorFont>${faces(than)}</a:minorFont></a:fontScheme>` +
    `<a:fmtScheme name="Lessora"><a:fillStyleLst>${PLAIN_FILL.repeat(3)}</a:fillStyleLst>` +
    `<a:lnStyleLst>${LINE_WIDTHS.map((width) => `<a:ln w="${width}">${PLAIN_FILL}</a:ln>`).join("")}</a:lnStyleLst>` +
    `<a:effectStyleLst>${"<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3)}</a:effectStyleLst>` +
    `<a:bgFillStyleLst>${PLAIN_FILL.repeat(3)}</a:bgFillStyleLst></a:fmtScheme>` +
    "</a:themeElements></a:theme>"
  );
}

/**
 * "+mn-lt" refers to the theme's minor Latin font, which is `than`, and tx1 becomes dk1 through
 * the master's colour map.
 */
const pptxLevelOneStyle =
  '<a:lvl1pPr><a:defRPr sz="1800"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill>' +
  `${typeface("latin", "+mn-lt")}</a:defRPr></a:lvl1pPr>`;
const textStyle = (name: string) => `<p:${name}>${pptxLevelOneStyle}</p:${name}>`;

const masterContent = (shapes = "") =>
  `<p:cSld><p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>${shapeTree(shapes)}</p:cSld>` +
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" ' +
  'accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';

/**
 * The layout's id must differ from the master's, which is 2147483648 in presentation.xml. Here
 * rId1 is the layout, so that link has to stay the master part's first.
 */
export const SLIDE_MASTER = presentationPart(
  "sldMaster",
  `${masterContent()}<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>` +
    `<p:txStyles>${["titleStyle", "bodyStyle", "otherStyle"].map(textStyle).join("")}</p:txStyles>`,
);

export const SLIDE_LAYOUT = presentationPart(
  "sldLayout",
  `<p:cSld name="Blank">${shapeTree()}</p:cSld>${COLOURS_OF_MASTER}`,
  ' type="blank" preserve="1"',
);

/**
 * In inches, at 914400 EMU each, this is 7.5 by 10.
 */
export const NOTES_SIZE = { cx: 6_858_000, cy: 9_144_000 };

/** The master and every notes page have the same two: PowerPoint offers to repair a file in which they differ. */
const pptxNotesPlaceholders = (textBody: string) =>
  '<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide Image Placeholder 1"/>' +
  '<p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr><p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr>' +
  `${rectangle({ x: 381_000, y: 685_800, cx: 6_096_000, cy: 3_429_000 })}</p:sp>` +
  '<p:sp><p:nvSpPr><p:cNvPr id="3" name="Notes Placeholder 2"/>' +
  '<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph type="body" idx="1"/></p:nvPr></p:nvSpPr>' +
  `${rectangle({ x: 685_800, y: 4_343_400, cx: 5_486_400, cy: 4_114_800 })}${textBody}</p:sp>`;

/**
 * A blank line becomes a paragraph without a run, so the gap between two paragraphs of notes is
 * kept.
 */
const notesParagraph = (line: string) =>
  line === ""
    ? '<a:p><a:endParaRPr lang="vi-VN"/></a:p>'
    : `<a:p><a:r><a:rPr lang="vi-VN"/><a:t>${escapeXml(dashToComma(line))}</a:t></a:r></a:p>`;

/**
 * Splitting an empty text still gives one line, so the body has the one paragraph that the format
 * requires at least.
 */
const notesShapes = (text: string) =>
  pptxNotesPlaceholders(
    `<p:txBody><a:bodyPr/><a:lstStyle/>${text.split(/\r?\n/).map(notesParagraph).join("")}</p:txBody>`,
  );

export const NOTES_MASTER = presentationPart("notesMaster", masterContent(notesShapes("")) + textStyle("notesStyle"));

export const pptxNotesSlide = (text: string) =>
  presentationPart("notes", `<p:cSld>${shapeTree(notesShapes(text))}</p:cSld>${COLOURS_OF_MASTER}`);
