/**
 * The store folder and the folders that may lie beside it, named after it: `.previous-` (the store as it was before a
 * restore that did not finish), `.new-` (a store that a restore was assembling) and `.signout-` (a store that a
 * sign-out moved aside), each with a stamp in milliseconds.
 */
import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { removeTreeRetrying, renameWithRetry } from "./disk.ts";
import { StoreNotOpenError, StoreOpenError } from "./errors.ts";
import { isStoreOpen } from "./open-stores.ts";

type SiblingSuffix = ".previous-" | ".new-" | ".signout-";

/** Newest first. */
export function listStoreSiblings(storeDir: string, suffix: SiblingSuffix) {
  const parent = dirname(storeDir);
  const prefix = basename(storeDir) + suffix;
  if (!existsSync(parent)) return [];
  return readdirSync(parent, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && entry.name.startsWith(prefix))
    .map(({ name }) => ({ name, path: join(parent, name), stamp: name.slice(prefix.length) }))
    .filter(({ stamp }) => /^\d+$/.test(stamp))
    .map((sibling) => ({ ...sibling, stamp: Number(sibling.stamp) }))
    .sort((a, b) => b.stamp - a.stamp);
}

const restoreLeftovers = (storeDir: string) => [
  ...listStoreSiblings(storeDir, ".previous-"),
  ...listStoreSiblings(storeDir, ".new-"),
];

/** The time, or later when the clock was turned back since a sibling was made. */
export const nextSiblingStamp = (storeDir: string) =>
  Math.max(Date.now(), ...restoreLeftovers(storeDir).map(({ stamp }) => stamp + 1));

/** Moves the store back that an interrupted restore had moved aside, and returns the name it had. */
export function recoverInterruptedRestore(storeDir: string) {
  const [newest] = listStoreSiblings(storeDir, ".previous-");
  if (existsSync(storeDir) || !newest) return null;
  renameWithRetry(newest.path, storeDir);
  return newest.name;
}

/** Only once the store is open is it certain that nothing beside it is needed any more. Returns what it removed. */
export function removeRestoreLeftovers(storeDir: string) {
  if (!isStoreOpen(storeDir)) throw new StoreNotOpenError(storeDir);
  const paths = restoreLeftovers(storeDir).map(({ path }) => path);
  paths.forEach(removeTreeRetrying);
  return paths;
}

/** Removes the store and everything a restore left beside it, or nothing while one of them is open. */
export function wipeStoreDirs(storeDir: string) {
  const paths = [storeDir, ...restoreLeftovers(storeDir).map(({ path }) => path)].filter((path) => existsSync(path));
  const open = paths.find(isStoreOpen);
  if (open !== undefined) throw new StoreOpenError(open);
  paths.forEach(removeTreeRetrying);
  return paths;
}
