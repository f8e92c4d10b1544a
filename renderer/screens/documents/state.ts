/** The state of a source document in a word, a tone and a line. */
import type { DocumentRow } from "#core/documents/view.ts";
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
export const hasUnreadDocxObjects = ({ readError, kind, status, objectsUnread, pagesUnread }: DocumentRow) =>
  !readError && kind === "docx" && status !== "reading" && (objectsUnread > 0 || pagesUnread > 0);

export function documentReadSummary(document: DocumentRow) {
  const { readError, status, kind, routes } = document;
  if (readError) return readErrorLabels[readError];
  if (status === "reading") return sourceTexts.reading(document.pagesRead, document.pageCount);
  if (hasUnreadDocxObjects(document)) return sourceTexts.docxObjects(document.objectsUnread);
  return kind === "docx" ? sourceTexts.docxRead : sourceTexts.routes(routes, kind) || sourceTexts.noPages;
}

export const genreOptions = GENRES.map((genre) => ({ value: genre, label: GENRE_LABELS[genre] }));
