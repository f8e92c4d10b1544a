/*
 * The label shown for a passage, the order of hits and the cut of an excerpt are checked here with
 * small literal inputs.
 */
import { expect, test } from "vitest";
import { bestFirst, passagePathLabel, sourceExcerpt } from "./passages.ts";

const PATH = "Chương II › Điều 7. Quyền của học sinh";

// “Điều 70” must not count as containing “Điều 7”: a bare prefix is no match.
test.each([
  [PATH, null, PATH],
  [PATH, "Điều 7", PATH],
  [PATH, "chương 2", PATH],
  [PATH, "Khoản 2 Điều 7", `${PATH} · Khoản 2 Điều 7`],
  ["Điều 70", "Điều 7", "Điều 70 · Điều 7"],
  ["", "Slide 3", "Slide 3"],
])("under “%s”, the label %s", (path, label, expected) => {
  expect(passagePathLabel({ path, label })).toBe(expected);
});

test("a hit is listed before the context that shares its score", () => {
  const found = [
    { why: "parent", score: 1 },
    { why: "fts", score: 0.5 },
    { why: "fts", score: 1 },
    { why: "label", score: 1 },
  ] as const;
  expect(bestFirst(found)).toEqual([found[3], found[2], found[0], found[1]]);
});

test.each([
  [true, "$x^2 + y^2$…"],
  [false, "$x^2…"],
])("the cut of an excerpt parts no formula (the file has formulas: %s)", (hasFormulas, end) => {
  // These 276 characters put the formula at 276 to 287, so the limit of 280 falls inside it.
  const start = "chữ ".repeat(69);
  expect(sourceExcerpt({ text: `${start}$x^2 + y^2$ và nữa` }, hasFormulas)).toBe(start + end);
});
