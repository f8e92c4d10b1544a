/** Versions and searches of the store against the same work in bare SQL. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { insertArtifact, updateVersionModel } from "#data/artifact/versions.ts";
import { openStoreDatabase } from "#data/base/open.ts";
import { replaceDocumentChunks, searchChunkIndex } from "#data/documents/chunks.ts";
import { saveDocumentReading } from "#data/documents/readings.ts";
import { insertDocument } from "#data/documents/records.ts";
import { insertProject } from "#data/projects/records.ts";
import { testChunk, testReading } from "#data/testing/documents.ts";
import { examModel } from "#data/testing/models.ts";
import type { RatioRow } from "./row.ts";

/**
 * One moment serves for each call here that takes a time, and the bare SQL writes the same one.
 */
const at = new Date();
const actor = { at, profiles: ["GVPT" as const] };

/**
 * Makes a new store in a temporary folder of its own, with one project to own what is inserted
 * later. Whoever calls it must call `close` in the end, or the folder stays on the disk.
 */
function openStore() {
  const folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
  const db = openStoreDatabase(join(folder, "store"), join(import.meta.dirname, "../../data/migrations"));
  const { id: projectId } = insertProject(db, { level: "k12", name: "Toán 10" }, actor);
  // The database is closed first, since some systems refuse to delete a file that is still open.
  const close = () => {
    db.close();
    rmSync(folder, { recursive: true });
  };
  return { db, projectId, close };
}

/** Each run saves a number of edits one after the other, in a store that holds that many exams. */
export function saveVersion(exams: number): RatioRow {
  // Both sides loop this often, so their times stand for the same number of saves.
  const SAVES = 100;
  const deBai =
    "Cho hàm số $y = \\frac{x + 1}{x - 2}$. Khẳng định nào sau đây đúng về tính đơn điệu của hàm số? ".repeat(3);
  const model = examModel({ questions: 60, deBai });
  let store: ReturnType<typeof openStore>;
  // `setup` overwrites this with each exam it makes, so both sides edit the last one. With `exams`
  // at 0 there would be no version to save.
  let version: { id: string; artifactId: string };
  // Both sides carry this number on from save to save and leave it at the stored revision, so a
  // run of one can follow a run of the other.
  let revision = 1;

  return {
    name: "save a version of an exam of 60 questions",
    aim: 2,
    setup() {
      store = openStore();
      for (let made = 0; made < exams; made += 1) {
        const input = { projectId: store.projectId, kind: "exam" as const, title: "Đề", model, standards: [] };
        version = insertArtifact(store.db, input, actor).version;
      }
    },
    teardown: () => store.close(),
    ours() {
      for (let save = 0; save < SAVES; save += 1)
        revision = updateVersionModel(store.db, { versionId: version.id, revision, model }, actor).revision;
    },
    baseline() {
      const { db, projectId } = store;
      const time = at.toISOString();
      // The statements are prepared once in a run, so their parsing is not paid for again with
      // each of the 100 saves.
      const read = db.prepare("SELECT status, revision FROM artifact_version WHERE id = ?");
      const write = db.prepare("UPDATE artifact_version SET model_json = ?, revision = revision + 1 WHERE id = ?");
      const touchArtifact = db.prepare("UPDATE artifact SET updated_at = ? WHERE id = ?");
      const touchProject = db.prepare("UPDATE project SET updated_at = ? WHERE id = ?");
      const audit = db.prepare(
        `INSERT INTO audit_trail (at, action, subject_id, project_id, profiles, result)
         VALUES (?, 'artifact_edit', ?, ?, 'GVPT', 'success')`,
      );
      const readBack = db.prepare("SELECT * FROM artifact_version WHERE id = ?");
      for (let save = 0; save < SAVES; save += 1) {
        // `IMMEDIATE` takes the write lock before the read. A plain `BEGIN` would wait for the
        // first UPDATE, and another connection could write in between.
        db.exec("BEGIN IMMEDIATE");
        read.get(version.id);
        write.run(JSON.stringify(model), version.id);
        touchArtifact.run(time, version.artifactId);
        touchProject.run(time, projectId);
        audit.run(time, version.id, projectId);
        db.exec("COMMIT");
        // The row is read after the commit and its model parsed, so the baseline also pays for
        // handing back a whole version. The new revision has to come from here, because the UPDATE
        // counts it up inside SQL.
        const saved = readBack.get(version.id);
        JSON.parse(String(saved?.model_json));
        revision = Number(saved?.revision);
      }
    },
  };
}

