/** Where the tour's dialog stands: beside its anchor, and always inside the window. */

export type Side = "right" | "below" | "left" | "above";
type Size = { width: number; height: number };
export type Box = Size & { left: number; top: number };

/** Between anchor and dialog: room for the ring. */
const GAP = 16;
/** Between the dialog and the window's edge. */
const MARGIN = 12;

const WITHOUT_ROOM: Record<Side, Side[]> = {
  right: ["below", "above", "left"],
  left: ["below", "above", "right"],
  below: ["above", "right", "left"],
  above: ["below", "right", "left"],
};

const clamp = (value: number, max: number) => Math.max(MARGIN, Math.min(value, max));

/** On the wished side, else on the next that has room; where none has, it covers a part of the anchor. */
export function placeDialog(anchor: Box, wished: Side, dialog: Size, window: Size) {
  const maxLeft = window.width - dialog.width - MARGIN;
  const maxTop = window.height - dialog.height - MARGIN;
  const left = clamp(anchor.left + (anchor.width - dialog.width) / 2, maxLeft);
  const top = clamp(anchor.top + (anchor.height - dialog.height) / 2, maxTop);
  const places = {
    right: { left: anchor.left + anchor.width + GAP, top },
    left: { left: anchor.left - GAP - dialog.width, top },
    below: { left, top: anchor.top + anchor.height + GAP },
    above: { left, top: anchor.top - GAP - dialog.height },
  };
  const inside = (side: Side) => ({ left: clamp(places[side].left, maxLeft), top: clamp(places[side].top, maxTop) });
  const hasRoom = (side: Side) => inside(side).left === places[side].left && inside(side).top === places[side].top;
  return inside([wished, ...WITHOUT_ROOM[wished]].find(hasRoom) ?? wished);
}
