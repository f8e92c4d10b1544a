/** The marks across a page, as the VML text shapes that Word's own watermarks are: the teacher finds them in the header. */
import { dashToComma } from "#core/base/plain-text.ts";
import { escapeXml } from "../xml.ts";

const TEXT_PATH_FORMULAS = [
  "sum #0 0 10800",
  "prod #0 2 1",
  "sum 21600 0 @1",
  "sum 0 0 @2",
  "sum 21600 0 @3",
  "if @0 @3 0",
  "if @0 21600 @1",
  "if @0 0 @2",
  "if @0 @4 21600",
  "mid @5 @6",
  "mid @8 @5",
  "mid @7 @8",
  "mid @6 @7",
  "sum @6 0 @5",
];

/** VML's shape type 136, plain text along a straight path. */
const WATERMARK_SHAPETYPE = [
  '<v:shapetype id="_x0000_t136" coordsize="21600,21600" o:spt="136" adj="10800" path="m@7,l@8,m@5,21600l@6,21600e">',
  `<v:formulas>${TEXT_PATH_FORMULAS.map((formula) => `<v:f eqn="${formula}"/>`).join("")}</v:formulas>`,
  '<v:path textpathok="t" o:connecttype="custom" o:connectlocs="@9,0;@10,10800;@11,21600;@12,10800" o:connectangles="270,180,90,0"/>',
  '<v:textpath on="t" fitshape="t"/>',
  '<v:handles><v:h position="#0,bottomRight" xrange="6629,14971"/></v:handles>',
  '<o:lock v:ext="edit" text="t" shapetype="t"/>',
  "</v:shapetype>",
].join("");

/** In points. */
const MARKS = {
  draft: { top: 400, width: 468, height: 117, colour: "#d9d9d9", slant: "" },
  school: { top: 200, width: 400, height: 60, colour: "#ededed", slant: ";font-style:italic" },
};
export type MarkKind = keyof typeof MARKS;

/** `number` is the mark's own in the whole file. The `first` of a header brings the shape type. */
export function docxWatermarkShape(number: number, text: string, kind: MarkKind, first: boolean, font: string) {
  const { top, width, height, colour, slant } = MARKS[kind];
  const style = [
    `position:absolute;margin-left:0;margin-top:${top}pt;width:${width}pt;height:${height}pt`,
    `rotation:315;z-index:-${251_656_192 + number}`,
    "mso-position-horizontal:center;mso-position-horizontal-relative:margin;mso-position-vertical-relative:margin",
  ].join(";");
  const textStyle = escapeXml(`font-family:"${font}";font-size:1pt${slant}`);
  return [
    "<w:r><w:rPr><w:noProof/></w:rPr><w:pict>",
    first ? WATERMARK_SHAPETYPE : "",
    `<v:shape id="LessoraWatermark${number}" o:spid="_x0000_s${2048 + number}" type="#_x0000_t136" style="${style}"`,
    ` o:allowincell="f" fillcolor="${colour}" stroked="f">`,
    '<v:fill opacity="1"/>',
    `<v:textpath style="${textStyle}" string="${escapeXml(dashToComma(text))}"/>`,
    '<w10:wrap anchorx="margin" anchory="margin"/>',
    "</v:shape></w:pict></w:r>",
  ].join("");
}

const VML_NAMESPACES = {
  v: "urn:schemas-microsoft-com:vml",
  o: "urn:schemas-microsoft-com:office:office",
  w10: "urn:schemas-microsoft-com:office:word",
};

export const addHeaderNamespaces = (header: string) =>
  header.replace(/<w:hdr\b[^>]*/, (startTag) => {
    const missing = Object.entries(VML_NAMESPACES).filter(([prefix]) => !startTag.includes(`xmlns:${prefix}=`));
    return startTag + missing.map(([prefix, name]) => ` xmlns:${prefix}="${name}"`).join("");
  });
