/** The shapes of a slide, out of their groups and each with its place on the slide. Lengths are EMU. */
import type { ReadBlock } from "../../read-page.ts";
import { blockOf, descriptionOf, isEquationProgram, PLACEHOLDERS, withCaption } from "../content.ts";
import {
  childElements,
  descendantsNamed,
  firstChildNamed,
  intAttribute,
  type MaybeNode,
  type XmlNode,
} from "../xml.ts";
import { readSlideTable, readTextBody } from "./text.ts";

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface SlideShape {
  /** Null for a shape that takes its place from the layout. */
  box: Box | null;
  blocks: ReadBlock[];
  title?: boolean;
  picture?: boolean;
  /** The relationship that names a picture's file. */
  media?: string;
}

/** What the slide keeps in other parts, by relationship: the texts of its diagrams and the titles of its charts. */
export interface SlideGraphics {
  diagrams: Map<string, string[]>;
  charts: Map<string, string>;
}

/** From the coordinates inside a group to those of the slide. */
type Mapping = (box: Box) => Box;

const pairOf = (node: XmlNode, first: string, second: string) =>
  [intAttribute(node, first) ?? 0, intAttribute(node, second) ?? 0] as const;

/** A shape's box; for a group also the mapping from its members' coordinates into that box. */
function readXfrm(transform: MaybeNode) {
  const [offset, extent] = [firstChildNamed(transform, "a:off"), firstChildNamed(transform, "a:ext")];
  if (!offset || !extent) return undefined;
  const [x, y] = pairOf(offset, "x", "y");
  const [w, h] = pairOf(extent, "cx", "cy");
  const [innerX, innerY] = pairOf(firstChildNamed(transform, "a:chOff") ?? offset, "x", "y");
  const [innerW, innerH] = pairOf(firstChildNamed(transform, "a:chExt") ?? extent, "cx", "cy");
  const [scaleX, scaleY] = [w / (innerW || 1), h / (innerH || 1)];
  const place: Mapping = (member) => ({
    x: x + (member.x - innerX) * scaleX,
    y: y + (member.y - innerY) * scaleY,
    w: member.w * scaleX,
    h: member.h * scaleY,
  });
  return { box: { x, y, w, h }, place };
}

/** Undefined for a shape that is no placeholder. */
export function placeholderType(shape: XmlNode) {
  const [placeholder] = descendantsNamed(firstChildNamed(shape, "p:nvSpPr"), "p:ph");
  return placeholder && (placeholder.attrs.type ?? "body");
}

function textShape(shape: XmlNode) {
  const type = placeholderType(shape);
  const title = type === "title" || type === "ctrTitle";
  const bulleted = type === "body" || type === "obj";
  return { title, blocks: readTextBody(firstChildNamed(shape, "p:txBody"), { title, bulleted }) };
}

function pictureShape(shape: XmlNode) {
  const properties = descendantsNamed(firstChildNamed(shape, "p:nvPicPr"), "p:cNvPr")[0];
  const media = descendantsNamed(shape, "a:blip")[0]?.attrs["r:embed"];
  return { picture: true, media, blocks: [blockOf("figure", descriptionOf(properties?.attrs.descr))] };
}

function frameBlocks(frame: XmlNode, { diagrams, charts }: SlideGraphics) {
  const [table, diagram, chart, object] = ["a:tbl", "dgm:relIds", "c:chart", "p:oleObj"].map(
    (name) => descendantsNamed(frame, name)[0],
  );
  const unread = (type: ReadBlock["type"], text: string) => [blockOf(type, text, { unread: true })];
  if (table) return [blockOf("table", "", { cells: readSlideTable(table) })];
  if (diagram) {
    const texts = diagrams.get(diagram.attrs["r:dm"] ?? "") ?? [];
    return texts.length > 0 ? texts.map((text) => blockOf("list_item", text)) : unread("figure", PLACEHOLDERS.diagram);
  }
  if (chart) return unread("figure", withCaption(PLACEHOLDERS.chart, charts.get(chart.attrs["r:id"] ?? "") ?? ""));
  if (isEquationProgram(object?.attrs.progId)) return unread("formula", PLACEHOLDERS.formula);
  return unread("figure", PLACEHOLDERS.object);
}

export function readShapeTree(tree: MaybeNode, graphics: SlideGraphics, toSlide: Mapping = (box) => box): SlideShape[] {
  return childElements(tree).flatMap((shape): SlideShape | SlideShape[] => {
    const boxAt = (...path: string[]) => {
      const transform = readXfrm(firstChildNamed(shape, ...path));
      return transform ? toSlide(transform.box) : null;
    };
    switch (shape.name) {
      case "p:sp":
        return { box: boxAt("p:spPr", "a:xfrm"), ...textShape(shape) };
      case "p:pic":
        return { box: boxAt("p:spPr", "a:xfrm"), ...pictureShape(shape) };
      case "p:graphicFrame":
        return { box: boxAt("p:xfrm"), blocks: frameBlocks(shape, graphics) };
      case "p:grpSp": {
        const group = readXfrm(firstChildNamed(shape, "p:grpSpPr", "a:xfrm"));
        return readShapeTree(shape, graphics, group ? (box) => toSlide(group.place(box)) : toSlide);
      }
      case "mc:AlternateContent": {
        const chosen = readShapeTree(firstChildNamed(shape, "mc:Choice"), graphics, toSlide);
        const saysSomething = chosen.some(({ blocks }) => blocks.length > 0);
        return saysSomething ? chosen : readShapeTree(firstChildNamed(shape, "mc:Fallback"), graphics, toSlide);
      }
      default:
        return [];
    }
  });
}
