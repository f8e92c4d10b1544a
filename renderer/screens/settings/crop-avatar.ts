import { avatarSize } from "./choices.ts";

/** The middle square of a picture file as a small JPEG. Fails for what is no picture, or a damaged one. */
export async function cropAvatar(file: Blob) {
  // Unlike an image element this refuses files that break off, and it turns photos the right way up.
  const picture = await createImageBitmap(file);
  const { width, height } = picture;
  const side = Math.min(width, height);
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = avatarSize;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("no drawing context");
  // A JPEG knows no transparency: without a ground it would turn black.
  context.fillStyle = "white";
  context.fillRect(0, 0, avatarSize, avatarSize);
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, (width - side) / 2, (height - side) / 2, side, side, 0, 0, avatarSize, avatarSize);
  picture.close();
  return canvas.toDataURL("image/jpeg", 0.86);
}
