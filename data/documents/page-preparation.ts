/**
 * What text recognition found on scanned pages, kept until a new reading of the document takes it in; and which pages
 * could not be prepared, how often they were tried. Each record is a small JSON file among the stored files, shared by
 * the pages that have the same. `page-prep-refs.ts` tells how a page refers to its record.
 */
import type { DatabaseSync } from "node:sqlite";
import type { z } from "zod";
import { PAGE_PREP_MAX_TRIES, PAGE_PREP_VERSION, PagePrep, PagePrepFailure } from "#core/documents/page-image.ts";
import { integer, sql, text, transaction } from "../base/database.ts";
import {
  addFileRef,
  collectUnreferencedFiles,
  type FileObject,
  putFile,
  readStoredFile,
  unlinkStoredFiles,
} from "../base/files.ts";
import { checkFields, isPositiveInteger, parseInput } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";
import { getAppSetting, setAppSetting } from "../base/settings.ts";
import { listPagePrepRefs, PAGE_PREP_SLOTS, type PagePrepSlot, refOwner } from "./page-prep-refs.ts";

const { prepared, refused, failed, givenUp } = PAGE_PREP_SLOTS;

type PageEntry = { pageNo: number; slot: PagePrepSlot; json: string };

/** Returns false, like the other writes of pages, when the document is gone. */
export function savePagePrep(db: DatabaseSync, documentId: string, prep: PagePrep, at: Date) {
  const record = parseInput(PagePrep, prep, "prep");
  const entry = { pageNo: record.pageNo, slot: prepared, json: JSON.stringify(record) };
  // A page that had been given up now has text to be taken in.
  sql(
    db,
    "UPDATE document_page SET status = 'pending' WHERE document_id = ? AND page_no = ? AND route = 'needs_ocr'",
  ).run(documentId, record.pageNo);
  return replacePagePrepRefs(db, documentId, [entry], at);
}

/**
 * A refused page rests until the application is updated, a failed one is tried again until it has failed too often.
 * With `counted` false the machine was at fault, not the page, and the tries do not grow.
 */
export function recordPagePrepFailure(
  db: DatabaseSync,
  documentId: string,
  pages: readonly number[],
  failure: PagePrepFailure["failure"],
  at: Date,
  { counted = true }: { counted?: boolean } = {},
) {
  parseInput(PagePrepFailure, { version: PAGE_PREP_VERSION, failure, tries: 1 }, "prep");
  const triesOf = failure === "failed" ? readTries(db, documentId) : () => 0;
  const entries = [...new Set(pages)].map((pageNo) => {
    const tries = failure === "refused" ? 1 : triesOf(pageNo) + Number(counted);
    return failureEntry(pageNo, failure, Math.min(tries, PAGE_PREP_MAX_TRIES));
  });
  return replacePagePrepRefs(db, documentId, entries, at);
}

function failureEntry(pageNo: number, failure: PagePrepFailure["failure"], tries: number): PageEntry {
  const slot = failure === "refused" ? refused : tries === PAGE_PREP_MAX_TRIES ? givenUp : failed;
  return { pageNo, slot, json: JSON.stringify({ version: PAGE_PREP_VERSION, failure, tries }) };
}

/** How often the page has failed; a record that cannot be read counts as none. */
function readTries(db: DatabaseSync, documentId: string) {
  const files = new Map(refsIn(db, documentId, [failed, givenUp]).map(({ pageNo, sha256 }) => [pageNo, sha256]));
  return (pageNo: number) => {
    const sha256 = files.get(pageNo);
    return sha256 === undefined ? 0 : (readRecord(db, PagePrepFailure, sha256)?.tries ?? 0);
  };
}

