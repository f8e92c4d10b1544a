/** Where the main window opens: where the teacher left it, on whichever display still shows enough of it. */

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The bounds are those that the window has, or returns to, when it is not maximized. */
export interface WindowPlacement extends Bounds {
  maximized: boolean;
}

const DEFAULT_SIZE = { width: 1440, height: 900 };
export const MINIMUM_SIZE = { width: 1280, height: 600 };
/** So much of a window must lie on a display for the window to be found there again. */
const LEAST_VISIBLE = 100;

function overlap(a: Bounds, b: Bounds) {
  const side = (from: number, length: number, otherFrom: number, otherLength: number) =>
    Math.max(0, Math.min(from + length, otherFrom + otherLength) - Math.max(from, otherFrom));
  return { width: side(a.x, a.width, b.x, b.width), height: side(a.y, a.height, b.y, b.height) };
}

function largestOverlap(bounds: Bounds, areas: readonly Bounds[]) {
  const size = (area: Bounds) => overlap(bounds, area).width * overlap(bounds, area).height;
  return areas.reduce((best, area) => (size(area) > size(best) ? area : best));
}

/** `areas` are the work areas of all displays, the primary one first. Nothing saved gives nothing. */
export function placeWindow(saved: WindowPlacement | undefined, areas: readonly Bounds[]): WindowPlacement | undefined {
  const primary = areas[0];
  if (!saved || !primary) return undefined;
  const isVisible = areas.some((area) => {
    const { width, height } = overlap(saved, area);
    return width >= LEAST_VISIBLE && height >= LEAST_VISIBLE;
  });
  const area = isVisible ? largestOverlap(saved, areas) : primary;
  const width = Math.min(Math.max(saved.width, MINIMUM_SIZE.width), area.width);
  const height = Math.min(Math.max(saved.height, MINIMUM_SIZE.height), area.height);
  return {
    x: Math.min(Math.max(saved.x, area.x), area.x + area.width - width),
    y: Math.min(Math.max(saved.y, area.y), area.y + area.height - height),
    width,
    height,
    maximized: saved.maximized,
  };
}

/** The first time, the window stands in the middle of the primary display. */
export function defaultPlacement(primary: Bounds): WindowPlacement {
  const width = Math.min(DEFAULT_SIZE.width, primary.width);
  const height = Math.min(DEFAULT_SIZE.height, primary.height);
  const x = primary.x + Math.floor((primary.width - width) / 2);
  const y = primary.y + Math.floor((primary.height - height) / 2);
  return { x, y, width, height, maximized: false };
}
