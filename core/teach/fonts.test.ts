/*
 * Checks how `resolveFont` maps free font names onto known families, by body use and by table.
 */
import { expect, test } from "vitest";
import { FONT_CATALOGUE, resolveFont, SLIDE_FONTS } from "./fonts.ts";

// "Playfair Display" is known but unfit for body text, and its name matches no serif word.
// "Bookman" matches through "book"; "Sans Serif" is held back by "sans". "toString" finds nothing
// because the lookup goes through own keys.
test.each([
  ["  lexend ", true, "Lexend"],
  ["PLAYFAIR DISPLAY", false, "Playfair Display"],
  ["Playfair Display", true, "Be Vietnam Pro"],
  ["Times New Roman", true, "Noto Serif"],
  ["PT Serif", false, "Noto Serif"],
  ["Bookman Old Style", true, "Noto Serif"],
  ["Noto Sans", true, "Be Vietnam Pro"],
  ["Sans Serif", true, "Be Vietnam Pro"],
  ["toString", false, "Be Vietnam Pro"],
  ["", true, "Be Vietnam Pro"],
])("the font %j (for body text: %s) becomes %s", (name, forBody, family) => {
  expect(resolveFont(name, forBody)).toBe(family);
});

test("a family outside the searched table is replaced", () => {
  expect(resolveFont("Montserrat", false, FONT_CATALOGUE)).toBe("Montserrat");
  expect(resolveFont("Montserrat", false, SLIDE_FONTS)).toBe("Be Vietnam Pro");
  expect(resolveFont("Source Serif 4", true, SLIDE_FONTS)).toBe("Noto Serif");
});
