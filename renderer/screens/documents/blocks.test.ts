/*
 * These cases pin three block helpers: the frame drawn over a page image, the closure over
 * subsections, and the one-line preview.
 */
import { expect, test } from "vitest";
import type { DocumentView } from "#core/documents/view.ts";
import { blockPreviewText, pageBoxRect, sectionWithDescendants } from "./blocks.ts";

test("a block's frame has a margin of equal width and stays on the page", () => {
  // The vertical margin is 8 × 1000 / 1400 ≈ 5.71, so the top is 200 − 5.71 ≈ 194.3.
  expect(pageBoxRect({ x: 0.1, y: 0.2, w: 0.3, h: 0.1 }, 1000, 1400)).toEqual({
    x: 92,
    y: 194.3,
    width: 316,
    height: 111.4,
  });
  expect(pageBoxRect({ x: 0, y: 0.5, w: 1, h: 0.5 }, 1000, 1000)).toEqual({ x: 0, y: 492, width: 1000, height: 508 });
});

test("a section's descendants are found in any order", () => {
  // Here s3 comes before its parent s2, so a single pass would miss it and only the second one
  // adds it.
  const sections = [
    ["s3", "s2"],
    ["s4", null],
    ["s2", "s1"],
    ["s1", null],
  ].map(([id, parentId]) => ({ id, parentId }));
  const view = { sections } as DocumentView;
  expect([...sectionWithDescendants(view, "s1")].sort()).toEqual(["s1", "s2", "s3"]);
});

test("a preview is one line of 160 characters", () => {
  const cell = { row: 0, col: 0, rowSpan: 1, colSpan: 1, header: false };
  expect(blockPreviewText({ text: "", cells: ["Hàm\nsố ", "y = x"].map((text) => ({ ...cell, text })) })).toBe(
    "Hàm số | y = x",
  );
  expect(blockPreviewText({ text: "ư".repeat(161), cells: null })).toBe(`${"ư".repeat(160)}…`);
});
