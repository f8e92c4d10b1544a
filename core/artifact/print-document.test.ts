import { expect, test } from "vitest";
import { PRINT_CLASSES, PrintBlock } from "./print-document.ts";

test("printed text nests, blocks do not", () => {
  const paragraph = (...c: unknown[]) => PrintBlock.safeParse({ t: "p", cls: ["center"], c }).success;
  const text = { t: "text", s: "a" };
  expect(paragraph({ t: "em", c: [{ t: "strong", c: [text, { t: "math", tex: "x", display: true }] }] })).toBe(true);
  expect(paragraph({ t: "em", c: [{ t: "strong", c: Array(501).fill(text) }] })).toBe(false);
  expect(paragraph({ t: "em", c: [{ t: "strong", c: [{ t: "underline", c: [] }] }] })).toBe(false);
  expect(paragraph({ t: "math", tex: "x", display: false })).toBe(false);
  expect(paragraph({ t: "p", cls: [], c: [] })).toBe(false);
  expect(new Set(PRINT_CLASSES).size).toBe(34);
});
