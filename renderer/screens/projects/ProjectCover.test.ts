/*
 * Pins the hash that picks a cover, so that projects keep their style when it is rewritten.
 */
import { expect, test } from "vitest";
import { coverStyle } from "./ProjectCover.tsx";

test("a cover follows from the text", () => {
  expect(coverStyle("")).toBe("exam");
  // 97 × 31 + 98 = 3105, and 3105 mod 6 = 3
  expect(coverStyle("ab")).toBe("solve");
  expect(coverStyle("0a1b2c3d-0000-4000-8000-00000000000a")).toBe("lesson");
});
