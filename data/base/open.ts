/** Opens the store: refuses one that is not whole or too new, and brings the schema of an older one up to date. */
import { existsSync, mkdirSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { STORE_DB_FILE } from "#core/base/vocabularies.ts";
import { RestorePendingError, StoreMissingError, StoreNewerError } from "./errors.ts";
import { appSchemaVersion, readSchemaVersion, runMigrations } from "./migrations.ts";
import { registerOpenHandle } from "./open-stores.ts";
import { listStoreSiblings } from "./store-folder.ts";

/** The folder of the content-addressed files, inside the store folder. */
export const FILES_DIR = "files";

export function openStoreDatabase(storeDir: string, migrationsDir: string) {
  const appSchema = appSchemaVersion(migrationsDir);
  refuseBrokenStore(storeDir);
  mkdirSync(join(storeDir, FILES_DIR), { recursive: true });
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

/** A store whose database is lost, or that waits beside its place, must not be replaced by an empty one. */
function refuseBrokenStore(storeDir: string) {
  // A database file without a byte is what a broken disk or a sudden power cut leaves of a lost one.
  const hasDatabase = (folder: string) =>
    (statSync(join(folder, STORE_DB_FILE), { throwIfNoEntry: false })?.size ?? 0) > 0;
  if (hasDatabase(storeDir)) return;
  const filesDir = join(storeDir, FILES_DIR);
  if (existsSync(filesDir) && readdirSync(filesDir).length > 0) throw new StoreMissingError(storeDir);
  // An empty folder in its place changes nothing: once a new store is open, the one that waits would be removed.
  const waiting = listStoreSiblings(storeDir, ".previous-").find(
    ({ path }) => !existsSync(storeDir) || hasDatabase(path),
  );
  if (waiting) throw new RestorePendingError(storeDir, waiting.path);
}
