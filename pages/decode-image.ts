/** Draws a photograph or scan upright, with the browser's own decoders. */
import { PAGE_VIEW_MAX_SIDE, type PageMode } from "#core/documents/page-image.ts";
import { longerSide, MAX_PICTURE_PIXELS, scaledSize } from "#core/picture/gray.ts";
import { whiteCanvas } from "./canvas.ts";
import { type ImageDecodePlan, planImageDecode, tooLarge } from "./decode-plan.ts";

type FileBytes = Uint8Array<ArrayBuffer>;

/**
 * The frame outlives the decoder that made it, so the decoder is closed here and the frame is left
 * to the caller. The size to draw is read from the decoded frame, while the stored pixels are
 * counted for the limit.
 */
async function decodeJpeg(data: FileBytes, { width, height }: ImageDecodePlan) {
  const decoder = new ImageDecoder({ data, type: "image/jpeg", desiredWidth: width, desiredHeight: height });
  try {
    const { image } = await decoder.decode();
    const size = { width: image.displayWidth, height: image.displayHeight };
    return { picture: image, size, pixels: image.codedWidth * image.codedHeight };
  } finally {
    decoder.close();
  }
}

/**
 * The resize options are given just for a reduced plan; a whole picture is decoded at its own
 * size.
 */
async function decodePng(bytes: FileBytes, plan: ImageDecodePlan) {
  const picture = await createImageBitmap(new Blob([bytes], { type: "image/png" }), {
    imageOrientation: "from-image",
    ...(!plan.whole && { resizeWidth: plan.width, resizeHeight: plan.height, resizeQuality: "medium" }),
  });
  const { width, height } = picture;
  return { picture, size: { width, height }, pixels: width * height };
}

export async function decodeImageToCanvas(bytes: FileBytes, mode: PageMode) {
  const plan = planImageDecode(bytes, mode);
  const { picture, size, pixels } = await (plan.type === "jpeg" ? decodeJpeg : decodePng)(bytes, plan);
  try {
    // The plan trusted the header; this counts what was really decoded.
    if (pixels > MAX_PICTURE_PIXELS) throw tooLarge();
    // A JPEG planned for viewing may still exceed the limit: 2500 × 2000 gets the factor 1600 /
    // 2500 = 0.64 and is drawn at 1600 × 1280. Smaller pictures are not enlarged.
    const factor = mode === "view" ? Math.min(1, PAGE_VIEW_MAX_SIDE / longerSide(size)) : 1;
    const context = whiteCanvas(scaledSize(size, factor), mode);
    context.drawImage(picture, 0, 0, context.canvas.width, context.canvas.height);
    return context;
  } finally {
    picture.close();
  }
}
