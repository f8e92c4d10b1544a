import { expect, test } from "vitest";
import { passagePathLabel } from "./passages.ts";

const PATH = "Chương II › Điều 7. Quyền của học sinh";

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
