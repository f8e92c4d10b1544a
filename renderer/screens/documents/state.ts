/** The state of a source document in a word, a tone and a line. */
import type { DocumentRow, DocumentView } from "#core/documents/view.ts";
import { GENRE_LABELS, GENRES } from "#core/documents/vocabulary.ts";
import { readErrorLabels, readingStateLabels } from "../../texts/document-labels.ts";
import { sourceTexts } from "../../texts/source-texts.ts";

export const documentStatusLabel = ({ readError, status }: DocumentRow) =>
  readError ? sourceTexts.readFailed : readingStateLabels[status].label;

export const documentStatusTone = ({ readError, status }: DocumentRow) =>
  readError ? "crit" : readingStateLabels[status].tone;

/** Scanned pages that still wait for text recognition. */
export const unreadScanPages = ({ readError, kind, pagesUnread }: DocumentRow) =>
  readError || kind === "docx" ? 0 : pagesUnread;

/** A Word file holds something that cannot be read: formulas, charts, pictures with text, embedded objects. */
export const hasUnreadDocxObjects = ({ readError, kind, status, objectsUnread, routes }: DocumentRow) =>
  !readError && kind === "docx" && status !== "reading" && (objectsUnread > 0 || routes.mixed + routes.needs_ocr > 0);

/** A sentence for each kind of thing that stays unread, with its pages. A Word file has no pages to name. */
export function pageWarnings({ document: { kind, readError }, pages, blocks }: DocumentView) {
  if (readError || kind === "docx") return [];
  const withText = new Set(blocks.map(({ pageNo }) => pageNo));
  const flagged = Map.groupBy(
    pages.filter(({ status }) => status === "ok_flagged"),
    ({ route, pageNo }) => (route === "mixed" ? route : withText.has(pageNo) ? "doubtful" : "no_text"),
  );
  return (["no_text", "doubtful", "mixed"] as const).flatMap((outcome) => {
    const numbers = flagged.get(outcome)?.map(({ pageNo }) => pageNo);
    return numbers ? sourceTexts.pageWarnings[outcome](numbers, kind) : [];
  });
}

function pageOutcomes({ routes, pagesUnread, pagesWithoutText }: DocumentRow) {
  const waiting = Math.min(pagesUnread, routes.needs_ocr);
  return {
    ...routes,
    needs_ocr: waiting,
    doubtful: routes.needs_ocr - waiting - pagesWithoutText,
    no_text: pagesWithoutText,
  };
}

export function documentReadSummary(document: DocumentRow) {
  const { readError, status, kind } = document;
  if (readError) return readErrorLabels[readError];
  if (status === "reading") return sourceTexts.reading(document.pagesRead, document.pageCount);
  if (hasUnreadDocxObjects(document)) return sourceTexts.docxObjects(document.objectsUnread);
  return kind === "docx"
    ? sourceTexts.docxRead
    : sourceTexts.routes(pageOutcomes(document), kind) || sourceTexts.noPages;
}

export const genreOptions = GENRES.map((genre) => ({ value: genre, label: GENRE_LABELS[genre] }));
