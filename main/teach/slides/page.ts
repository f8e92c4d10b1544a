/** How services come by a deck page. The page builder brings the TeX typesetter, and is loaded with the first page. */
import type { PrintAssets } from "../../export/print-assets.ts";
import { deckFonts } from "./fonts.ts";
import type { DeckAssets, DeckPageOptions } from "./page-options.ts";

export type DeckAssetSource = PrintAssets["deckAssets"];

export async function deckPage(assets: DeckAssetSource, options: Omit<DeckPageOptions, keyof DeckAssets>) {
  const { deckDocument } = await import("./document.ts");
  return deckDocument({ ...options, ...assets(deckFonts(options.look, options.template)) });
}
