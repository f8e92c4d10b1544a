/*
 * Takes a document through its stored life: waiting to be read, read, read again, summarised, cut
 * into chunks. storeWithDocument() gives a test its own store with one waiting document, and
 * `full` is the reading that the tests after the first save, whole or with parts swapped by a
 * spread. The order of calls inside a test matters, because the functions go by the stored status:
 * page progress is taken while it is "reading", and summaries only once it is "read_not_mapped".
 */
import { expect, test } from "vitest";
import type { DocumentReading } from "#core/documents/reading.ts";
import { insertProject, updateProjectArchived } from "../projects/records.ts";
import { testBlock, testChunk, testPage, testReading, testSection } from "../testing/documents.ts";
import { testStore } from "../testing/store.ts";
import { listDocumentsToChunk, replaceDocumentChunks } from "./chunks.ts";
import { listDocumentExclusions, setDocumentExclusion } from "./exclusions.ts";
import { readDocumentReading, saveDocumentReading, saveSectionSummaries } from "./readings.ts";
import {
  findDocument,
  findDocumentByHash,
  insertDocument,
  listDocumentsBeingRead,
  listDocumentsWithCounts,
  listPageImageDocumentIds,
  updatePagesRead,
} from "./records.ts";

/**
 * The single "f" stands at the end, so replacing it gives the id of a second document; in upper
 * case the same id is refused.
 */
const doc = "0a1b2c3d-0000-0000-0000-00000000000f";
const at = new Date("2026-01-05T07:00:00Z");
const later = new Date("2026-01-05T08:00:00Z");
const actor = { at, profiles: ["GVPT" as const] };

/**
 * Three pages are declared here, which is why a reading with a page 4 is refused further down.
 */
function storeWithDocument() {
  const db = testStore();
  const project = insertProject(db, { level: "k12", name: "Lớp 10A" }, actor);
  const file = { sha256: "a".repeat(64), name: "SGK.pdf", bytes: 9, kind: "pdf" as const, pageCount: 3 };
  const input = { id: doc, projectId: project.id, ...file };
  return { db, project, input, document: insertDocument(db, input, at) };
}

const section = testSection(doc, 1, `${doc}:p1:b1`, { numbering: "1", title: "Hàm số", summaryEvidence: [] });
/**
 * Mixes filled and null values (a block without a bbox, an edge without a target block, a null
 * prop), so that the round trip shows null coming back as null.
 */
const full: DocumentReading = testReading({
  pages: [testPage({ pageNo: 1, pageLabel: "i", imageRatio: 0.5 }), testPage({ pageNo: 2, slide: true })],
  blocks: [
    testBlock(doc, 1, 1, { text: "Hàm số", type: "heading", level: 1, sectionId: section.id, uncertain: ["số"] }),
    testBlock(doc, 1, 2, { bbox: null, cells: [{ row: 0, col: 0, rowSpan: 1, colSpan: 1, text: "x", header: true }] }),
  ],
  sections: [section],
  nodes: [{ id: `${doc}:n1`, kind: "term", label: "hàm số", props: { external: true, unit: null }, evidence: [] }],
  edges: [{ from: `${doc}:p1:b1`, to: null, kind: "refers_to", target: "Bảng 2", evidence: [], resolvedBy: "regex" }],
});

test("a document waits to be read, once in each project", () => {
  const { db, project, input, document } = storeWithDocument();
  expect(document).toEqual({
    ...input,
    pagesRead: 0,
    status: "reading",
    report: null,
    readError: null,
    genre: null,
    genreSource: null,
    createdAt: at.toISOString(),
    updatedAt: at.toISOString(),
  });
  expect(findDocumentByHash(db, project.id, input.sha256)).toEqual(document);
  expect(findDocumentByHash(db, project.id, "b".repeat(64))).toBeNull();
  expect(listDocumentsBeingRead(db)).toEqual([document]);
  expect(listPageImageDocumentIds(db)).toEqual([doc]);

  // Returns a function, since toThrow has to make the call itself.
  const insert = (fields: object) => () => insertDocument(db, { ...input, ...fields }, at);
  // The empty name is wrong too, but parseDocument reports the first issue alone, and `id` comes
  // first in the schema.
  expect(insert({ id: doc.toUpperCase(), name: "" })).toThrow("invalid input: id");
  expect(insert({ pageCount: 301 })).toThrow("input: pageCount");
  // An unknown key has no path in the issue, so its name comes from the issue's `keys`.
  expect(insert({ path: "/etc" })).toThrow("input: path");
  // With null there is neither key nor path, which leaves the fallback word "document".
  expect(() => insertDocument(db, null as never, at)).toThrow("input: document");
  expect(insert({ projectId: doc })).toThrow(`project ${doc} not found`);
  expect(insert({})).toThrow("UNIQUE");
  // The project is checked before the row is inserted: the input that just failed as a duplicate
  // now fails because of the archive.
  updateProjectArchived(db, project.id, true, actor);
  expect(insert({})).toThrow(`project ${project.id} is archived`);
});

