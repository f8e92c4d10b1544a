import { sizeClassForGrade } from "#core/teach/deck-look.ts";
import type { DeckModel } from "#core/teach/deck-model.ts";
import type { DeckAppearance } from "../slides/page-options.ts";
import { templateLookFor } from "../templates/look.ts";
import type { DeckTemplates } from "../templates/service.ts";

/** All that decides how the slides of a deck look: its own look, the teacher's template and the grade's text size. */
export const deckAppearance = (templates: DeckTemplates, { setup, giaoDien }: Pick<DeckModel, "setup" | "giaoDien">) =>
  ({
    look: giaoDien,
    template: templateLookFor(templates, setup),
    scale: sizeClassForGrade(setup.lop),
  }) satisfies DeckAppearance;
