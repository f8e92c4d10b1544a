/** How the rest of the application sees a deck's template. */
import type { TemplateHint } from "#core/teach/deck-skills.ts";
import type { DeckTemplateLook } from "#core/teach/deck-template.ts";
import type { DeckSetup } from "#core/teach/setup.ts";
import type { DeckTemplates } from "./service.ts";

export const templateLookFor = (
  templates: Pick<DeckTemplates, "look"> | undefined,
  { mauId }: Pick<DeckSetup, "mauId">,
) => (templates && mauId !== null ? templates.look(mauId) : null);

function isDarkColour(colour: string) {
  const channel = (at: number) => Number.parseInt(colour.slice(at, at + 2), 16);
  return (0.299 * channel(1) + 0.587 * channel(3) + 0.114 * channel(5)) / 255 < 0.5;
}

/** A picture was measured when it was read; a plain colour tells by itself. */
export const hasDarkBackground = ({ nen }: DeckTemplateLook) => nen.toi ?? (nen.mau !== null && isDarkColour(nen.mau));

/** The AI is told of the pictures, and never sent them. */
export const templateLookForAi = (look: DeckTemplateLook): TemplateHint => ({
  mau: look.mau,
  phong: look.phong,
  coLogo: look.logo !== null,
  coNen: look.nen.anh !== null || look.nen.mau !== null,
  nen: { mau: look.nen.mau, toi: hasDarkBackground(look) },
});
