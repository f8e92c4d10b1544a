/** Real print for text recognition to read, in a font that the project brings. */
import { createRequire } from "node:module";
import sharp from "sharp";
import type { GrayImage } from "#core/picture/gray.ts";

const fontfile = createRequire(import.meta.url).resolve("pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf");

/** 1000 pixels wide, and as high as its lines need. */
export async function printedPage(lines: string[]): Promise<GrayImage> {
  const text = { text: lines.join("\n"), font: "Liberation Sans 36", fontfile, spacing: 16 };
  const print = await sharp({ text }).negate().png().toBuffer({ resolveWithObject: true });
  const margins = { top: 60, bottom: 60, left: 60, right: 940 - print.info.width, background: "white" };
  const { data, info } = await sharp(print.data)
    .extend(margins)
    .toColourspace("b-w")
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}
