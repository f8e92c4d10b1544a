/*
 * Checks the reading order of pages 595 points wide. Each run's text is a letter or digit for its
 * place, so the joined output shows the order at a glance.
 */
import { expect, test } from "vitest";
import type { TextRun } from "../read-page.ts";
import { lines, run } from "../testing/pages.ts";
import { orderColumns } from "./columns.ts";
import { buildFragments } from "./fragments.ts";

/** Full lines that carry the letter of their place. */
const column = (letter: string, count: number, x: number, base: number, bold = false) =>
  lines(Array(count).fill(letter), x, base, { w: 220, bold });
/**
 * The sides cover 50 to 270 and 320 to 540, which leaves the gutter between; 220 points is over a
 * quarter of the page, so these lines count as wide.
 */
const both = (count: number, base: number, bold = false) => [
  ...column("L", count, 50, base, bold),
  ...column("R", count, 320, base, bold),
];
const across = (base: number) => run("T", 100, base, { w: 400 });
const cells = (base: number) => [50, 150, 350, 450].map((x, index) => run(String(index), x, base));

// Two rows give four wide lines, one short of the five needed. Twenty-four a side pass the running
// text minimum of 20, so level paragraphs no longer make a table.
test.each<[string, TextRun[], string]>([
  ["stretches between full lines", [across(80), ...both(3, 100), across(150), ...both(3, 170)], "TLLLRRRTLLLRRR"],
  ["too few lines", both(2, 100), "LRLR"],
  ["bold heads make a table", [...both(1, 100, true), ...both(3, 112)], "LR".repeat(4)],
  ["so do level rows", [...both(3, 100), ...both(3, 160)], "LR".repeat(6)],
  ["but not level paragraphs of full columns", [...both(12, 100), ...both(12, 260)], "L".repeat(24) + "R".repeat(24)],
  [
    "a table as wide as the page keeps its rows",
    [...both(3, 100), ...[150, 162, 174].flatMap(cells)],
    "LLLRRR012301230123",
  ],
])("%s", (_, runs, order) => {
  expect(
    orderColumns(buildFragments(runs), 595)
      .map(({ text }) => text)
      .join(""),
  ).toBe(order);
});
