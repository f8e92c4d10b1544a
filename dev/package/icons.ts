/** The application's icon in the files that Windows and macOS want. Both are a list of PNG pictures behind a header. */
import { join } from "node:path";
import sharp from "sharp";
import { root } from "./tools.ts";

const ICON = join(root, "renderer/public/icon.svg");

/** `margin` is the share of the side that stays empty at each edge. */
function picture(side: number, margin = 0) {
  const edge = Math.round(side * margin);
  return sharp(ICON, { density: 1200 })
    .resize(side - 2 * edge)
    .extend({ top: edge, bottom: edge, left: edge, right: edge, background: "#0000" })
    .png()
    .toBuffer();
}

const WINDOWS_SIDES = [16, 20, 24, 32, 40, 48, 64, 256];

export async function windowsIcon() {
  const pictures = await Promise.all(WINDOWS_SIDES.map((side) => picture(side)));
  const header = Buffer.alloc(6 + 16 * pictures.length);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(pictures.length, 4);
  let offset = header.length;
  for (const [at, { length }] of pictures.entries()) {
    const entry = header.subarray(6 + 16 * at);
    // Width and height, of which 256 is written as 0; one plane; 32 bits a pixel.
    const side = WINDOWS_SIDES[at]! % 256;
    entry.set([side, side, 0, 0, 1, 0, 32, 0]);
    entry.writeUInt32LE(length, 8);
    entry.writeUInt32LE(offset, 12);
    offset += length;
  }
  return Buffer.concat([header, ...pictures]);
}

const MAC_SIDES = { ic11: 32, ic12: 64, ic07: 128, ic08: 256, ic09: 512, ic10: 1024 };
/** As much as the icons around it leave. */
const MAC_MARGIN = 0.1;

function block(type: string, content: Buffer) {
  const header = Buffer.alloc(8, type);
  header.writeUInt32BE(header.length + content.length, 4);
  return Buffer.concat([header, content]);
}

export async function macIcon() {
  const blocks = Object.entries(MAC_SIDES).map(async ([type, side]) => block(type, await picture(side, MAC_MARGIN)));
  return block("icns", Buffer.concat(await Promise.all(blocks)));
}
