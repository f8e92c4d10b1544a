/*
 * Runs real pictures through the logo and luminance functions and reads the results back. The logo
 * cases follow the steps of normalizeLogo in order: kept as it is, scaled as PNG, turned into
 * JPEG, refused. The luminance cases use single-colour pictures, whose mean can be worked out by
 * hand.
 */
import sharp from "sharp";
import { expect, test } from "vitest";
import { meanLuminance, normalizeLogo } from "./pixels.ts";

const picture = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } });

/** Noise does not compress: its PNG is too long for a logo. */
const noise = (width: number, height: number) => {
  const pixels = Buffer.alloc(width * height * 3);
  for (let at = 0, seed = 1; at < pixels.length; at += 1) {
    // A fixed seed makes the noise the same on every run. The product stays below 2^53, so the
    // arithmetic is exact, and the buffer keeps only the low byte of each number.
    seed = (seed * 48271) % 2147483647;
    pixels[at] = seed;
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } });
};

const read = async (url: string) => {
  const { format, width, height } = await sharp(Buffer.from(url.split(",")[1]!, "base64")).metadata();
  return `${format} ${width} × ${height}`;
};

test("a logo is kept when it fits, else scaled into its box, else made a JPEG", async () => {
  const small = await picture(300, 100, "#4547d8").png().toBuffer();
  // Compares the whole URL, which shows that a fitting logo is passed on byte for byte and not
  // encoded again.
  expect(await normalizeLogo(small)).toBe(`data:image/png;base64,${small.toString("base64")}`);
  expect(await read(await normalizeLogo(await picture(1280, 320, "#4547d8").png().toBuffer()))).toBe("png 640 × 160");
  expect(await read(await normalizeLogo(await noise(1000, 500).png().toBuffer()))).toBe("jpeg 640 × 320");
});

test("what is no logo is refused", async () => {
  const png = await picture(20, 20, "#000").png().toBuffer();
  // One missing byte cuts the closing chunk, so the structure check refuses the file before any
  // decoding.
  await expect(normalizeLogo(png.subarray(0, -1))).rejects.toThrow("not a whole image");
  const broken = Buffer.from(png);
  // Zeros only the compressed data. The 8 bytes left before the IEND type are the IDAT checksum
  // and the IEND length, so the chunk walk still succeeds and the decoder is what fails.
  broken.fill(0, png.indexOf("IDAT") + 4, png.indexOf("IEND") - 8);
  await expect(normalizeLogo(broken)).rejects.toThrow("the logo does not decode");
});

// Half transparent black has opacity 128, so white adds 127 to each channel, and 127 / 255 is
// 0.498.
test.each([
  ["black", "#000000", 0],
  ["white", "#ffffff", 1],
  ["green", "#00ff00", 0.587],
  ["transparent, which is white", "#00000000", 1],
  ["half transparent black", "#00000080", 0.498],
])("the luminance of %s", async (_, colour, expected) => {
  expect(await meanLuminance(await picture(64, 64, colour).png().toBuffer())).toBeCloseTo(expected, 2);
});

test("a broken picture has no luminance", async () => {
  expect(await meanLuminance((await picture(64, 64, "#000").png().toBuffer()).subarray(0, 60))).toBeNull();
});