/** Gives each page its new record in place of any it had. The files are written first: no reference lacks its file. */
export function replacePagePrepRefs(db: DatabaseSync, documentId: string, entries: readonly PageEntry[], at: Date) {
  const document = findDocumentPages(db, documentId);
  if (!document) return false;
  const isPage = (pageNo: number) => isPositiveInteger(pageNo) && pageNo <= document.pageCount;
  checkFields({ "prep.pageNo": entries.every(({ pageNo }) => isPage(pageNo)) });
  const files = new Map(
    [...new Set(entries.map(({ json }) => json))].map((json) => [
      json,
      putFile(db, new TextEncoder().encode(json), "json", at).sha256,
    ]),
  );
  const { projectId } = document;
  const released = transaction(db, () => {
    if (!findDocumentPages(db, documentId)) return null;
    const replaced = entries.flatMap(({ pageNo, slot, json }) => {
      const owners = Object.values(PAGE_PREP_SLOTS).map((old) => refOwner(documentId, old, pageNo));
      const hashes = owners.flatMap((ownerId) => deleteRef(db, projectId, ownerId));
      const ownerId = refOwner(documentId, slot, pageNo);
      addFileRef(db, { projectId, kind: "source", ownerId, sha256: files.get(json)! }, at);
      return hashes;
    });
    return collectUnreferencedFiles(db, replaced);
  });
  const unused = released ?? transaction(db, () => collectUnreferencedFiles(db, [...files.values()]));
  unlinkQuietly(db, unused);
  return released !== null;
}

function findDocumentPages(db: DatabaseSync, documentId: string) {
  const row = sql(db, "SELECT project_id, page_count FROM document WHERE id = ?").get(documentId);
  return row ? { projectId: text(row.project_id), pageCount: integer(row.page_count) } : null;
}

/** Returns the hashes of the files that it referred to. */
const deleteRef = (db: DatabaseSync, projectId: string, ownerId: string) =>
  sql(db, "DELETE FROM file_ref WHERE project_id = ? AND kind = 'source' AND owner_id = ? RETURNING sha256")
    .all(projectId, ownerId)
    .map((row) => text(row.sha256));

function unlinkQuietly(db: DatabaseSync, files: readonly FileObject[]) {
  // The caller's transaction may still bring the rows of these files back.
  if (db.isTransaction) return;
  try {
    unlinkStoredFiles(db, files);
  } catch {
    // Nothing refers to them any more: they only take some space.
  }
}

/** A page of a read PDF or image that needs text recognition, without a record that ends its preparation. */
const PAGE_WAITS = `
  document.kind IN ('pdf', 'image') AND document.status <> 'reading' AND page.route = 'needs_ocr'
  AND NOT EXISTS (
    SELECT 1 FROM file_ref WHERE project_id = document.project_id AND kind = 'source' AND owner_id IN (
      document.id || ':p' || page.page_no, document.id || ':r' || page.page_no, document.id || ':g' || page.page_no))`;

/** Untried pages first, then those that failed, the oldest failure first. `tried` asks for only one of the two. */
export const listPagesToPrepare = (db: DatabaseSync, documentId: string, { tried }: { tried?: boolean } = {}) =>
  sql(
    db,
    `SELECT page.page_no, (
       SELECT created_at FROM file_ref
       WHERE project_id = document.project_id AND kind = 'source' AND owner_id = document.id || ':f' || page.page_no
     ) AS failed_at
     FROM document JOIN document_page AS page ON page.document_id = document.id
     WHERE document.id = ? AND ${PAGE_WAITS}
     ORDER BY failed_at, page.page_no`,
  )
    .all(documentId)
    .filter((row) => tried === undefined || tried === (row.failed_at !== null))
    .map((row) => integer(row.page_no));

const listDocumentsWith = (db: DatabaseSync, pageCondition: string) =>
  sql(
    db,
    `SELECT id FROM document
     WHERE EXISTS (SELECT 1 FROM document_page AS page WHERE page.document_id = document.id AND ${pageCondition})
     ORDER BY created_at, id`,
  )
    .all()
    .map((row) => text(row.id));

/** Those with a page to prepare, oldest first. */
export const listDocumentsToPrepare = (db: DatabaseSync) => listDocumentsWith(db, PAGE_WAITS);

/** Whether a page still counts as waiting although recognition has nothing more to do for it. */
const PAGE_IS_DUE = `page.status = 'pending' AND NOT (${PAGE_WAITS})`;

