/*
 * Builds store folders by hand and checks which of them `openStoreDatabase` refuses, with which
 * error, and that a refusal leaves the folder as it was. `write` lays out these folders and,
 * through `migrations`, small sets of SQL files; `storeInUse` supplies a store whose work still
 * lies in its journal. The last tests go past the store and call `listMigrationFiles` and
 * `runMigrations` directly.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import { MIGRATIONS_DIR, testFolder } from "../testing/store.ts";
import {
  MigrationFailedError,
  RestorePendingError,
  StoreDamagedError,
  StoreMissingError,
  StoreNewerError,
} from "./errors.ts";
import { listMigrationFiles, readSchemaVersion, runMigrations } from "./migrations.ts";
import { openStoreDatabase } from "./open.ts";
import { isStoreOpen } from "./open-stores.ts";

/** Writes files by their paths below the folder; a path that ends in "/" is an empty folder. */
function write(folder: string, files: Record<string, string>) {
  for (const [path, content] of Object.entries(files)) {
    // `join` works on the text alone, so ".." after a file path gives its folder:
    // "store/files/ab/abc.pdf" makes "store/files/ab", while "store/files/" makes itself.
    mkdirSync(join(folder, path, path.endsWith("/") ? "." : ".."), { recursive: true });
    if (!path.endsWith("/")) writeFileSync(join(folder, path), content);
  }
  return folder;
}

const paths = (folder: string) => readdirSync(folder, { recursive: true }).sort();

const migrations = (files: Record<string, string>) => write(testFolder(), files);

// Of the folders set aside, 17 is expected before 9: they rank as numbers, not as text. "x" is no
// number and 20 is a plain file. In the last row 17 is empty, and 9, which holds a database file,
// is expected instead.
test.each([
  ["its database is gone", { "store/files/ab/abc.pdf": "x" }, StoreMissingError, {}],
  ["its database is empty", { "store/lessora.db": "", "store/files/ab/abc.pdf": "x" }, StoreMissingError, {}],
  ["its database is empty, and it never held a file", { "store/lessora.db": "" }, StoreMissingError, {}],
  ["its database is one byte", { "store/lessora.db": "S" }, StoreDamagedError, {}],
  ["only its journal is left", { "store/lessora.db-wal": "x" }, StoreMissingError, {}],
  [
    "it waits beside its place",
    { "store.previous-9/": "", "store.previous-17/": "", "store.previous-x/": "", "store.previous-20": "a file" },
    RestorePendingError,
    { previousDir: expect.stringMatching(/store\.previous-17$/) },
  ],
  [
    "an empty folder has taken its place",
    { "store/files/": "", "store.previous-9/lessora.db": "x", "store.previous-17/": "" },
    RestorePendingError,
    { previousDir: expect.stringMatching(/store\.previous-9$/) },
  ],
])("refuses a store when %s, and touches nothing", (_, files: Record<string, string>, refusal, fields) => {
  const folder = write(testFolder(), files);
  const before = paths(folder);
  const open = () => openStoreDatabase(join(folder, "store"), MIGRATIONS_DIR);
  expect(open).toThrow(refusal);
  expect(open).toThrow(expect.objectContaining({ storeDir: join(folder, "store"), ...fields }));
  expect(paths(folder)).toEqual(before);
});

/** The folder as a power cut would leave it during the first run. */
function storeInUse() {
  const [storeDir, copy] = [join(testFolder(), "store"), join(testFolder(), "store")];
  const db = openStoreDatabase(storeDir, MIGRATIONS_DIR);
  // Copied while the connection is open, because closing the last one moves the journal into the
  // database and deletes it. SQLite can rebuild the "-shm" index from the journal.
  cpSync(storeDir, copy, { recursive: true, filter: (path) => !path.endsWith("-shm") });
  db.close();
  return { storeDir: copy, wal: join(copy, "lessora.db-wal"), open: () => openStoreDatabase(copy, MIGRATIONS_DIR) };
}

test("refuses a journal whose header is damaged and leaves it; the whole one opens", () => {
  const { wal, open } = storeInUse();
  const whole = readFileSync(wal);
  // Byte 0 lies in the magic number of the 32-byte header, 17 in a salt, 31 in the checksum. One
  // flipped bit makes SQLite pass over the whole journal without an error, and the first run's
  // tables with it.
  for (const at of [0, 17, 31]) {
    const damaged = whole.map((byte, index) => (index === at ? byte ^ 0x40 : byte));
    writeFileSync(wal, damaged);
    expect(open).toThrow(StoreDamagedError);
    expect(readFileSync(wal).equals(damaged)).toBe(true);
  }
  writeFileSync(wal, Buffer.alloc(whole.length));
  expect(open).toThrow(StoreDamagedError);
  writeFileSync(wal, whole);
  open().close();
});

test("opens a store whose journal a power cut left blank before any work was in it", () => {
  const { wal, open } = storeInUse();
  // This close moves the journal into the database, so the 32 zero bytes written next stand beside
  // a complete database and hide no work.
  open().close();
  writeFileSync(wal, Buffer.alloc(32));
  open().close();
});

