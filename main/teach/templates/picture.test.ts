/*
 * Builds small pictures with sharp, plants extra data in them and checks at the byte level what
 * the cleaning in picture.ts leaves. The cleaned bytes are also decoded again, so a change that
 * drops a needed chunk or segment shows up as changed pixels. Size limits, logo scaling and
 * blending onto white are checked on plain numbers or a patched header, without decoding.
 */
import sharp from "sharp";
import { expect, test } from "vitest";
import { fitLogoBox, flattenOnWhite, imageHeaderSize, stripImageMetadata, tooManyPixels } from "./picture.ts";

const blank = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: "#d24" } });

/** Everything between the markers of a JPEG or the chunks of a PNG that tells more than the picture. */
const SECRET = "Nguyen Van A";

test.each(["png", "jpeg"] as const)("a %s keeps its picture and loses what else it tells", async (kind) => {
  const told = await blank(40, 30)
    .withExif({ IFD0: { Copyright: SECRET, Software: SECRET } })
    .toFormat(kind, { progressive: true })
    .toBuffer();
  // Proves that the text really was embedded; without this the later check for its absence would
  // pass for nothing.
  expect(told.includes(Buffer.from(SECRET))).toBe(true);
  const clean = Buffer.from(stripImageMetadata(Buffer.concat([told, Buffer.from("after the end")]))!);
  expect(clean.includes(Buffer.from(SECRET))).toBe(false);
  expect(clean.includes(Buffer.from("after"))).toBe(false);
  expect(imageHeaderSize(clean)).toEqual({ width: 40, height: 30 });
  const pixels = (picture: Buffer) => sharp(picture).raw().toBuffer();
  expect(await pixels(clean)).toEqual(await pixels(told));
  // No shorter beginning of it is a whole picture.
  for (let end = 0; end < clean.length; end += 1) expect(stripImageMetadata(clean.subarray(0, end))).toBeNull();
});

test("a JFIF thumbnail and comments go, Adobe's colour segment stays", async () => {
  const jpeg = await blank(8, 8).jpeg().toBuffer();
  // The length counts its own two bytes but not the marker, hence body.length + 2. It is written
  // into a single byte, so a body may hold at most 253 bytes.
  const segment = (marker: number, text: string) => {
    const body = Buffer.from(text, "latin1");
    return Buffer.concat([Buffer.from([255, marker, 0, body.length + 2]), body]);
  };
  const jfif = segment(224, "JFIF\0\x01\x02\x00\x00\x01\x00\x01\x01\x01thumb");
  const adobe = segment(238, "Adobe\0\x64\0\0\0\0\x01");
  // The extra segments go right behind the two-byte start marker, ahead of any JFIF segment of the
  // encoder. Only the first JFIF is kept, so the expected beginning is exact.
  const noisy = Buffer.concat([jpeg.subarray(0, 2), jfif, segment(254, "comment"), adobe, jpeg.subarray(2)]);
  const clean = Buffer.from(stripImageMetadata(noisy)!);
  const bare = Buffer.from("\xff\xe0\0\x10JFIF\0\x01\x02\x00\x00\x01\x00\x01\0\0", "latin1");
  expect(clean.subarray(2, 2 + bare.length + adobe.length)).toEqual(Buffer.concat([bare, adobe]));
  expect(clean.includes("comment") || clean.includes("thumb")).toBe(false);
});

test("sizes and pixels", async () => {
  const png = await blank(1, 1).png().toBuffer();
  const declared = (width: number, height: number) => {
    // Overwrites the width and height in the PNG header. The header checksum no longer matches,
    // which is harmless here because only the size fields are read.
    const copy = Buffer.from(png);
    copy.writeUInt32BE(width, 16);
    copy.writeUInt32BE(height, 20);
    return copy;
  };
  // 4000 × 4000 is exactly 16,000,000 and still allowed; 5000 × 4000 exceeds it, and a side of
  // zero is refused as well.
  expect([declared(4000, 4000), declared(5000, 4000), declared(0, 5)].map(tooManyPixels)).toEqual([false, true, true]);
  // 1280 × 320 is halved by its width, 100 × 50 is not enlarged, and 5000 × 1 would round to a
  // height of 0 but is held at 1.
  expect([fitLogoBox(1280, 320), fitLogoBox(100, 50), fitLogoBox(5000, 1)]).toEqual([
    { width: 640, height: 160 },
    { width: 100, height: 50 },
    { width: 640, height: 1 },
  ]);
  expect([...flattenOnWhite(Uint8Array.of(0, 0, 0, 0, 9, 8, 7, 255))]).toEqual([255, 255, 255, 255, 9, 8, 7, 255]);
});
