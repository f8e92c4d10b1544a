/** A table of contents of a project's documents in one line, which tells a generation job what the sources are about. */
import { collapseSpaces, truncateText } from "#core/base/plain-text.ts";
import { defuseMarkers } from "#core/documents/citation-markers.ts";
import { isFrontSection } from "../structure/sections.ts";
import { deepestLevel, headingsDownTo } from "./context.ts";
import { type DocumentContext, documentSeenBy } from "./document-context.ts";

const PREFIX = "ĐỀ CƯƠNG TÀI LIỆU:";
const TITLE_MAX = 120;
/** With no more room than this after the prefix, an outline would say nothing. */
const USELESS_ROOM = 20;

/** As deep as fits; the top level even when it does not. */
function documentOutlineTitles(context: DocumentContext, maxLength: number) {
  const document = documentSeenBy(context, true);
  for (let level = deepestLevel(document); ; level--) {
    const titles = headingsDownTo(document, level)
      .filter(({ section }) => !isFrontSection(section, document.byBlock))
      .map(({ title }) => truncateText(collapseSpaces(title), TITLE_MAX, "…"))
      .filter(Boolean)
      .join(" | ");
    if (level <= 1 || titles.length <= maxLength) return titles;
  }
}

/** Each document has an equal share of the budget. */
export function documentOutline(documents: readonly DocumentContext[], budget: number) {
  if (budget <= PREFIX.length + USELESS_ROOM) return "";
  const share = Math.floor((budget - `${PREFIX} `.length) / Math.max(1, documents.length));
  const entries = documents.flatMap((document) => {
    const titles = documentOutlineTitles(document, share - `${document.name}: `.length);
    return titles ? `${collapseSpaces(defuseMarkers(document.name))}: ${titles}` : [];
  });
  return entries.length > 0 ? truncateText(`${PREFIX} ${entries.join(" || ")}`, budget) : "";
}
