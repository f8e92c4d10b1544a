/**
 * The schema grows by numbered SQL files. Each runs as one script in a transaction of its own, so it holds no
 * transaction statements; the number of the last one is stored in `schema_version`.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { count, transaction } from "./database.ts";
import { MigrationFailedError } from "./errors.ts";

/** The migrations that lie beside a file or folder of the package that brings them. */
export const migrationsDirBeside = (path: string) => join(dirname(path), "migrations");

/** By version, ascending. A name or number that would leave a file out is refused. */
export function listMigrationFiles(migrationsDir: string) {
  const files = readdirSync(migrationsDir)
    .filter((name) => name.endsWith(".sql"))
    .map((name) => {
      const number = /^(\d+)_[\w-]+\.sql$/.exec(name)?.[1];
      if (number === undefined) throw new Error(`malformed migration file name: ${name}`);
      return { name, version: Number(number) };
    })
    .sort((a, b) => a.version - b.version);
  for (const [version, sharing] of Map.groupBy(files, (file) => file.version)) {
    const names = sharing.map(({ name }) => name).sort();
    if (names.length > 1) throw new Error(`migration number ${version} is used by ${names.join(", ")}`);
  }
  if (files[0]?.version === 0) throw new Error(`migration number 0 would never run: ${files[0].name}`);
  return files;
}

/** The schema that this application works with. */
export const appSchemaVersion = (migrationsDir: string) => listMigrationFiles(migrationsDir).at(-1)?.version ?? 0;

/** The schema of the open store; 0 when it is new. */
export function readSchemaVersion(db: DatabaseSync) {
  db.exec(`
    CREATE TABLE IF NOT EXISTS schema_version (id INTEGER PRIMARY KEY CHECK (id = 1), version INTEGER NOT NULL);
    INSERT OR IGNORE INTO schema_version (id, version) VALUES (1, 0);
  `);
  return count(db, "SELECT version FROM schema_version WHERE id = 1");
}

/** Returns how many files it applied. Files before a failing one stay applied. */
export function runMigrations(db: DatabaseSync, migrationsDir: string) {
  const stored = readSchemaVersion(db);
  const pending = listMigrationFiles(migrationsDir).filter(({ version }) => version > stored);
  // A migration may rebuild tables that others refer to; the references are checked when it ends.
  db.exec("PRAGMA foreign_keys = OFF");
  try {
    for (const { name, version } of pending) {
      try {
        transaction(db, () => {
          db.exec(readFileSync(join(migrationsDir, name), "utf8"));
          db.prepare("UPDATE schema_version SET version = ? WHERE id = 1").run(version);
          const violations = db.prepare("PRAGMA foreign_key_check").all().length;
          if (violations > 0) throw new Error(`${violations} foreign key violations`);
        });
      } catch (error) {
        throw new MigrationFailedError(name, error);
      }
    }
  } finally {
    db.exec("PRAGMA foreign_keys = ON");
  }
  return pending.length;
}
