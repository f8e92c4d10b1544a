/** The two pictures that a slide template brings: its logo, made small enough for every deck, and its background's tone. */
import type { Sharp } from "sharp";
import { LOGO_DATA_URL_MAX } from "#core/teach/deck-template.ts";
import type { ShellServices } from "../../host/shell-services.ts";
import {
  dataUrl,
  fitLogoBox,
  flattenOnWhite,
  imageHeaderSize,
  logoDataUrl,
  stripImageMetadata,
  tooManyPixels,
} from "./picture.ts";

/** The decoder takes a fifth of a second to load, and most starts never need it. */
const decoder = async (picture: Uint8Array) => (await import("sharp")).default(picture);

/** Opaque pixels, red first. */
async function onWhite(image: Sharp) {
  // Whatever the source, this gives four sRGB bytes per pixel, which the loops here and in
  // flattenOnWhite depend on.
  const { data, info } = await image.toColourspace("srgb").ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  for (let at = 0; at < data.length; at += 4) {
    const opacity = data[at + 3]! / 255;
    // sharp delivers colours that are not multiplied by their opacity, while flattenOnWhite
    // expects them to be. Skipping this would turn half transparent areas too bright.
    for (let colour = at; colour < at + 3; colour += 1) data[colour] = Math.round(data[colour]! * opacity);
  }
  return { pixels: flattenOnWhite(data), width: info.width, height: info.height };
}

/**
 * Cleans and measures first, then decodes, and only then tries the cheapest result that fits: the
 * cleaned file, a scaled PNG, a JPEG. Anything that cannot become a logo throws.
 */
export const normalizeLogo: ShellServices["normalizeLogo"] = async (picture) => {
  const clean = stripImageMetadata(picture);
  const declared = clean && imageHeaderSize(clean);
  if (!declared || tooManyPixels(clean)) throw new Error("the logo is not a whole image of a declared size");
  const logo = await decoder(clean);
  // Decodes everything once, since an intact structure does not prove intact pixel data. The clone
  // leaves the original pipeline free for the resize below.
  const decoded = await logo
    .clone()
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch(() => undefined);
  if (!decoded) throw new Error("the logo does not decode");
  // The pixel limit was checked against the header, so the decoded size must agree with it.
  if (decoded.info.width !== declared.width || decoded.info.height !== declared.height) {
    throw new Error("the logo decodes to another size than its header");
  }
  const asItIs = logoDataUrl(clean);
  if (asItIs) return asItIs;

  const { width, height } = fitLogoBox(declared.width, declared.height);
  // The box size already keeps the proportions, apart from rounding, so "fill" only enforces the
  // exact width and height that the raw pixels are described with further down.
  const scaled = logo.resize(width, height, { fit: "fill" });
  const png = dataUrl("png", await scaled.clone().png().toBuffer());
  if (png.length <= LOGO_DATA_URL_MAX) return png;
  // JPEG has no transparency, so the picture is laid on white before the alpha channel is removed.
  const { pixels } = await onWhite(scaled);
  const sharp = (await import("sharp")).default;
  const flat = sharp(pixels, { raw: { width, height, channels: 4 } });
  const jpeg = dataUrl("jpeg", await flat.removeAlpha().jpeg({ quality: 85 }).toBuffer());
  if (jpeg.length <= LOGO_DATA_URL_MAX) return jpeg;
  throw new Error("the logo is too long even as a JPEG");
};

/**
 * Gives 0 for black up to 1 for white, and null for a picture that is not whole, too large or does
 * not decode.
 */
export const meanLuminance: ShellServices["meanLuminance"] = async (picture) => {
  const clean = stripImageMetadata(picture);
  if (!clean || tooManyPixels(clean)) return null;
  // Shrinking to 16 × 16 averages the picture, so the loop visits 256 pixels whatever the original
  // size.
  const small = (await decoder(clean)).resize(16, 16, { fit: "fill" });
  const sample = await onWhite(small).catch(() => undefined);
  if (!sample) return null;
  let sum = 0;
  for (let at = 0; at < sample.pixels.length; at += 4) {
    const [red, green, blue] = sample.pixels.subarray(at, at + 3) as unknown as [number, number, number];
    sum += 0.299 * red + 0.587 * green + 0.114 * blue;
  }
  // Divides by the 256 pixels and then by the channel maximum. Pure green sums to 256 × 0.587 ×
  // 255 and yields 0.587.
  return sum / 256 / 255;
};
