/** How much of a page its pictures cover. Pictures overlap, so the page is cut into a grid and the cells are counted. */
import type { Box } from "./read-page.ts";

const GRID = 64;

const firstCell = (start: number) => Math.max(0, Math.floor(start * GRID));
const endCell = (end: number) => Math.min(GRID, Math.ceil(end * GRID));

/** The share of the page under boxes that are given in fractions of it. */
export function coveredShare(boxes: Box[]) {
  const cells = new Uint8Array(GRID * GRID);
  for (const { x0, x1, y0, y1 } of boxes) {
    const [first, end] = [firstCell(x0), endCell(x1)];
    for (let row = firstCell(y0); first < end && row < endCell(y1); row++) {
      cells.fill(1, row * GRID + first, row * GRID + end);
    }
  }
  return cells.reduce((sum, cell) => sum + cell, 0) / cells.length;
}