test("refuses stored files whose first run's journal is lost", () => {
  const { storeDir, wal, open } = storeInUse();
  write(storeDir, { "files/ab/abc.pdf": "x" });
  // Leaves the header and cuts off all the work behind it. The database file alone never received
  // the first run's tables, so nothing in it knows the stored file.
  truncateSync(wal, 32);
  expect(open).toThrow(StoreMissingError);
  rmSync(wal);
  expect(open).toThrow(StoreMissingError);
});

test("opens what a killed first start left as a new store", () => {
  const storeDir = join(write(testFolder(), { "store/files/": "", "store/lessora.db.new": "S" }), "store");
  const db = openStoreDatabase(storeDir, MIGRATIONS_DIR);
  expect(isStoreOpen(storeDir)).toBe(true);
  db.close();
  // Finds the connection closed and returns early; the native close would throw here.
  db.close();
  expect(isStoreOpen(storeDir)).toBe(false);
});

test("waits for another process that still holds the store", async () => {
  const storeDir = join(testFolder(), "store");
  openStoreDatabase(storeDir, MIGRATIONS_DIR).close();
  // Under exclusive locking COMMIT does not give the lock back; closing does, 300 ms later, well
  // within the 5000 ms that `openStoreDatabase` waits.
  const holder = spawn(process.execPath, [
    "-e",
    `const db = new (require("node:sqlite").DatabaseSync)(process.argv[1]);
     db.exec("PRAGMA locking_mode = EXCLUSIVE; BEGIN IMMEDIATE; COMMIT");
     console.log("held");
     setTimeout(() => db.close(), 300);`,
    join(storeDir, "lessora.db"),
  ]);
  // Without this the store could be opened before the child holds the lock, and no waiting would
  // be tested.
  await once(holder.stdout, "data");
  openStoreDatabase(storeDir, MIGRATIONS_DIR).close();
});

test("refuses a store that a newer release has written", () => {
  const storeDir = join(testFolder(), "store");
  openStoreDatabase(storeDir, migrations({ "9_new.sql": "CREATE TABLE new (id)" })).close();
  const older = migrations({ "7_old.sql": "CREATE TABLE old (id)" });
  expect(() => openStoreDatabase(storeDir, older)).toThrow(
    expect.objectContaining({ name: StoreNewerError.name, storeSchema: 9, appSchema: 7 }),
  );
  // A connection is counted after its migrations have run, so one refused for its version never
  // gets that far.
  expect(isStoreOpen(storeDir)).toBe(false);
});

test.each([
  ["two files with one number", ["1_b.sql", "0001_a.sql"], "migration number 1 is used by 0001_a.sql, 1_b.sql"],
  ["a number that never runs", ["0_a.sql", "1_b.sql"], "migration number 0 would never run: 0_a.sql"],
  ["a name without number", ["a.sql"], "malformed migration file name: a.sql"],
])("refuses migrations with %s", (_, names, message) => {
  const folder = migrations(Object.fromEntries(names.map((name) => [name, ""])));
  expect(() => listMigrationFiles(folder)).toThrow(message);
});

test("runs the migrations above the stored version in the order of their numbers", () => {
  const db = new DatabaseSync(":memory:");
  // "3_C.SQL" and "a.txt" do not end in ".sql" and are passed over, so the invalid "no" never runs
  // and the count is 2.
  const first = {
    "1_a.sql": "CREATE TABLE t (id)",
    "002_b.sql": "INSERT INTO t VALUES (2)",
    "3_C.SQL": "no",
    "a.txt": "",
  };
  expect(runMigrations(db, migrations(first))).toBe(2);
  // As text "10_e" sorts before "5_d", yet 5 must run first. Running "1_a.sql" again would fail,
  // since its table exists.
  const later = { "10_e.sql": "INSERT INTO t VALUES (10)", "5_d.sql": "INSERT INTO t VALUES (5)" };
  expect(runMigrations(db, migrations({ ...first, ...later }))).toBe(2);
  expect(db.prepare("SELECT id FROM t").all()).toEqual([{ id: 2 }, { id: 5 }, { id: 10 }]);
  expect(readSchemaVersion(db)).toBe(10);
});

test("undoes a migration that leaves a broken reference, and keeps those before it", () => {
  const db = new DatabaseSync(":memory:");
  const folder = migrations({
    "1_a.sql": "CREATE TABLE parent (id INTEGER PRIMARY KEY); CREATE TABLE child (id REFERENCES parent (id))",
    "2_b.sql": "CREATE TABLE other (id); INSERT INTO child VALUES (7)",
  });
  // The insert passes, as enforcement is off during migrations; the check at the end finds row 7
  // without a parent and throws inside the transaction, which takes back both the table and the
  // version.
  expect(() => runMigrations(db, folder)).toThrow(
    expect.objectContaining({
      name: MigrationFailedError.name,
      message: "migration 2_b.sql failed",
      cause: expect.objectContaining({ message: "1 foreign key violations" }),
    }),
  );
  expect(readSchemaVersion(db)).toBe(1);
  expect(db.prepare("SELECT name FROM sqlite_schema WHERE name = 'other'").all()).toEqual([]);
  // Enforcement must be on again even though the run failed.
  expect(() => db.exec("INSERT INTO child VALUES (7)")).toThrow("FOREIGN KEY");
});
