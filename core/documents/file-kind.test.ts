/*
 * Builds files as strings, one char code a byte, and checks the kind sniffed from them and the
 * width read from JPEG headers. Width alone is compared, since a quarter turn swaps the two sides.
 */
import { expect, test } from "vitest";
import { orientedImageSize, sniffFileKind } from "./file-kind.ts";

const bytes = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));
const COMPOUND = "\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1";

// The search window is 1024 + 5 bytes, so a PDF header at 1024 still wins over the ZIP signature,
// while at 1025 its last byte falls outside.
test.each([
  ["pdf", `${"PK\x03\x04".padEnd(1024)}%PDF-`],
  ["zip", `${"PK\x03\x04".padEnd(1025)}%PDF-`],
  ["encrypted_office", `${COMPOUND}E ${[..."EncryptedPackage"].join("\0")}\0`],
  ["legacy_office", `${COMPOUND}EncryptedPackage`],
  ["unknown", ""],
])("%s", (kind, text) => expect(sniffFileKind(bytes(text))).toBe(kind));

/**
 * Height 0x0bb8 = 3000 stands before width 0x0fa0 = 4000, so a width of 3000 means turned.
 */
const FRAME = "\xff\xc0\0\x0b\x08\x0b\xb8\x0f\xa0\x01\0\0\0";
const exif = (tiff: string) => `\xff\xe1\0${String.fromCharCode(tiff.length + 8)}Exif\0\0${tiff}`;
const bigEndian = (value: string) => exif(`MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0${value}\0\0`);

test.each([
  ["turned", bigEndian("\x06") + FRAME, 3000],
  ["turned, little-endian", exif("II*\0\x08\0\0\0\x01\0\x12\x01\x04\0\x01\0\0\0\x08\0\0\0") + FRAME, 3000],
  ["mirrored", bigEndian("\x04") + FRAME, 4000],
  ["no orientation", bigEndian("\x09") + FRAME, 4000],
  ["directory beyond the file", exif("MM\0*\x7f\0\0\x08") + FRAME, 4000],
  ["said after the scan", `${FRAME}\xff\xda\0\x02${bigEndian("\x06")}`, 4000],
  ["no frame", bigEndian("\x06"), undefined],
])("width of a photograph: %s", (_, segments, width) => {
  expect(orientedImageSize(bytes(`\xff\xd8${segments}`), "jpeg")?.width).toBe(width);
});
