/*
 * Places saved rectangles on one or two displays, the primary one first, and compares the result.
 */
import { expect, test } from "vitest";
import { placeWindow } from "./placement.ts";

/**
 * A window 1400 wide fits up to x = 1920 − 1400 = 520, which two cases expect.
 */
const first = { x: 0, y: 0, width: 1920, height: 1040 };
/**
 * Starts where the first ends: from x = 1320, a width of 1400 shows 600 px there and 800 here.
 */
const second = { x: 1920, y: 0, width: 1920, height: 1040 };
const small = { x: 0, y: 0, width: 1024, height: 560 };

test.each([
  ["where it was", [100, 50, 1400, 800], [first], [100, 50, 1400, 800]],
  ["a display that is gone: on the primary one, inside it", [2500, 300, 1900, 1000], [first], [20, 40, 1900, 1000]],
  ["a strip of 80 px does not count", [1840, 0, 1400, 800], [first], [520, 0, 1400, 800]],
  ["the primary display, although another shows a strip", [3760, 0, 1400, 800], [first, second], [520, 0, 1400, 800]],
  ["the display that shows more of it", [1320, 100, 1400, 800], [first, second], [1920, 100, 1400, 800]],
  ["never smaller than the minimum", [10, 10, 1000, 500], [first], [10, 10, 1280, 600]],
  ["but not larger than the display", [10, 10, 1000, 500], [small], [0, 0, 1024, 560]],
])("the window opens: %s", (_, saved, areas, expected) => {
  const [x, y, width, height] = saved as [number, number, number, number];
  // The remaining fields are compared as a list, so their order counts.
  const { maximized, ...placed } = placeWindow({ x, y, width, height, maximized: true }, areas)!;
  expect([Object.values(placed), maximized]).toEqual([expected, true]);
});
