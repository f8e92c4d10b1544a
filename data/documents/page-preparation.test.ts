/*
 * Runs the bookkeeping of page preparation against a real store, with its database and its files
 * on disk, and compares what pages, references and files look like after each step. Each test
 * starts from `storeWithScan`, whose helpers share one database: `fail` records failures, `states`
 * lists the pages per state, `files` counts the JSON files. Times are passed in, so the order of
 * failures is fixed by the test. The counts of files matter as much as the states, since records
 * are shared by content and must go with their last reference.
 */
import { createHash } from "node:crypto";
import { readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import type { PagePrep } from "#core/documents/page-image.ts";
import { addFileRef, findFileObject, putFile } from "../base/files.ts";
import { setAppSetting } from "../base/settings.ts";
import { insertProject } from "../projects/records.ts";
import { testPage, testReading } from "../testing/documents.ts";
import { testStore } from "../testing/store.ts";
import { listPagePrepRefs } from "./page-prep-refs.ts";
import {
  comparePagePrepVersion,
  listDocumentsToPrepare,
  listPagesToPrepare,
  readPagePrepRecord,
  recordPagePrepFailure,
  replacePagePrepRefs,
  resetPagePrep,
  savePagePrep,
  writePagePrepVersion,
} from "./page-preparation.ts";
import { saveDocumentReading } from "./readings.ts";
import { insertDocument, listDocumentsWithCounts } from "./records.ts";

const doc = "0a1b2c3d-0000-0000-0000-00000000000f";
const minute = (n: number) => new Date(Date.UTC(2026, 0, 5, 7, n));

/**
 * The page number is part of the JSON, so two pages with otherwise equal results still get two
 * hashes and two files.
 */
const prep = (pageNo: number): PagePrep => ({
  version: 1,
  pageNo,
  image: { width: 2480, height: 3508, sha256: "0".repeat(64) },
  transform: { quad: null, skew: 0.5 },
  lines: [{ text: "Hàm số", box: { x: 0, y: 0, w: 1, h: 0.1 }, conf: 0.9 }],
  chars: 6,
  meanConf: 0.9,
  tiles: [{ y0: 0, y1: 1 }],
});

/** A scan of four pages, all waiting for text recognition. */
function storeWithScan() {
  const db = testStore();
  const { id: projectId } = insertProject(db, { level: "k12", name: "A" }, { at: minute(0), profiles: ["GVPT"] });
  const file = { sha256: "a".repeat(64), name: "scan.pdf", bytes: 9, kind: "pdf" as const, pageCount: 4 };
  insertDocument(db, { id: doc, projectId, ...file }, minute(0));
  // Both values are needed: `needs_ocr` lets a page wait for preparation, and `pending` lets it
  // count as due once preparation has ended.
  const pages = [1, 2, 3, 4].map((pageNo) => testPage({ pageNo, route: "needs_ocr", status: "pending" }));
  saveDocumentReading(db, doc, testReading({ pages, status: "partial" }), minute(0));
  const fail = (page: number, at = 1, options = {}) =>
    recordPagePrepFailure(db, doc, [page], "failed", minute(at), options);
  /** The pages of each state: prepared, refused, failed, given up. */
  const states = () =>
    (["p", "r", "f", "g"] as const).map((slot) => listPagePrepRefs(db, doc, slot).map(({ pageNo }) => pageNo));
  // The search is recursive because a stored file lies in a subfolder named by the first two
  // characters of its hash.
  const files = () =>
    readdirSync(join(dirname(db.location()!), "files"), { recursive: true }).filter((name) =>
      String(name).endsWith(".json"),
    ).length;
  return { db, projectId, fail, states, files };
}

test("pages come in turn: untried ones, then failed ones, until they are prepared, refused or given up", () => {
  const { db, projectId, fail, states } = storeWithScan();
  expect(listDocumentsToPrepare(db)).toEqual([doc]);
  // Page 2 fails at minute 9 and page 1 at minute 8, so 1 comes before 2. Pages 3 and 4 have no
  // failure time, and SQLite sorts NULL first.
  fail(2, 9);
  fail(1, 8);
  expect(listPagesToPrepare(db, doc)).toEqual([3, 4, 1, 2]);
  expect(listPagesToPrepare(db, doc, { tried: true })).toEqual([1, 2]);
  expect(listPagesToPrepare(db, doc, { tried: false })).toEqual([3, 4]);

  savePagePrep(db, doc, prep(3), minute(9));
  // The doubled 4 is reduced to one entry before anything is written.
  recordPagePrepFailure(db, doc, [4, 4], "refused", minute(9));
  fail(1);
  // An uncounted failure leaves page 1 at two tries, so it stays in "f". The next counted one is
  // its third and moves it to "g".
  fail(1, 9, { counted: false });
  expect(states()).toEqual([[3], [4], [1, 2], []]);
  fail(1);
  fail(2);
  fail(2);
  expect(states()).toEqual([[3], [4], [], [1, 2]]);
  expect([listPagesToPrepare(db, doc), listDocumentsToPrepare(db)]).toEqual([[], []]);
  expect(listDocumentsWithCounts(db, projectId)).toMatchObject([
    { pagesUnread: 4, pagesPrepared: 1, pagesPrepRefused: 1, pagesPrepFailed: 2 },
  ]);
});

test("a record's file is shared while pages refer to it, and goes with the last of them", () => {
  const { db, projectId, states, files } = storeWithScan();
  savePagePrep(db, doc, prep(1), minute(1));
  const { sha256 } = listPagePrepRefs(db, doc, "p")[0]!;
  expect(readPagePrepRecord(db, sha256)).toEqual(prep(1));
  // The same record gives the same hash. The old reference is deleted and the new one added before
  // unreferenced files are collected, so the file survives.
  savePagePrep(db, doc, prep(1), minute(2));
  expect([files(), listPagePrepRefs(db, doc, "p")]).toEqual([1, [{ pageNo: 1, sha256 }]]);

  // Both refusals have the same JSON and share one file, while the file of page 1's former record
  // goes: the count stays at 1.
  recordPagePrepFailure(db, doc, [1, 2], "refused", minute(3));
  expect([files(), states(), findFileObject(db, sha256)]).toEqual([1, [[], [1, 2], [], []], null]);

  expect(() => savePagePrep(db, doc, { ...prep(1), chars: -1 }, minute(4))).toThrow("input: prep.chars");
  expect(() => savePagePrep(db, doc, prep(5), minute(4))).toThrow("input: prep.pageNo");
  expect(() => recordPagePrepFailure(db, doc, [1], "lost" as never, minute(4))).toThrow("input: prep.failure");

  const { sha256: other } = putFile(db, Buffer.from("{}"), "json", minute(4));
  // All four owners fall into the range that the query reads. The pattern then drops "07", "7a"
  // and the empty number, and the page limit drops 301.
  for (const page of ["07", "301", "7a", ""])
    addFileRef(db, { projectId, kind: "source", ownerId: `${doc}:p${page}`, sha256: other }, minute(4));
  expect(listPagePrepRefs(db, doc, "p")).toEqual([]);

  db.exec("DELETE FROM document");
  // Without its document the save stops before it writes a file. The two left are the refusal
  // record and "{}".
  expect([savePagePrep(db, doc, prep(1), minute(5)), files()]).toEqual([false, 2]);
});

test("an update of the application gives refused and given-up pages another chance", () => {
  const { db, fail, states } = storeWithScan();
  expect(comparePagePrepVersion(db, "1.1.200")).toBe("version");
  writePagePrepVersion(db, "1.1.200", minute(0));
  expect(comparePagePrepVersion(db, "1.1.200")).toBe("none");
  expect(comparePagePrepVersion(db, "1.1.201")).toBe("app");
  // Only the format number differs here, and it outranks the equal application version.
  setAppSetting(db, "document.page_prep_version", "2 1.1.200", minute(0));
  expect(comparePagePrepVersion(db, "1.1.200")).toBe("version");

  savePagePrep(db, doc, prep(1), minute(1));
  recordPagePrepFailure(db, doc, [2], "refused", minute(1));
  for (const at of [1, 2, 3]) fail(3, at);
  // Two pages are touched: 2 loses its refusal and is untried again, 3 returns to "f" one try
  // short of the limit, so a single failure gives it up again.
  expect(resetPagePrep(db, doc, "app", minute(4))).toBe(2);
  expect(states()).toEqual([[1], [], [3], []]);
  fail(3);
  expect(states()).toEqual([[1], [], [], [3]]);
});

test("after a change of the record format, records that are no longer valid are dropped", () => {
  const { db, fail, states, files } = storeWithScan();
  savePagePrep(db, doc, prep(1), minute(1));
  fail(2);
  // This function does not check the JSON against a schema, which lets the test store a record of
  // another format.
  replacePagePrepRefs(db, doc, [{ pageNo: 3, slot: "p", json: '{"version":0}' }], minute(1));
  savePagePrep(db, doc, prep(4), minute(1));
  // The hash matches only if this text equals the stored one byte for byte, including the order of
  // the keys.
  const damaged = createHash("sha256")
    .update(JSON.stringify(prep(4)))
    .digest("hex");
  writeFileSync(join(dirname(db.location()!), "files", damaged.slice(0, 2), `${damaged}.json`), "x");
  expect(readPagePrepRecord(db, damaged)).toBeNull();
  expect(resetPagePrep(db, doc, "version", minute(2))).toBe(2);
  // Pages 3 and 4 lost their records, so the files left are those of pages 1 and 2.
  expect([states(), files()]).toEqual([[[1], [], [2], []], 2]);
});

test("inside a transaction that is undone, pages keep their records and files", () => {
  const { db, files } = storeWithScan();
  savePagePrep(db, doc, prep(1), minute(1));
  db.exec("BEGIN IMMEDIATE");
  // Within an open transaction no file is unlinked, because the rollback brings back the rows that
  // refer to it.
  recordPagePrepFailure(db, doc, [1], "refused", minute(2));
  db.exec("ROLLBACK");
  const { sha256 } = listPagePrepRefs(db, doc, "p")[0]!;
  expect(readPagePrepRecord(db, sha256)).toEqual(prep(1));
  // The second file is the refusal record: the rollback undid its rows, not the write to disk.
  expect(files()).toBe(2);
});
