/** Decodes the picture files of Word and PowerPoint documents for a probe. */
import { isStartOfFrame, sniffFileKind } from "#core/documents/file-kind.ts";
import { MAX_PICTURE_PIXELS } from "#core/picture/gray.ts";
import { isDecodableSize, PIXEL_KIND, toGrayPicture } from "./gray-picture.ts";
import { decodePng } from "./png.ts";

const MARKER = 0xff;
const endsHeader = (code: number) => code === 0xda || code === 0xd9;
const hasNoLength = (code: number) => code === 0x01 || (code >= 0xd0 && code <= 0xd8);
const isApplicationSegment = (code: number) => code >= 0xe0 && code <= 0xef;

/** Where a JPEG keeps what is not the picture, such as a thumbnail with a frame of its own. */
function applicationSpans(file: Buffer) {
  const spans: { start: number; end: number }[] = [];
  for (let start = 2, end = 0; start + 4 <= file.length && file[start] === MARKER; start = end) {
    const code = file[start + 1]!;
    if (endsHeader(code)) break;
    end = start + (code === MARKER ? 1 : hasNoLength(code) ? 2 : 2 + file.readUInt16BE(start + 2));
    if (isApplicationSegment(code)) spans.push({ start, end });
  }
  return spans;
}

/** Everything that a tolerant decoder could take for a frame, wherever it stands. */
function jpegFrames(bytes: Uint8Array) {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const spans = applicationSpans(file);
  const frames = [];
  for (let at = file.indexOf(MARKER); at >= 0 && at + 10 <= file.length; at = file.indexOf(MARKER, at + 1)) {
    if (!isStartOfFrame(file[at + 1]!) || file.readUInt16BE(at + 2) < 8) continue;
    frames.push({
      height: file.readUInt16BE(at + 5),
      width: file.readUInt16BE(at + 7),
      components: file[at + 9]!,
      inApp: spans.some(({ start, end }) => start < at && at < end),
    });
  }
  return frames;
}

/** The decoder reserves memory for any frame that it meets, so a file gets there only when none can be too large. */
function isPlainJpeg(bytes: Uint8Array) {
  const frames = jpegFrames(bytes);
  const first = frames.find(({ inApp }) => !inApp);
  if (!first || !isDecodableSize(first.width, first.height)) return false;
  return frames.every(({ width, height, components, inApp }) => {
    const isHarmless = width * height <= MAX_PICTURE_PIXELS && components >= 1 && components <= 4;
    return isHarmless && (inApp || (width === first.width && height === first.height));
  });
}

/** As much of the PDF renderer's decoders as is used; they bring no types. */
interface ImageDecoders {
  setVerbosityLevel(level: number): void;
  JpegImage: new () => {
    width: number;
    height: number;
    parse(bytes: Uint8Array): void;
    getData(options: { width: number; height: number; forceRGB: boolean }): Uint8ClampedArray;
  };
}
const IMAGE_DECODERS = "pdfjs-dist/legacy/image_decoders/pdf.image_decoders.mjs";

async function decodeJpeg(bytes: Uint8Array) {
  if (!isPlainJpeg(bytes)) return undefined;
  const { JpegImage, setVerbosityLevel }: ImageDecoders = await import(IMAGE_DECODERS);
  setVerbosityLevel(0);
  const jpeg = new JpegImage();
  jpeg.parse(bytes);
  const { width, height } = jpeg;
  if (!isDecodableSize(width, height)) return undefined;
  return toGrayPicture({ width, height, kind: PIXEL_KIND.rgb, data: jpeg.getData({ width, height, forceRGB: true }) });
}

/** Nothing for whatever is damaged, too large, or neither JPEG nor PNG. */
export async function decodePicture(bytes: Uint8Array) {
  const kind = sniffFileKind(bytes);
  try {
    return kind === "jpeg" ? await decodeJpeg(bytes) : kind === "png" ? decodePng(bytes) : undefined;
  } catch {
    return undefined;
  }
}
