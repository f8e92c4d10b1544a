/*
 * Checks on pages of black bands, 50 rows apart, that only low print doubles the page, and only
 * within the size limit.
 */
import { expect, test } from "vitest";
import { paintGray, WHITE } from "./gray.ts";
import { enlargeSmallPrint } from "./small-print.ts";

test.each([
  ["small print", 10, 600, 1200],
  ["large print", 30, 600, 600],
  ["small print on a page that would outgrow the limit", 10, 2000, 2000],
  ["no print", 0, 600, 600],
])("%s", (_, lineHeight, height, expected) => {
  // Ink in each fourth column reaches all eight strips, which are 25 pixels wide.
  const page = paintGray({ width: 200, height }, (x, y) => (x % 4 === 0 && y % 50 < lineHeight ? 0 : WHITE));
  expect(enlargeSmallPrint(page).height).toBe(expected);
});
