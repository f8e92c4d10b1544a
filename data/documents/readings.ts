/** What was read in a document: pages, blocks, sections, and the things that the document names. */
import type { DatabaseSync } from "node:sqlite";
import { DocumentReading } from "#core/documents/reading.ts";
import { DocumentReadError } from "#core/documents/vocabulary.ts";
import { count, sql, transaction } from "../base/database.ts";
import { accepts, checkFields, parseInput } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";
import { carryCitations } from "./carried-citations.ts";
import { carriedBlockIds, carryExclusions, type HiddenBlocks } from "./carried-exclusions.ts";
import { readExclusions, replaceExclusions } from "./exclusions.ts";
import { readDocumentOverview, writeDocumentOverview } from "./overview.ts";
import { deleteReadingRows, insertReadingRows, readDocumentStructure, readReadingRows } from "./reading-rows.ts";
import { findDocument } from "./records.ts";

/**
 * Stores a reading in place of the last one. The document's chunks go, since they were cut from that one; what the
 * teacher marked as not for AI stays marked, and what answers saw and cited keeps its text. Returns false when the
 * document was removed meanwhile.
 */
export function saveDocumentReading(
  db: DatabaseSync,
  documentId: string,
  input: DocumentReading,
  at: Date,
  readError: DocumentReadError | null = null,
  hiddenBy?: HiddenBlocks,
) {
  checkFields({ readError: accepts(DocumentReadError.nullable(), readError) });
  const reading = parseInput(DocumentReading, input, "reading");
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const document = findDocument(db, documentId);
    if (!document) return false;
    checkFields({ "reading.pages": reading.pages.every(({ pageNo }) => pageNo <= document.pageCount) });
    const [exclusions, old] = [readExclusions(db, documentId), readDocumentStructure(db, documentId)];
    if (exclusions.length > 0)
      replaceExclusions(db, documentId, carryExclusions(documentId, exclusions, old, reading, hiddenBy));
    if (old.blocks.length > 0) {
      const carried = carriedBlockIds(documentId, old, reading);
      carryCitations(db, documentId, carried);
      const overview = readDocumentOverview(db, document.projectId, documentId);
      if (overview?.blockIds)
        writeDocumentOverview(
          db,
          document.projectId,
          documentId,
          { ...overview, blockIds: carried.seen(overview.blockIds) },
          at,
        );
    }
    sql(db, "DELETE FROM document_chunk WHERE document_id = ?").run(documentId);
    deleteReadingRows(db, documentId);
    insertReadingRows(db, documentId, reading);
    const pagesRead = reading.pages.filter(({ status }) => status === "ok" || status === "ok_flagged").length;
    sql(
      db,
      `UPDATE document SET status = ?, report_json = ?, read_error = ?, pages_read = ?, updated_at = ? WHERE id = ?`,
    ).run(reading.status, JSON.stringify(reading.report), readError, pagesRead, time, documentId);
    return true;
  });
}

type SectionSummary = { sectionId: string; summary: string; evidence: readonly string[] };

/** Ends the analysis of a document that was read. Returns false when there is none to end. */
export function saveSectionSummaries(
  db: DatabaseSync,
  documentId: string,
  summaries: readonly SectionSummary[],
  at: Date,
) {
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const document = findDocument(db, documentId);
    if (document?.status !== "read_not_mapped") return false;
    const update = sql(
      db,
      "UPDATE document_section SET summary = ?, summary_evidence_json = ? WHERE document_id = ? AND id = ?",
    );
    for (const { sectionId, summary, evidence } of summaries)
      update.run(summary, JSON.stringify(evidence), documentId, sectionId);
    const openPages = count(
      db,
      "SELECT count(*) FROM document_page WHERE document_id = ? AND status <> 'ok'",
      documentId,
    );
    const status = openPages === 0 && document.report?.pass ? "ok" : "ok_flagged";
    sql(db, "UPDATE document SET status = ?, updated_at = ? WHERE id = ?").run(status, time, documentId);
    return true;
  });
}

/** Without the report and the status, which stand in the document. Null when there is no such document. */
export const readDocumentReading = (db: DatabaseSync, documentId: string) =>
  sql(db, "SELECT 1 FROM document WHERE id = ?").get(documentId) ? readReadingRows(db, documentId) : null;