test("a reading comes back as it was stored, and replaces the last one whole", () => {
  const { db } = storeWithDocument();
  expect(updatePagesRead(db, doc, 1, at)).toBe(true);
  expect(saveDocumentReading(db, doc, full, later, "INTERNAL_ERROR")).toBe(true);
  // Report and status are kept in the document's row, so readDocumentReading gives back the rest
  // without them.
  const { report, status, ...stored } = full;
  expect(readDocumentReading(db, doc)).toEqual(stored);
  // The count is worked out from the pages that gave text, here 2, and overwrites the progress of
  // 1 set before.
  expect(findDocument(db, doc)).toMatchObject({ report, status, pagesRead: 2, readError: "INTERNAL_ERROR" });
  expect(updatePagesRead(db, doc, 1, at)).toBe(false);

  const save = (reading: DocumentReading) => () => saveDocumentReading(db, doc, reading, later);
  expect(save(testReading({ pages: [testPage({ pageNo: 4 })] }))).toThrow("input: reading.pages");
  expect(save({ ...full, blocks: [full.blocks[0]!, { ...full.blocks[1]!, id: "x" }] })).toThrow("reading.blocks.1.id");
  // Twice the same block passes the schema and fails only at the insert, when the old rows are
  // already deleted. The reading found intact below therefore depends on the rollback of the
  // transaction.
  expect(save({ ...full, blocks: [full.blocks[0]!, full.blocks[0]!] })).toThrow("UNIQUE");
  expect(() => saveDocumentReading(db, doc, full, at, "NOT_FOUND" as never)).toThrow("input: readError");
  expect(readDocumentReading(db, doc)).toEqual(stored);

  // An empty page label is stored as none. A page that needs review doesn't count as read, hence
  // 0, and saving without a read error clears the earlier one.
  const pages = [testPage({ pageLabel: "", status: "needs_review" })];
  expect(save(testReading({ pages, status: "needs_review" }))()).toBe(true);
  expect(readDocumentReading(db, doc)).toMatchObject({
    pages: [{ pageLabel: null }],
    blocks: [],
    nodes: [],
    edges: [],
  });
  expect(findDocument(db, doc)).toMatchObject({ pagesRead: 0, readError: null });
  db.exec("DELETE FROM document");
  expect([save(full)(), readDocumentReading(db, doc)]).toEqual([false, null]);
});

test("what an earlier release stored in another shape does not spoil the rest", () => {
  const { db } = storeWithDocument();
  saveDocumentReading(db, doc, full, at);
  // Valid JSON of the wrong shape, written past the checks on saving. Each bad column falls back
  // to null or an empty value by itself, while text and label beside it survive.
  db.exec(`
    UPDATE document_block SET bbox_json = '{"left":1}', cells_json = '[1]', uncertain_json = '{}';
    UPDATE document_node SET props_json = '{"a":[]}';
    UPDATE document SET genre = 'poem', genre_source = 'model', report_json = '{"pass":true}'`);
  const { blocks, nodes } = readDocumentReading(db, doc)!;
  expect(blocks).toMatchObject([{ bbox: null, uncertain: [], text: "Hàm số" }, { cells: null }]);
  expect(nodes).toMatchObject([{ props: {}, label: "hàm số" }]);
  // 'poem' is no known genre, and a source without a genre is dropped with it, whatever it says.
  expect(findDocument(db, doc)).toMatchObject({ genre: null, genreSource: null, report: null });
});

