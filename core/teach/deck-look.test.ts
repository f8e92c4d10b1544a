/*
 * Runs sample looks, templates, slide checks and frame messages through their zod schemas and
 * checks whether each is accepted. The look tables and the template test build on shared fixtures,
 * varied by spreading one changed field over a valid value, so a refusal points at that field.
 * Parsed output is examined just for palette colours and the kind of a look.
 */
import { expect, test } from "vitest";
import { DeckFrameMessage } from "./deck-frame.ts";
import { DeckLook, HexColour, isKieu2Look, Kieu1Look, Kieu2Look, sizeClassForGrade } from "./deck-look.ts";
import { DeckTemplateLook } from "./deck-template.ts";
import { DEFAULT_SLIDE_CHECK, SlideCheck } from "./slide.ts";

/**
 * `nen` and `nhan` hold capitals, which a palette lowers before it matches the colour pattern.
 */
const mau = {
  nen: "#FFFFFF",
  nen2: "#f5f5f5",
  dam: "#102030",
  chu: "#111111",
  chuPhu: "#444444",
  nhan: "#AbCdEf",
  nhan2: null,
  vien: "#dddddd",
};
const kieu2 = { huong: "Gọn", mau, the: "vien", bo: 0, chuyen: "mo", vao: "khong" };
const phong = { tieuDe: "Lexend", than: "Lexend" };
/**
 * Both families are in `FONT_CATALOGUE` but not in `SLIDE_FONTS`, so this pair passes wherever
 * `anyFonts` applies and fails in `Kieu1Look`.
 */
const otherFonts = { tieuDe: "Montserrat", than: "Bitter" };

// Lengths sit on the limits: 4000 characters of stylesheet pass for the second kind, 4001 do not.
// "Oswald" is refused for the body because its `than` is false. `Kieu1Look` is a strict object, so
// `kieu2` is an unknown key there.
test.each([
  ["stored without a style", DeckLook, { css: "", phong: otherFonts }, true],
  ["stored with a style", DeckLook, { css: "", phong, kieu2 }, true],
  ["stored with a title font for the body", DeckLook, { css: "", phong: { ...phong, than: "Oswald" } }, false],
  ["of the first kind", Kieu1Look, { css: "x".repeat(24_000), phong }, true],
  ["of the first kind with a font outside its list", Kieu1Look, { css: "", phong: otherFonts }, false],
  ["of the first kind with a style", Kieu1Look, { css: "", phong, kieu2 }, false],
  ["of the second kind", Kieu2Look, { css: "x".repeat(4000), phong: otherFonts, kieu2 }, true],
  ["of the second kind without a style", Kieu2Look, { css: "", phong }, false],
  ["of the second kind with a long stylesheet", Kieu2Look, { css: "x".repeat(4001), phong, kieu2 }, false],
  ["with an odd corner radius", Kieu2Look, { css: "", phong, kieu2: { ...kieu2, bo: 12 } }, false],
  ["with a short colour", Kieu2Look, { css: "", phong, kieu2: { ...kieu2, mau: { ...mau, chu: "#111" } } }, false],
])("a look %s", (_, schema, look, ok) => {
  expect(schema.safeParse(look).success).toBe(ok);
});

test("the kind of a look is told by its style, and palette colours become lower case", () => {
  const look = DeckLook.parse({ css: "", phong, kieu2 });
  expect(look.kieu2?.mau).toMatchObject({ nen: "#ffffff", nhan: "#abcdef", nhan2: null });
  expect([look, DeckLook.parse({ css: "", phong }), null].map(isKieu2Look)).toEqual([true, false, false]);
  // Grade 5 is the last with large text.
  expect([5, 6].map(sizeClassForGrade)).toEqual(["lon", "thuong"]);
});

test("templates: colours are lower case already, a logo is PNG or JPEG, old looks lack `toi`", () => {
  const look = { ten: "", mau: ["#abcdef"], phong, logo: null, nen: { anh: null, mau: null } };
  expect(DeckTemplateLook.safeParse(look).success).toBe(true);
  expect(DeckTemplateLook.safeParse({ ...look, logo: "data:image/png;base64,AAA=" }).success).toBe(true);
  expect(DeckTemplateLook.safeParse({ ...look, logo: "data:image/gif;base64,AAA=" }).success).toBe(false);
  // `HexColour` alone does not change letter case, unlike the palette's colours, so capitals are
  // refused.
  expect(HexColour.safeParse("#ABCDEF").success).toBe(false);
});

test("a slide check is bounded", () => {
  expect(SlideCheck.safeParse(DEFAULT_SLIDE_CHECK).success).toBe(true);
  expect(SlideCheck.safeParse({ ...DEFAULT_SLIDE_CHECK, cau: [0, 11, 0, 0] }).success).toBe(false);
  expect(SlideCheck.safeParse({ ...DEFAULT_SLIDE_CHECK, loi: Array(11).fill("") }).success).toBe(false);
});

// The objects are strict, so a `slide` message with an extra `id` fails. "*" stands in for a slide
// id in `error` messages.
test.each([
  [{ lx: "text", id: "s0001", t: 0, html: "x".repeat(4000) }, true],
  [{ lx: "text", id: "s0001", t: 0, html: "x".repeat(4001) }, false],
  [{ lx: "text", id: "S0001", t: 0, html: "" }, false],
  [{ lx: "error", id: "*", message: "" }, true],
  [{ lx: "exit", n: -1 }, false],
  [{ lx: "slide", n: 0, id: "s0001" }, false],
])("message %# of a deck frame", (message, ok) => {
  expect(DeckFrameMessage.safeParse(message).success).toBe(ok);
});
