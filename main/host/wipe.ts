/**
 * What a sign-out removes from this machine, and the marker that makes sure of it: written before the first step that
 * destroys anything, removed only when everything is gone. A start that finds it finishes the work first.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { CodedError } from "#core/base/coded-error.ts";
import { writeAppState } from "#data/app/state.ts";
import { removeTreeRetrying, renameWithRetry, writeFileAtomic } from "#data/base/disk.ts";
import { nextSiblingStamp, wipeStoreDirs } from "#data/base/store-folder.ts";
import type { AppPaths } from "./app-paths.ts";
import { ACCOUNT_SECRETS, type SecretsStore } from "./secrets.ts";

/** What the wipe does to the disk, apart so that a test can make any of it fail. */
export interface SignOutFileOps {
  writeMarker(path: string): void;
  rename(from: string, to: string): void;
  removeTree(path: string): void;
  removeMarker(path: string): void;
}

export const FILE_OPS: SignOutFileOps = {
  writeMarker: (path) => writeFileAtomic(path, "signed-out\n"),
  rename: renameWithRetry,
  removeTree: removeTreeRetrying,
  removeMarker: (path) => rmSync(path, { force: true }),
};

const movedAside = (storeDir: string) => `${basename(storeDir)}.signout-`;

export const writeSignOutMarker = (paths: AppPaths, ops = FILE_OPS) => ops.writeMarker(paths.signOutMarker);

/** Stores that a sign-out moved aside and could not remove. */
function signOutLeftovers(storeDir: string) {
  const parent = dirname(storeDir);
  if (!existsSync(parent)) return [];
  return readdirSync(parent)
    .filter((name) => name.startsWith(movedAside(storeDir)))
    .map((name) => join(parent, name));
}

/** Whether the step ended without an error. */
export const succeeds = (step: () => unknown) => {
  try {
    step();
    return true;
  } catch {
    return false;
  }
};

/**
 * Removes the closed store, the account's secrets, what was known of the backend service, and the logs. One step that
 * fails does not keep the others from running. `storeGone` tells that an empty store may be opened in its place.
 */
export function wipeLocalData(paths: AppPaths, secrets: SecretsStore, ops = FILE_OPS) {
  const { storeDir, appStateFile, diagnosticsFile, userData } = paths;
  // Moved first: a folder can be renamed whole or not at all, and a store half removed could still be opened.
  const storeGone = succeeds(() => {
    if (existsSync(storeDir)) ops.rename(storeDir, `${storeDir}.signout-${nextSiblingStamp(storeDir)}`);
  });
  const steps = [
    storeGone,
    ...ACCOUNT_SECRETS.map((name) => succeeds(() => secrets.remove(name))),
    succeeds(() => writeAppState(appStateFile, { server: null })),
  ];
  if (storeGone) {
    // What stays behind here goes at the next start.
    for (const path of signOutLeftovers(storeDir)) succeeds(() => ops.removeTree(path));
    succeeds(() => wipeStoreDirs(storeDir));
  }
  const logs = dirname(diagnosticsFile);
  if (resolve(logs) !== resolve(userData)) succeeds(() => ops.removeTree(logs));
  const ok = steps.every(Boolean) && succeeds(() => ops.removeMarker(paths.signOutMarker));
  return { ok, storeGone };
}

/** Before the store is opened: ends a wipe that was interrupted, or clears away what a finished one left. */
export function finishPendingSignOut(paths: AppPaths, secrets: SecretsStore, ops = FILE_OPS) {
  if (existsSync(paths.signOutMarker)) {
    if (!wipeLocalData(paths, secrets, ops).ok) throw new CodedError("SIGN_OUT_INCOMPLETE");
    return;
  }
  for (const path of signOutLeftovers(paths.storeDir)) succeeds(() => ops.removeTree(path));
}
