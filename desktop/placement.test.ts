import { expect, test } from "vitest";
import { belowTitleBar } from "./placement.ts";

const areas = [
  { x: 0, y: 0, width: 1440, height: 900 },
  { x: 1440, y: 30, width: 1920, height: 1050 },
];

test.each([
  ["filling a display", [0, 0, 1440, 900], [0, 37, 1440, 863]],
  ["at the top of the second", [1500, 30, 1280, 600], [1500, 67, 1280, 600]],
  ["where its title bar shows", [0, 20, 1440, 880], [0, 20, 1440, 880]],
])("a window %s can be moved", (_, [x, y, width, height], expected) => {
  expect(Object.values(belowTitleBar({ x: x!, y: y!, width: width!, height: height! }, areas))).toEqual(expected);
});