/** Syllables of Vietnamese, the first ones far more frequent than the last. */
function Syllables() {
  const rimes =
    "a ai an ang anh ao ât âu ăn e en eo ê ên i ia iêu iên in o oa oan oi on ô ôn ông ơ ơi u ua ui ư ương".split(" ");
  const initials = "h s b t c đ l m n v ng nh ch th tr ph kh x r g d gi qu".split(" ");
  // Each rime is joined with all 23 initials before the next rime begins, which gives 34 × 23 =
  // 782 syllables: "ha" is at 0, "sa" at 1, "hai" at 23.
  const all = rimes.flatMap((rime) => initials.map((initial) => initial + rime));
  let seed = 1;
  return () => {
    // The product stays far below 2^53, so it is exact. The modulus is prime and the seed starts
    // at 1, so it never becomes 0, and each new generator repeats the same sequence.
    seed = (seed * 16_807) % 2_147_483_647;
    // The fraction lies between 0 and 1, so the index stays within the list. Its cube favours the
    // start: a fraction of 0.5 gives 0.125 × 782, index 97, so about half of all draws fall on the
    // first 98 syllables.
    return all[Math.floor((seed / 2_147_483_647) ** 3 * all.length)]!;
  };
}

/** Searches as retrieval makes them: for any of three words, in all documents of a project. */
export function searchChunks(chunks: number): RatioRow {
  const PER_DOCUMENT = 500;
  // The words are among the frequent syllables ("kha" is at 16, "thai" at 36, "đan" at 51), so a
  // search finds many chunks to rank. A quoted pair matches only where its words stand side by
  // side.
  const searches = [
    { table: "exact", match: '"đan" OR "đan hang" OR "kha" OR "thai"' },
    { table: "fold", match: '"dan" OR "dan hang" OR "kha" OR "thai"' },
  ] as const;
  // 100,000 chunks make 200 documents. A remainder below 500 is dropped, so `chunks` should be a
  // multiple of it.
  const documentIds = Array.from(
    { length: chunks / PER_DOCUMENT },
    (_, index) => `${String(index).padStart(8, "0")}-0000-0000-0000-000000000000`,
  );
  let store: ReturnType<typeof openStore>;

  // The document goes in first, since its reading and its chunks are saved under its id.
  function fill(db: DatabaseSync, projectId: string, id: string, text: () => string) {
    const file = { sha256: "0".repeat(64), name: "SGK.pdf", bytes: 1, kind: "pdf" as const, pageCount: 1 };
    insertDocument(db, { id, projectId, ...file }, at);
    saveDocumentReading(db, id, testReading(), at);
    const cut = Array.from({ length: PER_DOCUMENT }, (_, index) => testChunk(id, index + 1, text()));
    const g10 = { chunks: PER_DOCUMENT, pass: true, violations: 0, blocks: [] };
    replaceDocumentChunks(db, id, { genre: "textbook", genreSource: "detected", chunks: cut, g10 }, at);
  }

  return {
    name: `search ${chunks} chunks in both full-text tables`,
    aim: 2,
    setup() {
      store = openStore();
      // One generator runs on through all documents, so they differ in text, while each `setup`
      // builds the same texts again.
      const syllable = Syllables();
      const text = () => Array.from({ length: 60 }, syllable).join(" ");
      for (const id of documentIds) fill(store.db, store.projectId, id, text);
    },
    teardown: () => store.close(),
    ours() {
      const { db, projectId } = store;
      for (const search of searches) searchChunkIndex(db, { ...search, projectId, documentIds, limit: 30 });
    },
    baseline() {
      const { db, projectId } = store;
      for (const { table, match } of searches) {
        const index = `chunk_search_${table}`;
        // A table name cannot be a bound parameter, so it is put into the text from the constants
        // above. The ids travel as one JSON array, which keeps the statement the same for any
        // number of documents. `bm25` gives better matches lower numbers, so the ascending order
        // puts the best first; columns with weight 0 add nothing to the score.
        db.prepare(
          `SELECT chunk.id, chunk.document_id, chunk.unit, chunk.section_id,
             bm25(${index}, 0, 0, 0, 10, 10, 30, 20, 5, 2) AS score
           FROM ${index} JOIN document_chunk AS chunk ON chunk.seq = ${index}.rowid
           WHERE ${index} MATCH ? AND ${index}.project_id = ?
             AND ${index}.document_id IN (SELECT value FROM json_each(?))
           ORDER BY score LIMIT 30`,
        ).all(match, projectId, JSON.stringify(documentIds));
      }
    },
  };
}

export const storeRecords = [saveVersion(100), searchChunks(100_000)];
