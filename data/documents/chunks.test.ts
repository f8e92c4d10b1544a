/*
 * Runs the chunk functions against a test store, from saving a cut to searching it and listing its
 * anchors. A document is inserted first and counts as being read until a reading is saved; before
 * that, a cut is turned down. The helpers therefore leave saving the reading to each test. Chunks
 * written by a cut are then looked up through both full-text tables, one with accents and one
 * without.
 */
import { expect, test } from "vitest";
import { insertProject } from "../projects/records.ts";
import { testChunk, testReading, testSection } from "../testing/documents.ts";
import { testStore } from "../testing/store.ts";
import {
  type ChunkCut,
  listDocumentAnchors,
  listDocumentsToChunk,
  readDocumentChunks,
  replaceDocumentChunks,
  searchChunkIndex,
} from "./chunks.ts";
import { saveDocumentReading } from "./readings.ts";
import { insertDocument } from "./records.ts";

const doc = "0a1b2c3d-0000-0000-0000-00000000000f";
const at = new Date("2026-01-05T07:00:00Z");

function storeWithReading() {
  const db = testStore();
  const { id: projectId } = insertProject(db, { level: "k12", name: "Luật" }, { at, profiles: ["GVPT"] });
  const file = { sha256: "a".repeat(64), name: "luat.pdf", bytes: 9, kind: "pdf" as const, pageCount: 3 };
  const add = (id: string) => insertDocument(db, { id, projectId, ...file }, at);
  // The check in `g10` is given apart from the chunks, so a test can store a count that differs
  // from the number of chunks passed.
  const cut = (chunks: ChunkCut["chunks"], id = doc, g10 = { chunks: 1, pass: true }) =>
    replaceDocumentChunks(
      db,
      id,
      { genre: "regulation", genreSource: "user", chunks, g10: { violations: 0, blocks: [], ...g10 } },
      at,
    );
  const search = (table: "exact" | "fold", match: string, documentIds = [doc]) =>
    searchChunkIndex(db, { table, match, projectId, documentIds, limit: 30 }).map(({ chunkId }) => chunkId);
  add(doc);
  return { db, projectId, add, cut, search };
}

test("searches find chunks with and without accents, best first, in the asked documents alone", () => {
  const { db, add, cut, search } = storeWithReading();
  // No reading has been saved yet, so the cut returns false and writes nothing.
  expect(cut([])).toBe(false);
  saveDocumentReading(db, doc, testReading(), at);
  const sectionId = `${doc}:s1`;
  const inBody = testChunk(doc, 1, "Điều này nói về học sinh");
  // The decomposed text comes back unchanged from the chunk table, while the exact index holds it
  // composed; that is why the composed query "học phí" finds it below.
  const labelled = testChunk(doc, 2, "Học phí".normalize("NFD"), { label: "Điều 5", path: "Chương 1 › Điều 5" });
  const summarised = testChunk(doc, 3, "Tóm tắt", { unit: "section_summary", sectionId, keywords: ["điều khoản"] });
  const chunks = [inBody, labelled, summarised];
  expect(cut(chunks)).toBe(true);
  expect(readDocumentChunks(db, doc)).toEqual(chunks);

  // The word is in the keywords of the first hit, in the label and path of the second and in the
  // body of the third, so this order depends on the column weights.
  expect(search("fold", '"dieu"')).toEqual([summarised.id, labelled.id, inBody.id]);
  expect(search("exact", '"điều"')).toHaveLength(3);
  expect(search("exact", '"dieu"')).toEqual([]);
  expect(search("exact", '"học phí"')).toEqual([labelled.id]);
  expect(search("fold", '"ho"* AND "sinh"')).toEqual([inBody.id]);
  // The ids stand in the same rows as the text but must not be found as words.
  expect(search("fold", `"${doc.slice(0, 8)}"`)).toEqual([]);

  // The only "f" is the last character, so this gives a second valid id.
  const other = doc.replace("f", "e");
  add(other);
  saveDocumentReading(db, other, testReading(), at);
  cut([testChunk(other, 1, "Điều 1")], other);
  expect(search("fold", '"dieu"', [other])).toEqual([`${other}:c1`]);
  expect(search("fold", '"dieu"', [])).toEqual([]);

  expect(cut([testChunk(doc, 1, "Mới")])).toBe(true);
  expect(search("fold", '"dieu" OR "moi"')).toEqual([`${doc}:c1`]);
  // One row for each document: the three old rows of the first went with their chunks.
  expect(db.prepare("SELECT count(*) AS n FROM chunk_search_exact").get()).toEqual({ n: 2 });
});

test("a cut with a fault is refused, and the chunks stay as they were", () => {
  const { db, cut } = storeWithReading();
  saveDocumentReading(db, doc, testReading(), at);
  const chunk = testChunk(doc, 1, "a");
  cut([chunk]);
  // The copy at index 1 keeps the id of chunk 1 but has order 2. This and the foreign id below are
  // refused before the old chunks are deleted.
  expect(() => cut([chunk, { ...chunk, order: 2 }])).toThrow("input: cut.chunks.1.id");
  expect(() => cut([testChunk(doc.replace("f", "e"), 1, "a")])).toThrow("input: cut.chunks");
  expect(readDocumentChunks(db, doc)).toEqual([chunk]);
});

// The stored check decides, not the chunk rows: each case saves an empty cut, and only a count of
// 0 together with a failure lists the document again.
test.each([
  ["found nothing and failed", { chunks: 0, pass: false }, [doc]],
  ["found nothing and passed", { chunks: 0, pass: true }, []],
  ["found something and failed", { chunks: 1, pass: false }, []],
])("a document is cut again when its last cut %s", (_, check, expected) => {
  const { db, cut } = storeWithReading();
  expect(listDocumentsToChunk(db)).toEqual([]);
  saveDocumentReading(db, doc, testReading(), at);
  cut([], doc, check);
  expect(listDocumentsToChunk(db)).toEqual(expected);
});

test("anchors: nodes that the document defines, numbered sections, labelled chunks", () => {
  const { db, cut } = storeWithReading();
  const node = (number: number, kind: "article" | "term", props: Record<string, boolean | string> = {}) => ({
    ...{ id: `${doc}:n${number}`, kind, label: `Điều ${number}`, props, evidence: [] },
  });
  // Only the third node is expected: terms are left out, and so is a node whose `external` is the
  // boolean true. The string "true" has another JSON type and does not exclude it.
  const nodes = [node(1, "term"), node(2, "article", { external: true }), node(3, "article", { external: "true" })];
  const block = `${doc}:p1:b1`;
  const sections = [testSection(doc, 1, block), testSection(doc, 2, block, { numbering: "Chương 1" })];
  saveDocumentReading(db, doc, testReading({ nodes, sections }), at);
  cut([testChunk(doc, 1, "a"), testChunk(doc, 2, "b", { label: "Bảng 1" })]);
  expect(listDocumentAnchors(db, [doc])).toEqual([
    { documentId: doc, kind: "node", id: `${doc}:n3`, label: "Điều 3" },
    { documentId: doc, kind: "section", id: `${doc}:s2`, label: "Chương 1" },
    { documentId: doc, kind: "chunk", id: `${doc}:c2`, label: "Bảng 1" },
  ]);
});