/** The pages that a new reading would settle. */
export const listPagesToSettle = (db: DatabaseSync, documentId: string) =>
  sql(
    db,
    `SELECT page.page_no FROM document JOIN document_page AS page ON page.document_id = document.id
     WHERE document.id = ? AND ${PAGE_IS_DUE} ORDER BY page.page_no`,
  )
    .all(documentId)
    .map((row) => integer(row.page_no));

/** Those with such a page, of any kind, oldest first. */
export const listDocumentsToSettle = (db: DatabaseSync) => listDocumentsWith(db, PAGE_IS_DUE);

/** The pages that recognition is done with, in page order: each with its lines, or with none when it was given up. */
export const listFinishedPages = (db: DatabaseSync, documentId: string) =>
  refsIn(db, documentId, [prepared, refused, givenUp])
    .sort((a, b) => a.pageNo - b.pageNo)
    .map(({ pageNo, slot, sha256 }) => ({
      pageNo,
      lines: (slot === prepared && readPagePrepRecord(db, sha256)?.lines) || [],
    }));

const VERSION_KEY = "document.page_prep_version";
const versionText = (appVersion: string) => `${PAGE_PREP_VERSION} ${appVersion}`;

/** What changed since the records were last looked at: nothing, the application, or also their format. */
export function comparePagePrepVersion(db: DatabaseSync, appVersion: string): "none" | "app" | "version" {
  const stored = getAppSetting(db, VERSION_KEY);
  if (stored?.split(" ")[0] !== String(PAGE_PREP_VERSION)) return "version";
  return stored === versionText(appVersion) ? "none" : "app";
}

export const writePagePrepVersion = (db: DatabaseSync, appVersion: string, at: Date) =>
  setAppSetting(db, VERSION_KEY, versionText(appVersion), at);

/**
 * After an update of the application ("app") refused pages may be tried again, and pages that were given up once more.
 * After a change of the format ("version") the records that are no longer valid go. Returns how many pages that touched.
 */
export function resetPagePrep(db: DatabaseSync, documentId: string, mode: "app" | "version", at: Date) {
  const document = findDocumentPages(db, documentId);
  if (!document) return 0;
  const dropped = mode === "app" ? refsIn(db, documentId, [refused]) : invalidRefs(db, documentId);
  const unused = transaction(db, () =>
    collectUnreferencedFiles(
      db,
      dropped.flatMap(({ slot, pageNo }) => deleteRef(db, document.projectId, refOwner(documentId, slot, pageNo))),
    ),
  );
  unlinkQuietly(db, unused);
  const revived = mode === "app" ? refsIn(db, documentId, [givenUp]) : [];
  const entries = revived.map(({ pageNo }) => failureEntry(pageNo, "failed", PAGE_PREP_MAX_TRIES - 1));
  replacePagePrepRefs(db, documentId, entries, at);
  return dropped.length + revived.length;
}

const refsIn = (db: DatabaseSync, documentId: string, slots: readonly PagePrepSlot[]) =>
  slots.flatMap((slot) => listPagePrepRefs(db, documentId, slot).map((ref) => ({ ...ref, slot })));

function invalidRefs(db: DatabaseSync, documentId: string) {
  const refs = refsIn(db, documentId, Object.values(PAGE_PREP_SLOTS));
  const valid = new Map<string, boolean>();
  for (const { slot, sha256 } of refs) {
    // Many pages may share a record.
    if (valid.has(sha256)) continue;
    const record = slot === prepared ? readPagePrepRecord(db, sha256) : readRecord(db, PagePrepFailure, sha256);
    valid.set(sha256, record !== null);
  }
  return refs.filter(({ sha256 }) => !valid.get(sha256));
}

export const readPagePrepRecord = (db: DatabaseSync, sha256: string) => readRecord(db, PagePrep, sha256);

function readRecord<Output>(db: DatabaseSync, schema: z.ZodType<Output>, sha256: string) {
  try {
    return readJson(schema, readStoredFile(db, sha256).toString("utf8"), null);
  } catch {
    // A record that is lost or damaged is made again.
    return null;
  }
}
