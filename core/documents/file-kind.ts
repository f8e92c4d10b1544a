/** What a file is by its first bytes, never by its name, and what the header of a picture says of its size. */

export type FileKind = "pdf" | "zip" | "png" | "jpeg" | "encrypted_office" | "legacy_office" | "unknown";

export interface ImageSize {
  width: number;
  height: number;
}

const codesOf = (text: string) => Array.from(text, (char) => char.charCodeAt(0));

const PDF_HEADER = codesOf("%PDF-");
/** Mail programs and web servers put bytes of their own before a PDF, and viewers forgive so many. */
const PDF_HEADER_MAX_OFFSET = 1024;
const ZIP_SIGNATURE = [0x50, 0x4b, 3, 4];
const PNG_SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
const JPEG_SIGNATURE = [0xff, 0xd8, 0xff];
const COMPOUND_FILE_SIGNATURE = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];
const ENCRYPTED_STREAM_NAME = codesOf("EncryptedPackage").flatMap((code) => [code, 0]);

const holdsAt = (bytes: Uint8Array, offset: number, pattern: number[]) =>
  pattern.every((byte, index) => bytes[offset + index] === byte);

function holds(bytes: Uint8Array, pattern: number[]) {
  for (let at = bytes.indexOf(pattern[0]!); at >= 0; at = bytes.indexOf(pattern[0]!, at + 1)) {
    if (holdsAt(bytes, at, pattern)) return true;
  }
  return false;
}

export function sniffFileKind(bytes: Uint8Array): FileKind {
  if (holds(bytes.subarray(0, PDF_HEADER_MAX_OFFSET + PDF_HEADER.length), PDF_HEADER)) return "pdf";
  if (holdsAt(bytes, 0, ZIP_SIGNATURE)) return "zip";
  if (holdsAt(bytes, 0, PNG_SIGNATURE)) return "png";
  if (holdsAt(bytes, 0, JPEG_SIGNATURE)) return "jpeg";
  if (!holdsAt(bytes, 0, COMPOUND_FILE_SIGNATURE)) return "unknown";
  return holds(bytes, ENCRYPTED_STREAM_NAME) ? "encrypted_office" : "legacy_office";
}

const MARKER = 0xff;
const START_OF_SCAN = 0xda;
const APP1 = 0xe1;
const EXIF_IDENTIFIER = codesOf("Exif\0\0");
const ORIENTATION_TAG = 274;
const TIFF_LONG = 4;
const UPRIGHT = 1;
/** Orientations 5 to 8 turn the picture by a quarter. */
const FIRST_TURNED_ORIENTATION = 5;

/** Whether a JPEG marker opens a frame. Three codes of that range belong to tables and extensions. */
export const isStartOfFrame = (code: number) => code >= 0xc0 && code <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(code);

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const sizeOrNull = (width: number, height: number) => (width > 0 && height > 0 ? { width, height } : null);

function* jpegSegments(bytes: Uint8Array) {
  for (let at = 2; at + 4 < bytes.length && bytes[at] === MARKER; ) {
    const code = bytes[at + 1]!;
    if (code === MARKER) {
      at += 1;
      continue;
    }
    const length = viewOf(bytes).getUint16(at + 2);
    yield { at, code, length };
    at += 2 + length;
  }
}

/** A PNG is a row of chunks, each a length, four letters, the data and a check value. The last may be cut short. */
export function* pngChunks(bytes: Uint8Array) {
  const view = viewOf(bytes);
  for (let at = PNG_SIGNATURE.length; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (type === "IEND") return;
    yield { type, data: bytes.subarray(at + 8, at + 8 + view.getUint32(at)) };
  }
}

export function imageSizeFromHeader(bytes: Uint8Array, kind: "png" | "jpeg"): ImageSize | null {
  const view = viewOf(bytes);
  if (kind === "png") return bytes.length < 24 ? null : sizeOrNull(view.getUint32(16), view.getUint32(20));
  for (const { at, code } of jpegSegments(bytes)) {
    if (at + 9 >= bytes.length) break;
    if (isStartOfFrame(code)) return sizeOrNull(view.getUint16(at + 7), view.getUint16(at + 5));
  }
  return null;
}

function tiffOrientation(tiff: DataView) {
  if (tiff.byteLength < 8) return UPRIGHT;
  const little = tiff.getUint8(0) === 0x49;
  const directory = tiff.getUint32(4, little);
  if (directory + 2 > tiff.byteLength) return UPRIGHT;
  const end = Math.min(directory + 2 + 12 * tiff.getUint16(directory, little), tiff.byteLength);
  for (let entry = directory + 2; entry + 12 <= end; entry += 12) {
    if (tiff.getUint16(entry, little) !== ORIENTATION_TAG) continue;
    const isLong = tiff.getUint16(entry + 2, little) === TIFF_LONG;
    const value = isLong ? tiff.getUint32(entry + 8, little) : tiff.getUint16(entry + 8, little);
    return value >= 1 && value <= 8 ? value : UPRIGHT;
  }
  return UPRIGHT;
}

/** How the camera was held, from 1 to 8; 1 (upright) when the JPEG does not say. */
function exifOrientation(bytes: Uint8Array): number {
  for (const { at, code, length } of jpegSegments(bytes)) {
    if (code === START_OF_SCAN) break;
    if (code === APP1 && length >= 16 && holdsAt(bytes, at + 4, EXIF_IDENTIFIER)) {
      return tiffOrientation(viewOf(bytes.subarray(at + 10)));
    }
  }
  return UPRIGHT;
}

/** The same of a PNG, where it counts only before the pixels. */
function pngOrientation(bytes: Uint8Array) {
  for (const { type, data } of pngChunks(bytes)) {
    if (type === "IDAT") break;
    if (type === "eXIf") return tiffOrientation(viewOf(data));
  }
  return UPRIGHT;
}

/** The size of the picture as it is shown. */
export function orientedImageSize(bytes: Uint8Array, kind: "png" | "jpeg"): ImageSize | null {
  const size = imageSizeFromHeader(bytes, kind);
  const turned = size && (kind === "jpeg" ? exifOrientation(bytes) : pngOrientation(bytes)) >= FIRST_TURNED_ORIENTATION;
  return turned ? { width: size.height, height: size.width } : size;
}
