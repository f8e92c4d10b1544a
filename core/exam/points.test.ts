import { expect, test } from "vitest";
import { formatPoints } from "./points.ts";

test("points have a decimal comma and at least one decimal", () => {
  expect([750, 725, 705, 1000, 1, 0].map(formatPoints)).toEqual(["7,5", "7,25", "7,05", "10,0", "0,01", "0,0"]);
});
