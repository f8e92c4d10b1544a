/** A real store in a temporary folder, for tests. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { migrationsDirBeside } from "../base/migrations.ts";
import { openStoreDatabase } from "../base/open.ts";

export const MIGRATIONS_DIR = migrationsDirBeside(import.meta.dirname);

/** Removed when the test ends. */
export function testFolder() {
  const folder = mkdtempSync(join(tmpdir(), "lessora-store-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** An empty open store, closed and removed when the test ends. */
export function testStore() {
  const db = openStoreDatabase(join(testFolder(), "store"), MIGRATIONS_DIR);
  onTestFinished(() => db.close());
  return db;
}
