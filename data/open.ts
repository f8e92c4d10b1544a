/** Opens the store: refuses one that is not whole or too new, and brings the schema of an older one up to date. */
import { mkdirSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { STORE_DB_FILE } from "#core/vocabularies.ts";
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
  const db = new DatabaseSync(join(storeDir, STORE_DB_FILE));
  try {
    db.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA foreign_keys = ON;
      PRAGMA recursive_triggers = ON;
      PRAGMA busy_timeout = 5000;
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
  const stats = (...names: string[]) => statSync(join(storeDir, ...names), { throwIfNoEntry: false });
  if (!stats()) {
    const [previous] = listStoreSiblings(storeDir, ".previous-");
    if (previous) throw new RestorePendingError(storeDir, previous.path);
    return;
  }
  // A database file without a byte is what a broken disk or a sudden power cut leaves of a lost one.
  const hasDatabase = (stats(STORE_DB_FILE)?.size ?? 0) > 0;
  const hasFiles = stats(FILES_DIR) !== undefined && readdirSync(join(storeDir, FILES_DIR)).length > 0;
  if (!hasDatabase && hasFiles) throw new StoreMissingError(storeDir);
}
