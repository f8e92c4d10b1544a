import { existsSync } from "node:fs";
import { join } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { CodedError } from "#core/base/coded-error.ts";
import { migrationsDirBeside } from "#data/base/migrations.ts";
import { openStoreDatabase } from "#data/base/open.ts";
import { recoverInterruptedRestore, removeRestoreLeftovers } from "#data/base/store-folder.ts";
import { reportOnConsole } from "./diagnostics.ts";

/** Those of an installed build lie in its resources, those of a development run beside the code of the store. */
export function migrationsFolder(resourcesPath?: string) {
  const packaged = resourcesPath && join(resourcesPath, "migrations");
  return packaged && existsSync(packaged)
    ? packaged
    : migrationsDirBeside(join(import.meta.dirname, "../../data/base"));
}

/** Opens the store, after finishing or clearing away what an interrupted restore left. */
export function openStore(storeDir: string, migrationsDir: string) {
  recoverInterruptedRestore(storeDir);
  const db = openStoreDatabase(storeDir, migrationsDir);
  try {
    removeRestoreLeftovers(storeDir);
  } catch (error) {
    reportOnConsole("could not remove the leftovers of a restore", error);
  }
  return db;
}

/** The one connection to the store, open from the start. Whoever needs it asks each time: a sign-out replaces it. */
export function StoreHandle(storeDir: string, migrationsDir: string) {
  let connection: DatabaseSync | undefined = openStore(storeDir, migrationsDir);

  const isOpen = () => connection?.isOpen === true;
  function close() {
    const closing = connection;
    connection = undefined;
    if (closing?.isOpen) closing.close();
  }

  return {
    storeDir,
    migrationsDir,
    isOpen,
    close,
    db() {
      if (!connection?.isOpen) throw new CodedError("STORE_FAILED");
      return connection;
    },
    reopen() {
      close();
      connection = openStore(storeDir, migrationsDir);
      return connection;
    },
  };
}
export type StoreHandle = ReturnType<typeof StoreHandle>;
