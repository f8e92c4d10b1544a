/** What a drawing, a legacy picture or an embedded object in a Word paragraph is. Lengths are EMU. */
import { descriptionOf, isEquationProgram, PLACEHOLDERS, withCaption } from "../content.ts";
import {
  childElements,
  descendantsNamed,
  firstChildNamed,
  intAttribute,
  type MaybeNode,
  type XmlNode,
} from "../xml.ts";

export const EMU_PER_POINT = 12_700;
const TEXT_BOX = "w:txbxContent";

interface Picture {
  /** The relationship that names its file. */
  rId: string;
  /** Its area on the page. */
  emu2: number;
}

export type EmbeddedObject =
  | { kind: "formula" | "object" | "chart"; text: string }
  /** `dm` is the relationship of its data. */
  | { kind: "diagram"; text: string; dm: string }
  | { kind: "figure"; text: string; pictures: Picture[] };

/** What stands in a text box is read with that box's paragraphs. */
const ownNamed = (drawing: XmlNode, name: string) => descendantsNamed(drawing, name, TEXT_BOX);

const alternativeText = (node: MaybeNode) => descriptionOf(node?.attrs.descr, node?.attrs.title, node?.attrs.alt);

const areaOf = (extent: MaybeNode) => (intAttribute(extent, "cx") ?? 0) * (intAttribute(extent, "cy") ?? 0);

/** A group draws its members in coordinates of its own, and stretches them to its size. */
function groupScale(group: XmlNode) {
  const transform = firstChildNamed(group, "wpg:grpSpPr", "a:xfrm");
  const factor = (side: string) => {
    const outer = intAttribute(firstChildNamed(transform, "a:ext"), side) ?? 0;
    const inner = intAttribute(firstChildNamed(transform, "a:chExt"), side) ?? 0;
    return outer > 0 && inner > 0 ? outer / inner : 1;
  };
  return factor("cx") * factor("cy");
}

/** The pictures of a drawing and the shapes that are filled with one. */
function drawingShapes(drawing: XmlNode) {
  const wholeArea = areaOf(ownNamed(drawing, "wp:extent")[0]);
  const shapes: { text: string; pictures: Picture[] }[] = [];

  /** `scale` is that of areas; outside groups and canvases there is none, and a shape fills the drawing. */
  function visit(node: XmlNode, scale: number | undefined) {
    if (node.name === "pic:pic" || node.name === "wps:wsp") {
      const prefix = node.name.slice(0, 3);
      const rId = ownNamed(node, "a:blip")[0]?.attrs["r:embed"];
      if (rId === undefined && prefix === "wps") return;
      const extent = firstChildNamed(node, `${prefix}:spPr`, "a:xfrm", "a:ext");
      const emu2 = scale !== undefined && extent ? areaOf(extent) * scale : wholeArea;
      const text = alternativeText(ownNamed(node, `${prefix}:cNvPr`)[0]);
      shapes.push({ text, pictures: rId === undefined ? [] : [{ rId, emu2 }] });
    } else if (node.name !== TEXT_BOX) {
      const isGroup = node.name === "wpg:wgp" || node.name === "wpg:grpSp" || node.name === "wpc:wpc";
      for (const child of childElements(node)) visit(child, isGroup ? (scale ?? 1) * groupScale(node) : scale);
    }
  }
  visit(drawing, undefined);
  return shapes;
}

/** A shape of the drawing language that came before; its size stands in a CSS style. */
function legacyShape(shape: XmlNode) {
  const side = (name: string) =>
    EMU_PER_POINT * Number(new RegExp(`(?:^|;)\\s*${name}:\\s*([\\d.]+)pt`).exec(shape.attrs.style ?? "")?.[1] ?? 0);
  const rId = ownNamed(shape, "v:imagedata")[0]?.attrs["r:id"];
  return { text: alternativeText(shape), pictures: rId ? [{ rId, emu2: side("width") * side("height") }] : [] };
}

function objectsOf(drawing: XmlNode, hasTextBoxes: boolean): EmbeddedObject[] {
  const [ole] = ownNamed(drawing, "o:OLEObject");
  if (ole) {
    const kind = isEquationProgram(ole.attrs.ProgID) ? "formula" : "object";
    return [{ kind, text: PLACEHOLDERS[kind] }];
  }
  const descriptions = ownNamed(drawing, "wp:docPr").map(alternativeText);
  const [description = ""] = descriptions;
  const [diagram] = ownNamed(drawing, "dgm:relIds");
  if (diagram) return [{ kind: "diagram", text: description || PLACEHOLDERS.diagram, dm: diagram.attrs["r:dm"] ?? "" }];
  if (ownNamed(drawing, "c:chart")[0]) return [{ kind: "chart", text: withCaption(PLACEHOLDERS.chart, description) }];

  const shapes = drawingShapes(drawing);
  const pictures = shapes.flatMap((shape) => shape.pictures);
  // A drawing that carries text is no figure as a whole; only its pictures are.
  const figures = hasTextBoxes
    ? shapes
    : [...descriptions.map((text) => ({ text, pictures })), ...ownNamed(drawing, "v:shape").map(legacyShape)];
  return figures.map((figure) => ({ kind: "figure", ...figure }));
}

export function readEmbedded(drawing: XmlNode) {
  const boxes = descendantsNamed(drawing, TEXT_BOX);
  return { boxes, embedded: objectsOf(drawing, boxes.length > 0) };
}
