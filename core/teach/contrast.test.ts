/*
 * Checks the measuring of a palette's contrasts and the mending of those too low, starting from a
 * palette that has no fault.
 */
import { expect, test } from "vitest";
import { contrastRatio, fixThemeContrast, themeContrastProblems } from "./contrast.ts";

const [white, black, navy] = ["#ffffff", "#000000", "#102040"];
const sound = {
  nen: white,
  nen2: "#f0f0f0",
  dam: navy,
  chu: black,
  chuPhu: "#777777",
  nhan: navy,
  nhan2: null,
  vien: navy,
};

test("problems are told with the measured ratio", () => {
  expect(contrastRatio(white, black)).toBeCloseTo(21);
  // The grey measures about 4.48 on white: it prints as 4,5 but fails, because the unrounded ratio
  // is compared.
  expect(themeContrastProblems({ ...sound, chu: "#777777", chuPhu: white })).toEqual([
    "Chữ trên nền sáng tương phản 4,5:1, cần từ 4,5:1",
    "Chữ trên nền sáng thứ hai tương phản 3,9:1, cần từ 4,5:1",
    "Chữ phụ trên nền sáng tương phản 1,0:1, cần từ 3:1",
  ]);
});

// In the last case no candidate reads on both black and white, so `nen2` becomes `nen`. The search
// then skips the old `chu` and takes the first substitute readable on white.
test.each([
  [{}, {}],
  [{ chu: white }, { chu: navy }],
  [{ chuPhu: white }, { chuPhu: black }],
  [
    { nen2: black, dam: "#eeeeee" },
    { nen2: white, chu: "#1b1b1f" },
  ],
])("a palette with %j is mended by %j", (fault, mend) => {
  expect(fixThemeContrast({ ...sound, ...fault })).toEqual({ ...sound, ...fault, ...mend });
});
