/*
 * Checks how the font name and the mode together decide which characters become symbols.
 */
import { expect, test } from "vitest";
import { mapSymbolText } from "./symbol-fonts.ts";

// ® is code 174, an arrow in Symbol, so "all" maps it while "ascii", ending at "~", keeps it.
test.each([
  ["ap®", "Symbol", "ascii", "απ®"],
  ["ap®", "ABCDEF+SymbolMT", "all", "απ→"],
  ["a\uF041\uF0FE", "Symbol", "none", "aΑ⎭"],
  ["a\uF061", "Segoe UI Symbol", "all", "aα"],
  ["\uF06C\uF0FC\uF041", "Wingdings", "none", "•✓\uF041"],
  ["l\uF06C\uF0B7", "Wingdings 2", "all", "l\uF06C•"],
] as const)("%s in %s, mode %s", (text, font, mode, mapped) => expect(mapSymbolText(text, font, mode)).toBe(mapped));