test.each([
  ["every page and the report are in order", "ok", true, "ok"],
  ["a page is flagged", "ok_flagged", true, "ok_flagged"],
  ["the report has findings", "ok", false, "ok_flagged"],
] as const)("the summaries of the sections end the analysis: %s", (_, page, pass, status) => {
  const { db } = storeWithDocument();
  const summary = { sectionId: section.id, summary: "Về hàm số", evidence: [`${doc}:p1:b1`] };
  // The second summary names a section that doesn't exist: its update matches no row and doesn't
  // stop the first.
  const save = () => saveSectionSummaries(db, doc, [summary, { ...summary, sectionId: "none" }], later);
  // Nothing was read yet, so there is no analysis to end.
  expect(save()).toBe(false);
  saveDocumentReading(db, doc, { ...full, pages: [testPage({ status: page })], report: { ...full.report, pass } }, at);
  // The first call moves the status on from "read_not_mapped", so the second finds nothing left to
  // end.
  expect([save(), save()]).toEqual([true, false]);
  expect(findDocument(db, doc)).toMatchObject({ status, updatedAt: later.toISOString() });
  expect(readDocumentReading(db, doc)?.sections).toMatchObject([
    { summary: "Về hàm số", summaryEvidence: summary.evidence },
  ]);
});

test("the list of documents counts pages and blocks", () => {
  const { db, project, input } = storeWithDocument();
  const pages = [
    testPage({ pageNo: 1, route: "converted", status: "pending" }),
    testPage({ pageNo: 2, route: "needs_ocr", status: "pending" }),
    testPage({ pageNo: 3 }),
  ];
  saveDocumentReading(db, doc, { ...full, pages }, at);
  // Created later, so it is listed first. Its id differs from the other in the last character
  // only, and its block count of 0 shows that the key range of one document doesn't reach into the
  // next.
  insertDocument(db, { ...input, id: doc.replace("f", "e") }, later);
  const none = { pagesPrepared: 0, pagesPrepRefused: 0, pagesPrepFailed: 0 };
  // Pages 1 and 2 are pending, which makes 2 unread; both blocks of `full` count, though the pages
  // were swapped.
  expect(listDocumentsWithCounts(db, project.id)).toMatchObject([
    { routes: { text_ok: 0, converted: 0, mixed: 0, needs_ocr: 0 }, pagesUnread: 0, blockCount: 0 },
    { id: doc, routes: { text_ok: 1, converted: 1, mixed: 0, needs_ocr: 1 }, pagesUnread: 2, blockCount: 2, ...none },
  ]);
});

test("marks 'not for AI' follow their text into a new reading; its chunks must be cut anew", () => {
  const { db } = storeWithDocument();
  saveDocumentReading(db, doc, full, at);
  const mark = (id: string, excluded = true) => setDocumentExclusion(db, doc, id, excluded, at);
  // The result tells whether anything changed, so marking a second time gives false.
  expect([mark(section.id), mark(section.id)]).toEqual([true, false]);
  // After these three calls the block p1:b1, with the text "Hàm số", is the only mark left.
  expect([mark(`${doc}:p1:b2`, false), mark(`${doc}:p1:b1`), mark(section.id, false)]).toEqual([false, true, true]);
  // In turn: a section that isn't there, a node, which can't be marked, no id at all, and a
  // section id under another document's id.
  for (const id of [`${doc}:s9`, `${doc}:n1`, "x", section.id.replace("0a", "0b")])
    expect(() => mark(id)).toThrow("input: targetId");

  const g10 = { chunks: 1, pass: true, violations: 0, blocks: [] };
  const cut = { genre: "textbook" as const, genreSource: "detected" as const, chunks: [testChunk(doc, 1, "x")], g10 };
  expect(listDocumentsToChunk(db)).toEqual([doc]);
  replaceDocumentChunks(db, doc, cut, at);
  expect(listDocumentsToChunk(db)).toEqual([]);
  expect(findDocument(db, doc)).toMatchObject({ genre: "textbook", report: { g10 } });

  // The marked text moves from block 1 to block 2 and another text takes its old place. The mark
  // must go with the text, to p1:b2, and not stay on the id.
  const blocks = [testBlock(doc, 1, 1, { text: "Trang bìa" }), testBlock(doc, 1, 2, { text: "Hàm số" })];
  saveDocumentReading(db, doc, { ...full, blocks, sections: [] }, later);
  expect(listDocumentExclusions(db, doc)).toEqual([`${doc}:p1:b2`]);
  expect(listDocumentsToChunk(db)).toEqual([doc]);
  // Saving a reading leaves the genre columns alone but writes the report anew.
  expect(findDocument(db, doc)).toMatchObject({ genre: "textbook", report: full.report });
  // The search rows must go with the chunks, or a search could still hit text of the replaced
  // reading.
  expect(db.prepare("SELECT count(*) AS n FROM chunk_search_fold").get()).toEqual({ n: 0 });
});
