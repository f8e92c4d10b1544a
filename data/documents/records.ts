/** The documents that teachers import into their projects. What was read in them is in `readings.ts`. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { Utf16Text } from "#core/base/utf16-text.ts";
import { Count, Sha256Hex } from "#core/base/values.ts";
import { ReadingReport } from "#core/documents/reading.ts";
import {
  DOCUMENT_KINDS,
  DOCUMENT_NAME_MAX,
  DOCUMENT_READ_ERRORS,
  DocumentKind,
  type DocumentReadError,
  GENRE_SOURCES,
  Genre,
  type GenreSource,
  MAX_DOCUMENT_PAGES,
  READING_STATUSES,
  type ReadingStatus,
} from "#core/documents/vocabulary.ts";
import { count, integer, type Row, sql, text, transaction, word, wordOrNull } from "../base/database.ts";
import { InvalidInputError } from "../base/errors.ts";
import { checkFields } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { checkProjectWritable } from "../base/project-access.ts";
import { getAppSetting, setAppSetting } from "../base/settings.ts";
import { StoreId } from "../base/store-id.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";
import { countPagePrepRefs, PAGE_PREP_SLOTS } from "./page-prep-refs.ts";

export type DocumentRecord = {
  id: string;
  projectId: string;
  /** Of the imported file, which the store keeps under this name. */
  sha256: string;
  name: string;
  bytes: number;
  kind: DocumentKind;
  pageCount: number;
  /** While the document is being read, how far that is; after it, how many pages gave their text. */
  pagesRead: number;
  status: ReadingStatus;
  report: ReadingReport | null;
  readError: DocumentReadError | null;
  genre: Genre | null;
  genreSource: GenreSource | null;
  createdAt: string;
  updatedAt: string;
};

const toDocument = (row: Row): DocumentRecord => {
  const genre = Genre.safeParse(row.genre).data ?? null;
  return {
    id: text(row.id),
    projectId: text(row.project_id),
    sha256: text(row.sha256),
    name: text(row.name),
    bytes: integer(row.bytes),
    kind: word(DOCUMENT_KINDS, row.kind),
    pageCount: integer(row.page_count),
    pagesRead: integer(row.pages_read),
    status: word(READING_STATUSES, row.status),
    report: readJson(ReadingReport, row.report_json, null),
    readError: wordOrNull(DOCUMENT_READ_ERRORS, row.read_error),
    genre,
    genreSource: genre && wordOrNull(GENRE_SOURCES, row.genre_source),
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
  };
};

const NewDocument = z.strictObject({
  id: StoreId,
  projectId: StoreId,
  sha256: Sha256Hex,
  name: Utf16Text(1, DOCUMENT_NAME_MAX),
  bytes: Count,
  kind: DocumentKind,
  pageCount: Count.max(MAX_DOCUMENT_PAGES),
});
type NewDocument = z.infer<typeof NewDocument>;

/** The new document waits to be read. */
export function insertDocument(db: DatabaseSync, input: NewDocument, at: Date) {
  const { id, projectId, sha256, name, bytes, kind, pageCount } = parseDocument(input);
  const time = toIsoTimestamp(at);
  transaction(db, () => {
    checkProjectWritable(db, projectId, { writable: true });
    sql(
      db,
      `INSERT INTO document (id, project_id, sha256, name, bytes, page_count, pages_read, kind, status,
                             created_at, updated_at)
       VALUES (?1, ?2, ?3, ?4, ?5, ?6, 0, ?7, 'reading', ?8, ?8)`,
    ).run(id, projectId, sha256, name, bytes, pageCount, kind, time);
  });
  return findDocument(db, id)!;
}

function parseDocument(input: unknown) {
  const checked = NewDocument.safeParse(input);
  if (checked.success) return checked.data;
  const issue = checked.error.issues[0]!;
  const field = issue.code === "unrecognized_keys" ? issue.keys[0] : issue.path[0];
  throw new InvalidInputError([String(field ?? "document")]);
}

export function findDocument(db: DatabaseSync, documentId: string) {
  const row = sql(db, "SELECT * FROM document WHERE id = ?").get(documentId);
  return row ? toDocument(row) : null;
}

/** Tells whether the project already has a file. */
export function findDocumentByHash(db: DatabaseSync, projectId: string, sha256: string) {
  const row = sql(db, "SELECT * FROM document WHERE project_id = ? AND sha256 = ?").get(projectId, sha256);
  return row ? toDocument(row) : null;
}

/** The project's documents, newest first. */
export const listDocuments = (db: DatabaseSync, projectId: string) =>
  sql(db, "SELECT * FROM document WHERE project_id = ? ORDER BY created_at DESC, id").all(projectId).map(toDocument);

