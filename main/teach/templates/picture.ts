/**
 * PNG and JPEG files rebuilt before they enter a deck: only what draws the picture stays. Bytes that are no whole picture
 * give nothing; no function fails.
 */
import { LOGO_DATA_URL_MAX } from "#core/teach/deck-template.ts";

/**
 * Inclusive: a picture of exactly this many pixels passes.
 */
const MAX_PIXELS = 16_000_000;
const MAX_DATA_URL_BYTES = 4 * 1_048_576;
const LOGO_BOX = { width: 640, height: 320 };

const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
/**
 * A list of what may stay, so an unknown chunk is dropped by default, as are text, time and Exif
 * chunks. Colour and transparency chunks stay because the pixels would look different without
 * them, and the last three keep an animation whole.
 */
const PNG_CHUNKS = new Set("IHDR PLTE IDAT IEND tRNS gAMA cHRM sRGB iCCP sBIT bKGD pHYs acTL fcTL fdAT".split(" "));

const startsWith = (bytes: Uint8Array, start: number[]) => start.every((byte, index) => bytes[index] === byte);
/**
 * The offset is needed because a subarray shares its buffer with the larger array; without it,
 * reads would start at the beginning of that buffer.
 */
const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const ascii = (bytes: Uint8Array, from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to));

export function imageKind(bytes: Uint8Array): "png" | "jpeg" | null {
  if (startsWith(bytes, PNG_SIGNATURE)) return "png";
  return startsWith(bytes, [255, 216, 255]) ? "jpeg" : null;
}

/**
 * Walks the chunks from behind the signature and copies the listed ones unchanged, checksum
 * included. Null comes back unless the walk reaches IEND and has met an IDAT on the way.
 */
function keepPngChunks(bytes: Uint8Array): Uint8Array | null {
  const kept = [bytes.subarray(0, 8)];
  let hasData = false;
  for (let at = 8; at + 12 <= bytes.length; ) {
    // The declared length covers only the data; the other 12 bytes are length, type and checksum.
    // An IHDR at 8 with 13 bytes of data ends at 8 + 12 + 13 = 33.
    const end = at + 12 + view(bytes).getUint32(at);
    const type = ascii(bytes, at + 4, at + 8);
    // A chunk that reaches past the end means a cut file. IHDR must come first because
    // imageHeaderSize reads the size at fixed offsets.
    if (end > bytes.length || (at === 8 && type !== "IHDR")) return null;
    if (PNG_CHUNKS.has(type)) kept.push(bytes.subarray(at, end));
    if (type === "IDAT") hasData = true;
    // Returning here also drops whatever follows the picture in the file.
    if (type === "IEND") return hasData ? Buffer.concat(kept) : null;
    at = end;
  }
  return null;
}

const JPEG = { startOfScan: 218, endOfImage: 217, app0: 224, app14: 238, comment: 254 };
/**
 * Markers 196, 200 and 204 lie within the range but do not start a frame.
 */
const isFrameHeader = (marker: number) =>
  marker >= 192 && marker <= 207 && marker !== 196 && marker !== 200 && marker !== 204;
/** TEM, the restart markers and the start of the image stand alone. */
const hasNoLength = (marker: number) => marker === 1 || (marker >= 208 && marker <= 216);

/** The thumbnail behind the first 16 bytes goes. */
const bareJfif = (segment: Uint8Array) => Uint8Array.from([255, JPEG.app0, 0, 16, ...segment.subarray(4, 16), 0, 0]);

/** Where the compressed data of a scan ends: at the next marker that is neither a stuffed byte nor a restart. */
function endOfScan(bytes: Uint8Array, from: number) {
  // Inside compressed data a byte of 255 is followed by 0, and restart markers 208 to 215 belong
  // to the scan, so neither ends it. If no other marker follows, the result is undefined and the
  // caller treats the file as cut off.
  for (let at = from; at + 1 < bytes.length; at += 1) {
    const next = bytes[at + 1]!;
    if (bytes[at] === 255 && next !== 0 && next !== 255 && !(next >= 208 && next <= 215)) return at;
  }
  return undefined;
}

/**
 * Copies a JPEG segment by segment up to its end marker, leaving out comments and the application
 * segments other than a bare JFIF and Adobe's. A file without a frame header, a scan or an end
 * marker gives null.
 */
