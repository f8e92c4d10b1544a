/*
 * Encodes one generated gray landscape in several formats and compares the decoded levels with the
 * source, then checks which files are refused and how raw pixels turn into dark ink on a light
 * ground.
 */
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { landscape } from "#core/testing/pictures.ts";
import { decodePicture } from "./decode-picture.ts";
import { toGrayPicture } from "./gray-picture.ts";

/**
 * At 4 bits a pixel, 37 pixels take 18.5 bytes, so a palette row ends in the middle of a byte.
 */
const { width, height, data } = landscape(37, 23);
const picture = () => sharp(data, { raw: { width, height, channels: 1 } });

// The number is the largest difference allowed at any pixel, in gray levels; 16 colours must stand
// for the whole range, hence 20.
test.each<[string, (picture: Sharp) => Sharp, number]>([
  ["gray PNG with every filter", (p) => p.toColourspace("b-w").png({ adaptiveFiltering: true }), 0],
  ["RGBA PNG", (p) => p.ensureAlpha().png({ adaptiveFiltering: true }), 0],
  ["16-bit PNG", (p) => p.toColourspace("rgb16").png({ adaptiveFiltering: true }), 1],
  ["4-bit palette PNG", (p) => p.png({ colours: 16, dither: 0 }), 20],
  ["progressive JPEG", (p) => p.jpeg({ quality: 100, progressive: true }), 3],
])("decodes a %s", async (_, encode, tolerance) => {
  const decoded = await decodePicture(await encode(picture()).toBuffer());
  expect(decoded).toMatchObject({ width, height });
  expect(Math.max(...decoded!.data.map((level, at) => Math.abs(level - data[at]!)))).toBeLessThanOrEqual(tolerance);
});

test("gives nothing for what it cannot or must not decode", async () => {
  const [png, jpeg] = [await picture().png().toBuffer(), await picture().jpeg().toBuffer()];
  // A frame header claiming 65520 by 65520 pixels with a valid component count. It follows the
  // scan data, where reading only the leading segments would miss it.
  const hugeFrame = Uint8Array.of(0xff, 0xc0, 0, 17, 8, 0xff, 0xf0, 0xff, 0xf0, 3, 0);
  const files = [
    await picture().png({ progressive: true }).toBuffer(),
    await picture().gif().toBuffer(),
    png.subarray(0, 100),
    png.subarray(0, 12),
    Buffer.concat([jpeg.subarray(0, -2), hugeFrame]),
  ];
  expect(await Promise.all(files.map(decodePicture))).toEqual(files.map(() => undefined));
});

// Each case holds three pixels, the first being the ink. The single bits are read from the highest
// down: 0, 1, 1, then five of padding.
test.each([
  ["black on nothing", 3, [0, 0, 0, 255, ...Array(8).fill(0)]],
  ["white on nothing", 3, [255, 255, 255, 255, ...Array(8).fill(0)]],
  ["white on black", 2, [255, 255, 255, ...Array(6).fill(0)]],
  ["single bits", undefined, [0b0110_0000]],
])("%s becomes dark on light", (_, kind, bytes) =>
  expect(toGrayPicture({ width: 3, height: 1, kind, data: Uint8Array.from(bytes) })?.data).toEqual(
    Uint8Array.of(0, 255, 255),
  ),
);
