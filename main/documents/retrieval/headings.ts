/** A document's table of contents, as deep as there is room for. The deep levels are long, and are read only if they may fit. */
import { range } from "#core/base/lists.ts";
import { defuseMarkers } from "#core/documents/citation-markers.ts";
import type { SeenDocument } from "./document-context.ts";

export const headingsDownTo = (document: SeenDocument, level: number) =>
  range(level)
    .flatMap((above) => document.sectionsOfLevel(above + 1))
    .filter((section) => !document.isHidden(section))
    .sort((a, b) => a.order - b.order)
    .map((section) => ({
      section,
      title: defuseMarkers([section.numbering, section.title].filter(Boolean).join(". ")),
    }));

/** The level `least` is taken whether it fits or not. */
export function deepestThatFits(least: number, deepest: number, fits: (level: number) => boolean) {
  let level = least;
  if (level < deepest && !fits(level)) return level;
  while (level < deepest && fits(level + 1)) level++;
  return level;
}
