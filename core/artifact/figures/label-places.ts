/** Finds each label of a graph a place where no line runs through it. */
import type { Point } from "./curve.ts";

/** No font is measured here; this is about right for the figure's one font and size. */
export const CHAR_WIDTH = 7;
export const LETTER_HEIGHT = 10;
/** Labels stay this far from the picture's edges. */
export const LABEL_INSET = 4;

/** A point of a label's baseline, and which part of the label stands there. */
export type Place = Point & { anchor?: "middle" | "end" };

type Box = { left: number; right: number; top: number; bottom: number };

const overlap = (a: Box, b: Box) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;

/** A curve's segments are short and all other lines level or upright, so a segment's box stands for it. */
const segmentBox = (a: Point, b: Point): Box => ({
  left: Math.min(a.x, b.x) - 1,
  right: Math.max(a.x, b.x) + 1,
  top: Math.min(a.y, b.y) - 1,
  bottom: Math.max(a.y, b.y) + 1,
});

function labelBox({ x, y, anchor }: Place, label: string): Box {
  const width = CHAR_WIDTH * label.length;
  const left = x - (anchor === "end" ? width : anchor === "middle" ? width / 2 : 0);
  return { left, right: left + width, top: y - LETTER_HEIGHT, bottom: y };
}

/**
 * Answers the first of a label's places that is inside the picture and free of lines and of earlier labels. Where none is
 * free, a label rather lies on a line than on another label.
 */
export function LabelPlaces(size: { width: number; height: number }, polylines: Point[][]) {
  const lines = polylines.flatMap((points) => points.slice(1).map((point, at) => segmentBox(points[at]!, point)));
  const labels: Box[] = [];
  const isInside = ({ left, right, bottom }: Box) =>
    left >= 0 && right <= size.width - LABEL_INSET && bottom <= size.height - LABEL_INSET;
  return (label: string, places: Place[]) => {
    const inside = places.filter((place) => isInside(labelBox(place, label)));
    const isOff = (boxes: Box[]) => (place: Place) => {
      const own = labelBox(place, label);
      return !boxes.some((box) => overlap(box, own));
    };
    const legible = inside.filter(isOff(labels));
    const free = legible.find(isOff(lines));
    const place = free ?? legible[0] ?? inside[0] ?? places[0]!;
    labels.push(labelBox(place, label));
    return { ...place, isFree: place === free };
  };
}
export type LabelPlaces = ReturnType<typeof LabelPlaces>;
