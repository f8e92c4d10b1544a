import { type DeckLook, isKieu2Look } from "#core/teach/deck-look.ts";
import { FONT_CATALOGUE, resolveFont, SLIDE_FONTS } from "#core/teach/fonts.ts";
import type { Slide } from "#core/teach/slide.ts";
import { Banner } from "../../kit/Banner.tsx";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";

/** Names the fonts that slides ask for in vain, and what stands in for each. */
export function SlideFontNotice({ slides, look }: { slides: Slide[]; look: DeckLook | null }) {
  const missing = [...new Set(slides.flatMap(({ kiemTra }) => kiemTra.phongThieu))];
  if (missing.length === 0) return null;
  const table = isKieu2Look(look) ? FONT_CATALOGUE : SLIDE_FONTS;
  return (
    <Banner tone="info" live={false}>
      {missing.map((font) => (
        <p key={font}>{teachCheckTexts.fontMissing(font, resolveFont(font, true, table))}</p>
      ))}
    </Banner>
  );
}
