/**
 * An installed release becomes the current version by showing its interface once. Until then the launcher starts the old
 * version, which starts the new one and waits; when that fails, the old one puts the store back and runs itself.
 */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { backup, DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import { STORE_DB_FILE } from "#core/base/vocabularies.ts";
import { removeTreeQuietly, renameWithRetry, tempPathFor } from "#data/base/disk.ts";
import { appSchemaVersion, readSchemaVersion } from "#data/base/migrations.ts";
import { openStoreDatabase } from "#data/base/open.ts";
import { recoverInterruptedRestore } from "#data/base/store-folder.ts";
import { judgeStoreFolder } from "#data/base/wholeness.ts";
import { reportOnConsole } from "../host/diagnostics.ts";
import { type Installation, storeCopyFile, versionIn } from "./installation.ts";

const BEAT_MS = 100;
/** Two minutes in which the computer is awake: enough for a virus scanner, an old disk and a large store. */
const PATIENT_BEATS = 1200;

interface Trial {
  installation: Installation;
  version: string;
  storeDir: string;
  /** Those of the old version. */
  migrationsDir: string;
  /** Keeps every other start away from the store. Undefined when one runs already. */
  lock(): Promise<{ release(): void } | undefined>;
}

/** The new version migrates the store before it has a window, and the old one could not open it afterwards. */
function StoreCopy({ storeDir, migrationsDir, version }: Trial) {
  const [file, copy] = [join(storeDir, STORE_DB_FILE), storeCopyFile(storeDir, version)];

  function isMigrated() {
    using db = new DatabaseSync(file);
    return readSchemaVersion(db) > appSchemaVersion(migrationsDir);
  }
  /** One transaction on the receiving side. */
  async function transfer(from: string, to: string) {
    using db = new DatabaseSync(from);
    await backup(db, to);
  }

  return {
    async make() {
      recoverInterruptedRestore(storeDir);
      // One that the new version made would be too new as well.
      if (judgeStoreFolder(storeDir) === "new") openStoreDatabase(storeDir, migrationsDir).close();
      // After a trial that a power cut ended, the copy that it made is the one that counts.
      if (isMigrated()) return;
      const temporary = tempPathFor(copy);
      try {
        await transfer(file, temporary);
        renameWithRetry(temporary, copy);
      } finally {
        removeTreeQuietly(temporary);
      }
    },
    async putBack() {
      if (!existsSync(copy)) return;
      if (isMigrated()) await transfer(copy, file);
      removeTreeQuietly(copy);
    },
  };
}

/** Answers whether the new version has made itself the current one. If not, it has ended. */
async function startsUp({ installation, version }: Trial) {
  const { node, entry } = installation.version(version);
  const child = spawn(node, [...process.execArgv, entry], { detached: true, stdio: "ignore", windowsHide: true });
  let ended = false;
  for (const event of ["exit", "error"]) child.once(event, () => (ended = true));
  child.unref();
  const isCurrent = () => versionIn(installation.currentFile) === version;
  for (let beat = 0; !ended && !isCurrent(); beat++) {
    if (beat === PATIENT_BEATS) child.kill("SIGKILL");
    await sleep(BEAT_MS);
  }
  return isCurrent();
}

/** Answers whether the application runs in another process now. If not, it is the old version's turn. */
export async function tryNextVersion(trial: Trial) {
  const { installation, lock } = trial;
  const store = StoreCopy(trial);
  async function underLock(work: () => Promise<void>) {
    const held = await lock();
    if (held) await work().finally(held.release);
    return held !== undefined;
  }

  try {
    if (!(await underLock(store.make)) || (await startsUp(trial))) return true;
  } catch (error) {
    reportOnConsole("could not try the new version", error);
  }
  return !(await underLock(async () => {
    // In this order: wherever it breaks off, the next start tries again and gets here again.
    await store.putBack();
    if (existsSync(installation.nextFile)) renameWithRetry(installation.nextFile, installation.refusedFile);
  }));
}

/** For the new version, once its interface is there. No work may be done in it before this has returned. */
export function passTrial({ nextFile, currentFile }: Installation, storeDir: string, version: string) {
  renameWithRetry(nextFile, currentFile);
  removeTreeQuietly(storeCopyFile(storeDir, version));
}