function cleanJpegSegments(bytes: Uint8Array): Uint8Array | null {
  const kept: Uint8Array[] = [bytes.subarray(0, 2)];
  let [hasFrame, hasScan, hasJfif] = [false, false, false];
  for (let at = 2; at + 1 < bytes.length; ) {
    if (bytes[at] !== 255) return null;
    const marker = bytes[at + 1]!;
    // Repeated 255 bytes may pad the space before a marker. Stepping one byte on makes the last of
    // them the marker's start, and the padding is not copied.
    if (marker === 255) {
      at += 1;
      continue;
    }
    if (marker === JPEG.endOfImage) {
      // The end marker is written anew and the walk stops, so bytes appended behind the picture
      // are lost.
      return hasFrame && hasScan ? Buffer.concat([...kept, Uint8Array.from([255, marker])]) : null;
    }
    if (hasNoLength(marker)) {
      kept.push(bytes.subarray(at, at + 2));
      at += 2;
      continue;
    }
    if (at + 4 > bytes.length) return null;
    // The length includes its own two bytes, so a value below 2 is invalid. The segment ends at +
    // 2 + length because the marker is not counted.
    const length = view(bytes).getUint16(at + 2);
    let end = at + 2 + length;
    if (length < 2 || end > bytes.length) return null;
    if (marker === JPEG.startOfScan) {
      // The declared length covers only the scan's header, so the end is moved past the compressed
      // data. A progressive JPEG has several scans; the loop meets each of them in turn.
      const scanEnd = endOfScan(bytes, end);
      if (scanEnd === undefined) return null;
      end = scanEnd;
      hasScan = true;
    }
    const segment = bytes.subarray(at, end);
    if (marker === JPEG.app0) {
      // Only the first JFIF segment is kept, cut to its fixed fields. Later ones and other uses of
      // this marker, such as thumbnail extensions, are dropped.
      if (!hasJfif && length >= 16 && ascii(segment, 4, 9) === "JFIF\0") {
        kept.push(bareJfif(segment));
        hasJfif = true;
      }
    } else if (marker === JPEG.app14) {
      // This segment tells decoders how the colours were transformed; without it some pictures
      // would come out in wrong colours.
      if (length >= 12 && ascii(segment, 4, 9) === "Adobe") kept.push(segment);
    } else if (!(marker > JPEG.app0 && marker <= 239) && marker !== JPEG.comment) kept.push(segment);
    if (isFrameHeader(marker)) hasFrame = true;
    at = end;
  }
  return null;
}

/**
 * Reads the declared size without decoding and without checking that the rest is whole. Null means
 * that the kind is unknown or no size was found.
 */
export function imageHeaderSize(bytes: Uint8Array): { width: number; height: number } | null {
  const kind = imageKind(bytes);
  if (kind === "png") {
    return bytes.length >= 24 ? { width: view(bytes).getUint32(16), height: view(bytes).getUint32(20) } : null;
  }
  if (kind === null) return null;
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = bytes[at + 1]!;
    // The frame header has to come before the first scan, so the search ends there.
    if (bytes[at] !== 255 || marker === JPEG.endOfImage || marker === JPEG.startOfScan) return null;
    if (isFrameHeader(marker)) {
      // A JPEG stores the height before the width, behind marker, length and one byte of sample
      // precision.
      return at + 9 <= bytes.length
        ? { width: view(bytes).getUint16(at + 7), height: view(bytes).getUint16(at + 5) }
        : null;
    }
    // Each branch moves on by at least one byte, so even a declared length of 0 cannot stall the
    // loop.
    if (marker === 255) at += 1;
    else at += hasNoLength(marker) ? 2 : 2 + view(bytes).getUint16(at + 2);
  }
  return null;
}

export function stripImageMetadata(bytes: Uint8Array): Uint8Array | null {
  const kind = imageKind(bytes);
  const clean = kind === "png" ? keepPngChunks(bytes) : kind === "jpeg" ? cleanJpegSegments(bytes) : null;
  // The result must also yield a size, so callers that got bytes from here can rely on both
  // imageKind and imageHeaderSize.
  return clean && imageHeaderSize(clean) ? clean : null;
}

/** A picture of unknown size is not too large: ask only about one that was cleaned. */
export function tooManyPixels(bytes: Uint8Array) {
  const size = imageHeaderSize(bytes);
  return size !== null && (size.width < 1 || size.height < 1 || size.width * size.height > MAX_PIXELS);
}

export const dataUrl = (kind: "png" | "jpeg", bytes: Uint8Array) =>
  `data:image/${kind};base64,${Buffer.from(bytes).toString("base64")}`;

export function imageDataUrl(bytes: Uint8Array): string | null {
  // Measures the raw file before cleaning; the base64 text of the result is about a third longer
  // than its bytes.
  if (bytes.length > MAX_DATA_URL_BYTES) return null;
  const clean = stripImageMetadata(bytes);
  return clean && !tooManyPixels(clean) ? dataUrl(imageKind(clean)!, clean) : null;
}

/** For a picture that was cleaned and fits the logo box as it is. */
export function logoDataUrl(clean: Uint8Array): string | null {
  const [kind, size] = [imageKind(clean), imageHeaderSize(clean)];
  if (!kind || !size || size.width < 1 || size.height < 1) return null;
  // Both sides must fit. Null makes normalizeLogo go on to scaling.
  if (size.width > LOGO_BOX.width || size.height > LOGO_BOX.height) return null;
  const url = dataUrl(kind, clean);
  // The limit applies to the whole URL, prefix included, and not to the picture's bytes.
  return url.length <= LOGO_DATA_URL_MAX ? url : null;
}

export function fitLogoBox(width: number, height: number) {
  // The 1 keeps small pictures from being enlarged. The smaller ratio wins, so 1000 × 1000 gets
  // min(1, 0.64, 0.32) and becomes 320 × 320.
  const scale = Math.min(1, LOGO_BOX.width / width, LOGO_BOX.height / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** Composes pixels of four bytes onto white. Their colours are already multiplied by the fourth byte, the opacity. */
export function flattenOnWhite(pixels: Uint8Array): Uint8Array {
  const flat = new Uint8Array(pixels.length);
  for (let at = 0; at < pixels.length; at += 4) {
    // The share of white that shows through. Black at opacity 128 becomes 0 + 127 = 127 in each
    // channel; the cap at 255 catches colours that exceed their opacity.
    const missing = 255 - pixels[at + 3]!;
    for (let colour = at; colour < at + 3; colour += 1) flat[colour] = Math.min(255, pixels[colour]! + missing);
    flat[at + 3] = 255;
  }
  return flat;
}
