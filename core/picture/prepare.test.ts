/*
 * Checks page preparation on pictures painted in code, so that their slopes, corners and tones are
 * known beforehand. Some cases run `preparePageImage` whole, then read the transform it reports
 * and single pixels of its result. Others call resizing, the slope estimate or the text check
 * directly. Where pixels are resampled, the expected values leave some room.
 */
import { expect, test } from "vitest";
import { isInk, landscape, scannedSheet } from "../testing/pictures.ts";
import { pictureLooksLikeText } from "./classify.ts";
import { type GrayImage, negative, paintGray, resizeGray } from "./gray.ts";
import { preparePageImage } from "./prepare.ts";
import { acceptSkew, estimateSkew } from "./skew.ts";

const levelAt = ({ width, data }: GrayImage, x: number, y: number) => data[y * width + x];
const blank = paintGray({ width: 300, height: 400 }, () => 230);
const fallingLight = (across: number) => 245 - 100 * across;

/** A sheet that is narrower at its top, on a dark desk; `clutter` is text that lies to its left. */
const photograph = (clutter: boolean) =>
  paintGray({ width: 900, height: 1000 }, (x, y) => {
    // Both run from 0 to 1 over the sheet, which spans x 200 to 700 at its top (y 100) and 150 to
    // 750 at its bottom (y 900).
    const down = (y - 100) / 800;
    const across = (x - 450) / (500 + 100 * down) + 0.5;
    if (down >= 0 && down < 1 && across >= 0 && across < 1) return isInk(600 * across, 800 * down) ? 40 : 220;
    return clutter && x < 120 && isInk(x + 60, y) ? 110 : 50;
  });

test("resizing averages what a pixel covers, and blends when it enlarges", () => {
  // At width 2 a pixel covers one and a half: (0 + 90 / 2) / 1.5 = 30. At width 6 the second
  // centre falls at 0.25, and 0.25 * 90 rounds to 23.
  const row = { width: 3, height: 1, data: Uint8Array.of(0, 90, 255) };
  expect([...resizeGray(row, 2, 1).data]).toEqual([30, 200]);
  expect([...resizeGray(row, 6, 1).data]).toEqual([0, 23, 68, 131, 214, 255]);
});

test.each([3, -7.3])("lines that fall by %s degrees are made level", (slope) => {
  const { image, transform } = preparePageImage(scannedSheet({ slope }), false);
  // The turn has the opposite sign of the slope, so their sum is near 0.
  expect(Math.abs(transform.skew + slope)).toBeLessThan(0.11);
  expect(acceptSkew(estimateSkew(image))).toBe(0);
});

// The negative does slope, but over half of it is dark, which ends the estimate at angle 0.
test.each([
  ["a level page", scannedSheet()],
  ["a blank page", blank],
  ["a negative", negative(scannedSheet({ slope: 3 }))],
])("%s is not turned", (_, page) => expect(acceptSkew(estimateSkew(page))).toBe(0));

test("a shadow is divided out, and a dark picture keeps its tones", () => {
  const sheet = scannedSheet({ light: fallingLight });
  const page = paintGray(sheet, (x, y) => (x < 200 && y < 200 ? 90 : levelAt(sheet, x, y)!));
  const { image } = preparePageImage(page, false);
  expect(levelAt(image, 570, 400)).toBeGreaterThan(245);
  expect(levelAt(image, 490, 418)).toBeLessThan(10);
  expect(levelAt(image, 100, 100)).toSatisfy((level) => level > 20 && level < 100);
});

test("a photographed sheet is cut out and straightened, unless text lies beside it or it is no photograph", () => {
  const { image, transform } = preparePageImage(photograph(false), true);
  const corners = [200 / 900, 0.1, 700 / 900, 0.1, 750 / 900, 0.9, 150 / 900, 0.9];
  // A precision of 1.8 allows 10 ** -1.8 / 2, about 0.008, or 7 pixels of the width.
  expect(transform.quad?.flat()).toEqual(corners.map((fraction) => expect.closeTo(fraction, 1.8)));
  // The width is the mean of top and bottom, (500 + 600) / 2.
  expect([image.width / 550, image.height / 800]).toEqual([expect.closeTo(1, 1), expect.closeTo(1, 1)]);
  expect([levelAt(image, 20, 20), levelAt(image, 520, 20)]).toEqual([255, 255]);
  expect(preparePageImage(photograph(true), true).transform.quad).toBeNull();
  expect(preparePageImage(photograph(false), false).transform.quad).toBeNull();
});

test.each([
  ["a scan", scannedSheet(), true],
  ["a page under falling light", scannedSheet({ light: fallingLight }), true],
  ["a blank page", blank, false],
  ["a landscape", landscape(400, 300), false],
  ["a single pixel", landscape(1, 1), false],
])("whether %s looks like text", (_, picture, looks) => expect(pictureLooksLikeText(picture)).toBe(looks));
