/** What a question to a shelf of long documents costs beyond the full-text engine's own work. */
import { randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { range } from "#core/base/lists.ts";
import { FTS_ROW_LIMIT } from "#core/documents/retrieval.ts";
import { saveDocumentReading } from "#data/documents/readings.ts";
import { insertDocument } from "#data/documents/records.ts";
import { insertProject } from "#data/projects/records.ts";
import { searchForms } from "#main/documents/retrieval/query.ts";
import { RetrievalService } from "#main/documents/retrieval/service.ts";
import { type AppCore, auditActor, createAppCore } from "#main/host/app-core.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { testInputs } from "#main/testing/inputs.ts";
import { readDocument } from "#worker/read-document.ts";
import { DOCUMENT_ID } from "#worker/testing/pages.ts";
import { law } from "./reading.ts";
import type { RatioRow } from "./row.ts";

const [DOCUMENTS, PAGES] = [20, 300];
/** The first matches every chunk, which is the engine's worst case. The second has a seed in every document, which is ours. */
const COMMON_WORDS = "Người học được sử dụng thư viện, trang thiết bị?";
/**
 * Three articles a page over 300 pages make articles 1 to 900, so every document has this one: it
 * is the third on page 139, as 3 × 138 + 3 = 417.
 */
const NAMED_ARTICLE = "Quyền của người học tại Điều 417?";

/**
 * Filled by fillShelf before a question's first run. Each of the two questions gets a new folder,
 * store and shelf.
 */
let folder: string;
let core: AppCore;
let service: RetrievalService;
let projectId: string;

/**
 * The PDF is read once and its reading is saved under 20 ids, which spares the setup 19 slow
 * readings of the same bytes.
 */
async function fillShelf() {
  folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
  core = createAppCore(testInputs(AppPaths(folder)));
  service = RetrievalService({ core });
  const db = core.store.db();
  projectId = insertProject(db, { level: "course", name: "Luật" }, auditActor(core, "course")).id;
  const reading = JSON.stringify(
    await readDocument({ documentId: DOCUMENT_ID, kind: "pdf", bytes: law(PAGES), tree: null }),
  );
  for (const number of range(DOCUMENTS)) {
    const id = randomUUID();
    // The hash is made from the number, so no two documents share one: document 7 gets 63 zeros
    // and a 7.
    const file = { sha256: String(number).padStart(64, "0"), name: `${number}.pdf`, bytes: 1, pageCount: PAGES };
    insertDocument(db, { id, projectId, kind: "pdf", ...file }, core.clock());
    // The reading carries its document's id inside, so the id is replaced in the JSON text
    // wherever it occurs, and each copy is parsed anew. The document's record goes in first and
    // the cutting comes last, as it is given only the id.
    saveDocumentReading(db, id, JSON.parse(reading.replaceAll(DOCUMENT_ID, id)), core.clock());
    await service.cut(id);
  }
}

function bareQueries(text: string) {
  // Only the first form of each table's query is run. The question must yield search forms, or
  // this throws.
  for (const [table, [match]] of Object.entries(searchForms(text)!)) {
    // SQL cannot bind the name of a table, so it is put into the text. The match and the limit are
    // bound.
    const index = `chunk_search_${table}`;
    core.store
      .db()
      .prepare(`SELECT rowid FROM ${index} WHERE ${index} MATCH ? ORDER BY rank LIMIT ?`)
      .all(match!, FTS_ROW_LIMIT);
  }
}

const question = (name: string, text: string): RatioRow => ({
  name: `${name} over ${DOCUMENTS} documents of ${PAGES} pages, against its bare full-text queries`,
  aim: 3,
  // Preview answers the whole question, while the baseline turns the same text into queries and
  // fetches only the ids of the best rows.
  ours: () => service.preview(projectId, text),
  baseline: () => bareQueries(text),
  setup: fillShelf,
  teardown() {
    // Closed before its folder goes. The next question opens a store of its own.
    core.store.close();
    rmSync(folder, { recursive: true });
  },
});

export const retrieval = [
  question("a question", COMMON_WORDS),
  question("a question that names an article", NAMED_ARTICLE),
];
