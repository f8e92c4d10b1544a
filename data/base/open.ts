/** Opens the store: refuses one that is not whole or too new, and brings the schema of an older one up to date. */
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { STORE_DB_FILE } from "#core/base/vocabularies.ts";
import { renameWithRetry } from "./disk.ts";
import { StoreNewerError } from "./errors.ts";
import { appSchemaVersion, readSchemaVersion, runMigrations } from "./migrations.ts";
import { registerOpenHandle } from "./open-stores.ts";
import { FILES_DIR, judgeStoreFolder } from "./wholeness.ts";

export function openStoreDatabase(storeDir: string, migrationsDir: string) {
  const appSchema = appSchemaVersion(migrationsDir);
  const isNew = judgeStoreFolder(storeDir) === "new";
  mkdirSync(join(storeDir, FILES_DIR), { recursive: true });
  if (isNew) createDatabase(join(storeDir, STORE_DB_FILE));
  // From the first statement on: a process that is just closing the store holds it for a moment.
  const db = new DatabaseSync(join(storeDir, STORE_DB_FILE), { timeout: 5000 });
  try {
    db.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA foreign_keys = ON;
      PRAGMA recursive_triggers = ON;
      PRAGMA synchronous = NORMAL;
    `);
    const storeSchema = readSchemaVersion(db);
    if (storeSchema > appSchema) throw new StoreNewerError(storeSchema, appSchema);
    runMigrations(db, migrationsDir);
    return registerOpenHandle(db, storeDir);
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Under another name until it is one: a first start that is killed leaves nothing that looks like a lost database. */
function createDatabase(file: string) {
  const unfinished = `${file}.new`;
  for (const suffix of ["", "-journal", "-wal", "-shm"]) rmSync(unfinished + suffix, { force: true });
  const db = new DatabaseSync(unfinished);
  try {
    db.exec("PRAGMA journal_mode = WAL");
  } finally {
    db.close();
  }
  renameWithRetry(unfinished, file);
}
