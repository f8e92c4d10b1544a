/*
 * Reads the real stylesheets, fonts and scripts of the installed packages through one shared
 * PrintAssets, and counts font faces in the CSS that it returns. The last test builds a second
 * instance on an empty resources folder, to see that a failed read is not kept.
 */
import { cpSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { FONT_FAMILIES } from "#core/teach/fonts.ts";
import { testFolder } from "#data/testing/store.ts";
import { PrintAssets, printAssetPaths } from "./print-assets.ts";

const assets = PrintAssets({ isPackaged: false });
const count = (css: string, pattern: RegExp) => css.match(pattern)?.length ?? 0;
const VIETNAMESE_FACE = /U\+1EA0-1EF9/g;

test("the stylesheet of documents names no file, and has four scripts in each of three faces", () => {
  const css = assets.printCss();
  expect(css).not.toMatch(/url\((?!data:font\/woff2;base64,)/);
  expect(count(css, /font-family: 'Noto Serif'/g)).toBe(12);
  expect(count(css, VIETNAMESE_FACE)).toBe(3);
});

test.each(FONT_FAMILIES)("%s has its Vietnamese letters", (family) => {
  const { fontCss } = assets.deckAssets([family]);
  // Each weight brings two faces, Latin and Vietnamese, so half of them must have the Vietnamese
  // range.
  expect(count(fontCss, VIETNAMESE_FACE)).toBe(count(fontCss, /@font-face/g) / 2);
  expect(fontCss).toContain(`font-family: '${family}'`);
});

test("a display family brings its bold faces only, and the order of families does not count", () => {
  const entry = assets.deckAssets(["Oswald", "Lora", "Oswald"]);
  // Lora gives two faces each of 400 and 700, Oswald two of 700.
  expect(entry.fontCss.match(/(?<=font-weight: )\d+/g)).toEqual(["400", "400", "700", "700", "700", "700"]);
  // toBe asks for the same object: the sorted key finds the kept entry.
  expect(assets.deckAssets(["Lora", "Oswald"])).toBe(entry);
});

test("a missing file fails the call, and the next call tries again", () => {
  const installed = { isPackaged: true, resourcesPath: testFolder() };
  const packaged = PrintAssets(installed);
  expect(packaged.mathCss).toThrow(/ENOENT/);
  const { typesetter } = printAssetPaths({ isPackaged: false });
  // The typesetter's folder is enough, as mathCss reads nothing else.
  cpSync(typesetter, join(installed.resourcesPath, "exam-assets/katex"), { recursive: true });
  expect(packaged.mathCss()).toBe(assets.mathCss());
});
