/** The pages that the interface shows in its sandboxed frames. Each is built once and handed out by its address. */
import type { StillSlides } from "#core/teach/deck-commands.ts";
import type { VersionRef } from "../../artifact/versions.ts";
import type { DeckDocStore } from "../../windows/deck-docs.ts";
import { type DeckAssetSource, deckPage } from "../slides/page.ts";
import type { DeckTemplates } from "../templates/service.ts";
import { deckAppearance } from "./appearance.ts";
import type { DeckEditProposals } from "./proposals.ts";
import type { DeckService } from "./service.ts";

interface FrameNeeds {
  decks: DeckService;
  docs: DeckDocStore;
  assets: DeckAssetSource;
  proposals: DeckEditProposals;
  templates: DeckTemplates;
}

/** `deXuat` asks for the waiting proposal in place of the version; without one, the version is shown. */
type FrameRequest = VersionRef & { mode: "sua" | "chieu"; start: number; deXuat: boolean; still?: StillSlides };

export const DeckFrames = ({ decks, docs, assets, proposals, templates }: FrameNeeds) => ({
  async url({ artifactId, versionId, mode, start, deXuat, still }: FrameRequest) {
    const view = decks.view(artifactId, versionId);
    const { slides: written, giaoDien } = (deXuat && view.deXuat && proposals.byId(view.deXuat.id)) || view.model;
    const slides = written.map((slide, n) => (still === "all" || still === n ? { ...slide, js: "" } : slide));
    const appearance = deckAppearance(templates, { setup: view.model.setup, giaoDien });
    const first = Math.max(0, Math.min(start, slides.length - 1));
    return docs.put(await deckPage(assets, { ...appearance, slides, mode, start: first, watermark: false }));
  },
});
export type DeckFrames = ReturnType<typeof DeckFrames>;
