/** What the parts of a presentation write alike. Lengths are in EMU, of which 9525 make a px. */
import { escapeXml } from "../xml.ts";

export const SCHEMAS = "http://schemas.openxmlformats.org";
export const DRAWING_NAMESPACE = `${SCHEMAS}/drawingml/2006/main`;

export const emu = (px: number) => Math.max(0, Math.round(px * 9525));

/** The space of the text boxes. */
export const SLIDE_SIZE = { cx: emu(1280), cy: emu(720) };

/** The root element of a PresentationML part. */
export const presentationPart = (name: string, content: string, attributes = "") =>
  `<p:${name} xmlns:a="${DRAWING_NAMESPACE}" xmlns:r="${SCHEMAS}/officeDocument/2006/relationships" ` +
  `xmlns:p="${SCHEMAS}/presentationml/2006/main"${attributes}>${content}</p:${name}>`;

/** Every tree starts with the group that it is itself, which has the id 1. */
export const shapeTree = (shapes = "") =>
  '<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>' +
  `<p:grpSpPr/>${shapes}</p:spTree>`;

export const rectangle = ({ x, y, cx, cy }: Record<"x" | "y" | "cx" | "cy", number>, fill = "") =>
  `<p:spPr><a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>` +
  `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>${fill}</p:spPr>`;

export const COLOURS_OF_MASTER = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";

const MAX_FONT_NAME = 60;
export const typeface = (script: "latin" | "ea" | "cs", font: string) =>
  `<a:${script} typeface="${escapeXml(font.slice(0, MAX_FONT_NAME))}"/>`;
