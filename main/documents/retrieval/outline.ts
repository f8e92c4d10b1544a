/** A table of contents of a project's documents in one line, which tells a generation job what the sources are about. */
import { collapseSpaces, truncateText } from "#core/base/plain-text.ts";
import { defuseMarkers } from "#core/documents/citation-markers.ts";
import { isFrontSection } from "../structure/sections.ts";
import { type DocumentContext, documentSeenBy } from "./document-context.ts";
import { deepestThatFits, headingsDownTo } from "./headings.ts";

const PREFIX = "ĐỀ CƯƠNG TÀI LIỆU:";
const TITLE_MAX = 120;
/** With no more room than this after the prefix, an outline would say nothing. */
const USELESS_ROOM = 20;

/** As deep as fits; the top level even when it does not. */
function documentOutlineTitles(context: DocumentContext, maxLength: number) {
  const document = documentSeenBy(context, true);
  const titlesDownTo = (level: number) =>
    headingsDownTo(document, level)
      .filter(({ section }) => !isFrontSection(section, document.byBlock))
      .map(({ title }) => truncateText(collapseSpaces(title), TITLE_MAX, "…"))
      .filter(Boolean)
      .join(" | ");
  return titlesDownTo(deepestThatFits(1, document.deepestLevel(), (level) => titlesDownTo(level).length <= maxLength));
}

/** Each document has an equal share of the budget. */
export function documentOutline(documents: readonly DocumentContext[], budget: number) {
  if (budget <= PREFIX.length + USELESS_ROOM) return "";
  const share = Math.floor((budget - `${PREFIX} `.length) / Math.max(1, documents.length));
  const entries: string[] = [];
  for (const document of documents) {
    if (entries.join("").length > budget) break;
    const titles = documentOutlineTitles(document, share - `${document.name}: `.length);
    if (titles) entries.push(`${collapseSpaces(defuseMarkers(document.name))}: ${titles}`);
  }
  return entries.length > 0 ? truncateText(`${PREFIX} ${entries.join(" || ")}`, budget) : "";
}
