/**
 * What the application keeps of a PowerPoint file that a teacher uploads as a slide template: the template reader makes
 * it, the store keeps it, the deck pages draw on it.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, Uuid } from "../base/values.ts";
import { HexColour } from "./deck-look.ts";

/** The longest data URL of a template logo, once it was reduced. */
export const LOGO_DATA_URL_MAX = 280_000;

/** A picture as a data URL. */
export const TemplatePicture = Utf16Text(0, 6 * 1024 * 1024).regex(/^data:image\/(png|jpeg);base64,[A-Za-z0-9+/]+=*$/);
export type TemplatePicture = z.infer<typeof TemplatePicture>;

export const DeckTemplateLook = z.strictObject({
  ten: Utf16Text(0, 80),
  /** The colours of the template's theme. */
  mau: z.array(HexColour).max(12),
  /** Font names as the file gives them; `resolveFont` maps them onto the catalogue when a page is built. */
  phong: z.strictObject({ tieuDe: Utf16Text(0, 60), than: Utf16Text(0, 60) }),
  logo: TemplatePicture.nullable(),
  nen: z.strictObject({
    anh: TemplatePicture.nullable(),
    mau: HexColour.nullable(),
    /** The background is dark. Looks stored by earlier releases lack it. */
    toi: z.boolean().optional(),
  }),
});
export type DeckTemplateLook = z.infer<typeof DeckTemplateLook>;

/** A template in the list that the teacher chooses from. */
export const DeckTemplateRow = z.strictObject({
  id: Uuid,
  ten: Utf16Text(1, 80),
  mau: DeckTemplateLook.shape.mau,
  /** How many decks use it. */
  dung: Count,
});
export type DeckTemplateRow = z.infer<typeof DeckTemplateRow>;
