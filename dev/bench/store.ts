/** The store against bare SQL and plain files. */
import { randomBytes, randomUUID } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { transaction } from "#data/base/database.ts";
import { putFile, readStoredFile } from "#data/base/files.ts";
import { openStoreDatabase } from "#data/base/open.ts";
import { insertProject, queryProjects } from "#data/projects/records.ts";
import type { RatioRow, Run } from "./row.ts";

/**
 * Resolved from the place of this script, so the folder from which it is started does not matter.
 */
const migrationsDir = join(import.meta.dirname, "../../data/migrations");
/**
 * Projects take these names in turn. Only the first holds both words of the search below, so 40 of
 * 200 projects carry it.
 */
const NAMES = ["Đại số lớp 10", "Ngữ văn 9", "Hoá học 11", "Ôn thi học kì", "Sinh hoạt lớp"];

/** Rows that measure work in a store of so many projects: call it with ten times as many to see how the work grows. */
export function storeRows(projects: number): RatioRow[] {
  let folder = "";
  let storeDir = "";
  // `setup` fills these variables and the rows read them only when they run, so no row may run
  // before it. Both connections lead to the same database file: `db` for the store's functions,
  // `bare` for plain SQL.
  let db: DatabaseSync;
  let bare: DatabaseSync;

  function setup() {
    folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
    storeDir = join(folder, "store");
    db = openStoreDatabase(storeDir, migrationsDir);
    // The three plain marks are parameters 1 to 3, and `?4` stands twice, so four values fill both
    // time columns.
    const document = db.prepare(
      `INSERT INTO document (id, project_id, sha256, name, bytes, page_count, pages_read, kind, status, created_at, updated_at)
       VALUES (?, ?, ?, 'SGK.pdf', 1, 1, 1, 'pdf', 'ok', ?4, ?4)`,
    );
    // One transaction holds all 2,200 inserts of 200 projects, which would otherwise each wait for
    // a commit.
    transaction(db, () => {
      for (let made = 0; made < projects; made += 1) {
        // Each project is an hour younger than the one before, so the order by `updated_at` has
        // distinct times to sort: number 25 gets 01:00 on 2 January 2020.
        const at = new Date(Date.UTC(2020, 0, 1) + made * 3_600_000);
        const name = `${NAMES[made % NAMES.length]} (${made})`;
        const { id } = insertProject(db, { level: "k12", name }, { at, profiles: ["GVPT"] });
        for (let more = 0; more < 10; more += 1) document.run(randomUUID(), id, `${made}-${more}`, at.toISOString());
      }
    });
    bare = new DatabaseSync(join(storeDir, "lessora.db"));
  }

  function teardown() {
    // Both connections must be closed before their folder is removed.
    bare.close();
    db.close();
    rmSync(folder, { recursive: true });
  }

  const row = (name: string, ours: Run, baseline: Run): RatioRow => ({ name, aim: 2, ours, baseline, setup, teardown });

  /** Short work is repeated, so that the clock sees it. */
  const repeated = (work: () => unknown) => () => {
    for (let run = 0; run < 50; run += 1) work();
  };

  // The count and the list share these pieces, so both speak of the same projects.
  const SELECT = "FROM project WHERE status = 'active'";
  const LAST_CHANGED = "ORDER BY updated_at DESC, id";
  const FOUND = "AND id IN (SELECT project_id FROM project_search WHERE project_search MATCH ?)";

  return [
    row(
      `open a store of ${projects} projects and ${10 * projects} documents`,
      (clock) => {
        // `setup` has opened this store before, so its schema is in place. Closing stays outside
        // the measured time on both sides.
        clock.start();
        const opened = openStoreDatabase(storeDir, migrationsDir);
        clock.stop();
        opened.close();
      },
      (clock) => {
        clock.start();
        const opened = new DatabaseSync(join(storeDir, "lessora.db"));
        // `synchronous` holds for one connection only, so a new one has to set it again, while WAL
        // mode is kept in the file.
        opened.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL");
        opened.prepare("SELECT version FROM schema_version").get();
        clock.stop();
        opened.close();
      },
    ),
    row(
      "list all projects",
      repeated(() => queryProjects(db)),
      repeated(() => {
        bare.prepare(`SELECT count(*) ${SELECT}`).get();
        bare.prepare(`SELECT * ${SELECT} ${LAST_CHANGED}`).all();
      }),
    ),
    row(
      "search projects by two words",
      repeated(() => queryProjects(db, { query: "lớp đại" })),
      repeated(() => {
        bare.prepare(`SELECT count(*) ${SELECT}`).get();
        // Two terms side by side must both match, and the star accepts any word that begins with
        // the term.
        bare.prepare(`SELECT * ${SELECT} ${FOUND} ${LAST_CHANGED}`).all('"lop"* "dai"*');
      }),
    ),
    row(
      "store and read a file of 10 MB, against a plain copy that is flushed",
      (clock) => {
        // New random bytes for each run keep it from meeting content that is stored already. They
        // are made before the clock starts.
        const content = randomBytes(10_000_000);
        clock.start();
        const { sha256 } = putFile(db, content, "pdf", new Date());
        readStoredFile(db, sha256);
        clock.stop();
      },
      (clock) => {
        const content = randomBytes(10_000_000);
        const copy = join(folder, randomUUID());
        clock.start();
        // With `flush` the call returns only after the data is forced to the disk; without it, the
        // time could be that of a copy in memory.
        writeFileSync(copy, content, { flush: true });
        readFileSync(copy);
        clock.stop();
      },
    ),
  ];
}

/** What a teacher has after some years. */
export const store = storeRows(200);
