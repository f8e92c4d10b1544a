import { expect, test } from "vitest";
import { DEFAULT_SLIDE_CHECK } from "#core/teach/slide.ts";
import { WATER } from "#dev/backend/answers/deck/looks.ts";
import { testSlides, testTemplate } from "../../testing/slides.ts";
import { deckDocument } from "./document.ts";
import { deckFonts, fontVariablesCss } from "./fonts.ts";
import type { DeckPageOptions } from "./page-options.ts";
import { readableTextOnTemplate } from "./theme-variables.ts";

const page = (given: Partial<DeckPageOptions>) =>
  deckDocument({
    ...{ slides: [], look: null, template: null, mode: "chieu", start: 0, watermark: false },
    ...{ fontCss: "", mathCss: "", three: "/* the 3D library */" },
    ...given,
  });

test("only a page with a slide that runs 3D pays for the library", () => {
  const scene = { js: "LX.view3d(S)" };
  expect(page({ slides: testSlides({ js: "draw()" }, scene) })).toContain("the 3D library");
  const hung = page({
    slides: testSlides({ js: "draw()" }, { ...scene, kiemTra: { ...DEFAULT_SLIDE_CHECK, treo: true } }),
  });
  expect(hung).toContain('id="s0001"');
  expect(hung).not.toMatch(/the 3D library|LX\.view3d\(S\)/);
});

test("nothing of a look or a template gets out of its place", () => {
  const template = testTemplate({
    logo: 'data:image/png;base64,AA" onload="x',
    nen: { anh: "https://example.com/a.png", mau: "red;}evil{" },
  });
  const html = page({ slides: testSlides({}), template, look: { ...WATER, css: "</STYLE><b>" } });
  expect(html).toContain(String.raw`<style><\/STYLE><b></style>`);
  expect(html).not.toMatch(/onload|example\.com|evil/);
});

test("a template's fonts stand before those of the page, and its colours keep their places", () => {
  const template = testTemplate({
    phong: { tieuDe: 'Times "New}; Roman', than: " lexend" },
    mau: ["#111111", "x", "#333333"],
  });
  expect(fontVariablesCss(null, template)).toBe(
    ':root{--lx-phong-tieu-de:"Times New Roman", "Noto Serif", serif;--lx-phong-than:"Lexend", sans-serif;--lx-mau-1:#111111;--lx-mau-3:#333333}',
  );
  expect(deckFonts(WATER, template)).toEqual(["Noto Serif", "Lexend", "Be Vietnam Pro"]);
});

test.each([
  ["a light colour", { mau: "#ffffff" }, undefined, "#102030"],
  ["a dark colour", { mau: "#001030" }, undefined, "#fdfdf0"],
  ["a dark colour, and only dark ones to choose", { mau: "#001030" }, ["#102030"], "#f7f5f0"],
  ["a dark picture", { mau: null, toi: true }, undefined, "#f7f5f0"],
  ["nothing", { mau: null }, undefined, "#1b1b1f"],
])("text on a template whose background is %s", (_, nen, mau, colour) => {
  expect(readableTextOnTemplate(testTemplate({ nen: { anh: null, ...nen }, ...(mau && { mau }) }))).toBe(colour);
});
