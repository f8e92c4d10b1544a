/** Small slides and templates, and the real assets of their pages. */
import type { DeckTemplateLook } from "#core/teach/deck-template.ts";
import { DEFAULT_SLIDE_CHECK, type Slide } from "#core/teach/slide.ts";
import { PrintAssets } from "../export/print-assets.ts";

export const { deckAssets } = PrintAssets({ isPackaged: false });

/** Their ids are s0000, s0001 and so on. */
export const testSlides = (...slides: Partial<Slide>[]) =>
  slides.map(
    (given, at): Slide => ({
      ...{ id: `s000${at}`, loai: "kien_thuc", tieuDe: "", html: "", js: "", ghiChu: "", kiemTra: DEFAULT_SLIDE_CHECK },
      ...given,
    }),
  );

export const testTemplate = (given: Partial<DeckTemplateLook> = {}): DeckTemplateLook => ({
  ten: "Mẫu của trường",
  mau: ["#c00000", "#102030", "#fdfdf0"],
  phong: { tieuDe: "Lora", than: "Lora" },
  logo: null,
  nen: { anh: null, mau: null },
  ...given,
});
