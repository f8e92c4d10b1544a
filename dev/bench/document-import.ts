/** How long the main process leaves the window without an answer while a book is imported. */

import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { transaction } from "#data/base/database.ts";
import { deleteReadingRows } from "#data/documents/reading-rows.ts";
import { insertProject } from "#data/projects/records.ts";
import { composeDocuments } from "#main/documents/compose.ts";
import { composeRetrieval } from "#main/documents/retrieval/compose.ts";
import { type AppCore, auditActor, createAppCore } from "#main/host/app-core.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { testInputs } from "#main/testing/inputs.ts";
import { law } from "./reading.ts";
import type { RatioRow, Run } from "./row.ts";

/**
 * Compares the longest gap between timer ticks during an import with the time that plain SQL needs
 * to store the same rows. The import goes through the composed services and leaves its id in
 * `documentId`, by which the baseline reads the rows back. So a run of `slowestPing` has to come
 * before `storeBareRows`, and the setup before both.
 */
const PAGES = 300;

let folder: string;
let core: AppCore;
let sources: ReturnType<typeof composeDocuments>;
let documentId: string;

/** A ping waits for as long as the event thread is busy, so the slowest one is its longest turn. */
const slowestPing: Run = async (clock) => {
  const project = insertProject(core.store.db(), { level: "course", name: "Toán" }, auditActor(core, "course"));
  let [slowest, last] = [0, performance.now()];
  // Ticks at 10 ms and 95 ms make a gap of 85 ms, which stays the result unless a longer one
  // follows.
  const pings = setInterval(() => {
    slowest = Math.max(slowest, performance.now() - last);
    last = performance.now();
  });
  ({ documentId } = await sources.documents.importFile(project.id, join(folder, "book.pdf")));
  await sources.documents.idle();
  // Leaves time for a tick that the last work held up, so that its gap still counts.
  await wait(50);
  clearInterval(pings);
  clock.report(slowest);
};

const storeBareRows: Run = (clock) => {
  const db = core.store.db();
  const tables = ["page", "block", "section", "node", "edge"].map((name) => ({
    table: `document_${name}`,
    rows: db.prepare(`SELECT * FROM document_${name} WHERE document_id = ?`).all(documentId).map(Object.values),
  }));
  // The rows are in memory by now. Deleting them makes room for the same rows to go in again, and
  // happens before the clock starts.
  transaction(db, () => deleteReadingRows(db, documentId));
  clock.start();
  transaction(db, () => {
    for (const { table, rows } of tables.filter(({ rows }) => rows.length > 0)) {
      // An array in a template is joined with commas: three columns give `?,?,?`. `SELECT *` and
      // an insert without column names share the table's column order.
      const insert = db.prepare(`INSERT INTO ${table} VALUES (${rows[0]!.map(() => "?")})`);
      for (const row of rows) insert.run(...row);
    }
  });
};

export const documentImport: RatioRow[] = [
  {
    name: `the slowest ping while ${PAGES} pages are imported, against storing their rows in bare SQL`,
    aim: 2,
    ours: slowestPing,
    baseline: storeBareRows,
    async setup() {
      folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
      writeFileSync(join(folder, "book.pdf"), law(PAGES));
      core = createAppCore(testInputs(AppPaths(folder)));
      sources = composeDocuments({ core, retrieval: composeRetrieval({ core }) });
    },
    async teardown() {
      await sources.stop();
      core.store.close();
      rmSync(folder, { recursive: true });
    },
  },
];
