/*
 * Checks placeDialog with an anchor that has room on the wished side, some that need another side,
 * and one that leaves no room at all.
 */
import { expect, test } from "vitest";
import { placeDialog } from "./placement.ts";

// Window and dialog are the same in each row, so left is held between 12 and 928, top between 12
// and 428.
test.each([
  ["on its side", { left: 0, top: 0, width: 240, height: 600 }, "right", { left: 256, top: 220 }],
  ["above what stands at the bottom", { left: 20, top: 560, width: 32, height: 32 }, "below", { left: 12, top: 384 }],
  ["beside what stands at the bottom", { left: 20, top: 560, width: 32, height: 32 }, "right", { left: 68, top: 428 }],
  ["below what is wide", { left: 300, top: 200, width: 900, height: 40 }, "right", { left: 580, top: 256 }],
  ["on what fills the window", { left: 0, top: 0, width: 1280, height: 600 }, "left", { left: 12, top: 220 }],
] as const)("the dialog stands %s", (_, anchor, side, place) =>
  expect(placeDialog(anchor, side, { width: 340, height: 160 }, { width: 1280, height: 600 })).toEqual(place),
);