/** The same, with what is known of their pages. */
export const listDocumentsWithCounts = (db: DatabaseSync, projectId: string) =>
  listDocuments(db, projectId).map((document) => ({
    ...document,
    ...countPages(db, document),
    blockCount: countBlocks(db, document.id),
  }));

function countPages(db: DatabaseSync, { id, projectId }: DocumentRecord) {
  const pages = sql(
    db,
    `SELECT count(*) FILTER (WHERE route = 'text_ok') AS text_ok,
            count(*) FILTER (WHERE route = 'converted') AS converted,
            count(*) FILTER (WHERE route = 'mixed') AS mixed,
            count(*) FILTER (WHERE route = 'needs_ocr') AS needs_ocr,
            count(*) FILTER (WHERE status = 'pending') AS unread,
            count(*) FILTER (WHERE route = 'needs_ocr' AND status = 'ok_flagged' AND NOT EXISTS (
              SELECT 1 FROM document_block
              WHERE id > ?1 || ':p' || page.page_no || ':' AND id < ?1 || ':p' || page.page_no || ';')) AS without_text
     FROM document_page AS page WHERE document_id = ?1`,
  ).get(id)!;
  const prepared = (slot: keyof typeof PAGE_PREP_SLOTS) => countPagePrepRefs(db, projectId, id, PAGE_PREP_SLOTS[slot]);
  return {
    routes: {
      text_ok: integer(pages.text_ok),
      converted: integer(pages.converted),
      mixed: integer(pages.mixed),
      needs_ocr: integer(pages.needs_ocr),
    },
    pagesUnread: integer(pages.unread),
    pagesWithoutText: integer(pages.without_text),
    pagesPrepared: prepared("prepared"),
    pagesPrepRefused: prepared("refused"),
    pagesPrepFailed: prepared("failed") + prepared("givenUp"),
  };
}

/** Every block id starts with the document's id and a colon, and ";" follows ":", so the key alone gives the number. */
const countBlocks = (db: DatabaseSync, documentId: string) =>
  count(db, "SELECT count(*) FROM document_block WHERE id > ? AND id < ?", `${documentId}:`, `${documentId};`);

/** Oldest first. */
export const listDocumentsBeingRead = (db: DatabaseSync) =>
  sql(db, "SELECT * FROM document WHERE status = 'reading' ORDER BY created_at, id").all().map(toDocument);

const READ_UNDER_WAY = "documents.read_under_way";
/** The one document that is being read, and how many reads of it have begun: an application that dies leaves this behind. */
const ReadUnderWay = z.strictObject({ documentId: z.string(), begun: Count });
/** Where the application died during so many reads of a document, that may well be the reason. */
const MAX_DEADLY_READS = 2;

/** False for a document that seems deadly: it waits until the teacher has it tried again. */
export function beginRead(db: DatabaseSync, documentId: string, at: Date) {
  const last = readJson(ReadUnderWay, getAppSetting(db, READ_UNDER_WAY), null);
  const begun = last?.documentId === documentId ? last.begun : 0;
  const mayRead = begun < MAX_DEADLY_READS;
  if (!mayRead) setReadError(db, documentId, "READING_CRASHED");
  setAppSetting(db, READ_UNDER_WAY, mayRead ? JSON.stringify({ documentId, begun: begun + 1 }) : null, at);
  return mayRead;
}

/** The application has outlived it. */
export const endRead = (db: DatabaseSync, at: Date) => setAppSetting(db, READ_UNDER_WAY, null, at);

/** Of a document that is still to be read. */
export const setReadError = (db: DatabaseSync, documentId: string, error: DocumentReadError | null) =>
  sql(db, "UPDATE document SET read_error = ? WHERE id = ? AND status = 'reading'").run(error, documentId);

/** The documents whose pages can be drawn, of all projects, oldest first. */
export const listPageImageDocumentIds = (db: DatabaseSync) =>
  sql(db, "SELECT id FROM document WHERE kind IN ('pdf', 'image') ORDER BY created_at, id")
    .all()
    .map((row) => text(row.id));

/** How far the reading is. Returns false once the document is read. */
export function updatePagesRead(db: DatabaseSync, documentId: string, pagesRead: number, at: Date) {
  checkFields({ pagesRead: Number.isSafeInteger(pagesRead) && pagesRead >= 0 });
  const { changes } = sql(
    db,
    "UPDATE document SET pages_read = ?, updated_at = ? WHERE id = ? AND status = 'reading'",
  ).run(pagesRead, toIsoTimestamp(at), documentId);
  return changes === 1;
}
