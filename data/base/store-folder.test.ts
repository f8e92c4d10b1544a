/*
 * Plays through the life of a store folder on real temporary folders: recovery after a restore
 * that broke off, clearing up, wiping, and the choice of a new stamp. Whether the store is open
 * decides what is allowed, so the tests call the same function before and after
 * `openStoreDatabase` or `close`. The last two tests cover the retries and the atomic file write
 * from `disk.ts`.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { MIGRATIONS_DIR, testFolder } from "../testing/store.ts";
import { RENAME_RETRIES, retrying, writeFileAtomic } from "./disk.ts";
import { StoreNotOpenError, StoreOpenError } from "./errors.ts";
import { openStoreDatabase } from "./open.ts";
import {
  listStoreSiblings,
  nextSiblingStamp,
  recoverInterruptedRestore,
  removeRestoreLeftovers,
  wipeStoreDirs,
} from "./store-folder.ts";

/**
 * Makes the named folders empty. `storeDir` is only a path unless "store" is among the names.
 */
function folderWith(...names: string[]) {
  const folder = testFolder();
  for (const name of names) mkdirSync(join(folder, name));
  return { folder, storeDir: join(folder, "store") };
}

test("an interrupted restore: the newest earlier store comes back, the leftovers go once it is open", () => {
  const { folder, storeDir } = folderWith("store.previous-9", "store.previous-17", "store.previous-x", "store.new-8");
  // A plain file with the highest stamp: it must be neither listed nor moved into the store's
  // place.
  writeFileSync(join(folder, "store.previous-20"), "no folder");
  // Stamps compare as numbers, 17 before 9; as text, 9 would come first.
  expect(listStoreSiblings(storeDir, ".previous-").map(({ stamp }) => stamp)).toEqual([17, 9]);

  expect(recoverInterruptedRestore(storeDir)).toBe("store.previous-17");
  // The store is back in its place, so a second call moves nothing and cannot put the older one
  // over it.
  expect(recoverInterruptedRestore(storeDir)).toBeNull();
  expect(() => removeRestoreLeftovers(storeDir)).toThrow(StoreNotOpenError);

  const db = openStoreDatabase(storeDir, MIGRATIONS_DIR);
  // The order matters: earlier stores are removed before half-assembled ones.
  const leftovers = ["store.previous-9", "store.new-8"].map((name) => join(folder, name));
  expect(removeRestoreLeftovers(storeDir)).toEqual(leftovers);
  db.close();
  expect(readdirSync(folder).sort()).toEqual(["store", "store.previous-20", "store.previous-x"]);
});

test("wipes the store with its leftovers, but nothing while it is open", () => {
  const { folder, storeDir } = folderWith("store", "store.previous-9", "store.new-8", "store.signout-7");
  const db = openStoreDatabase(storeDir, MIGRATIONS_DIR);
  expect(() => wipeStoreDirs(storeDir)).toThrow(StoreOpenError);
  // The refusal comes before the first removal, so all four folders remain.
  expect(readdirSync(folder)).toHaveLength(4);
  db.close();
  expect(wipeStoreDirs(storeDir)).toHaveLength(3);
  // The folder that a sign-out moved aside does not count as a leftover of a restore and outlives
  // the wipe.
  expect(readdirSync(folder)).toEqual(["store.signout-7"]);
});

test("a new sibling is stamped later than every other, whatever the clock says", () => {
  // One hour ahead of the clock, as if the clock had been turned back since; the next stamp is
  // then one more than the highest.
  const future = Date.now() + 3_600_000;
  expect(nextSiblingStamp(folderWith(`store.new-${future}`).storeDir)).toBe(future + 1);
});

// Fifteen failures bring fifteen waits, 310 + 10 × 250 = 2810 ms in all, and the 16th try
// succeeds. A 16th wait makes 3060 ms, and the 17th failure is thrown. ENOENT is thrown at once,
// without a wait.
test.each([
  ["free at the 16th try", "EBUSY", 15, 310 + 10 * 250, true],
  ["held for too long", "EBUSY", 17, 310 + 11 * 250, false],
  ["not there at all", "ENOENT", 1, 0, false],
])("renames a file that is %s", (_, code, failures, waited, succeeds) => {
  let tries = 0;
  let total = 0;
  const rename = () => {
    tries += 1;
    if (tries <= failures) throw Object.assign(new Error(code), { code });
    return "renamed";
  };
  // The waits are added up instead of slept through, so the test takes no real time.
  const run = () => retrying(rename, { ...RENAME_RETRIES, wait: (milliseconds) => (total += milliseconds) });
  if (succeeds) expect(run()).toBe("renamed");
  else expect(run).toThrow(code);
  expect({ tries, total }).toEqual({ tries: succeeds ? failures + 1 : failures, total: waited });
});

test("a file that cannot be replaced stays as it was, and no temporary one is left", () => {
  const folder = testFolder();
  const target = join(folder, "target");
  writeFileAtomic(target, "old");
  writeFileAtomic(target, "new");
  expect(readFileSync(target, "utf8")).toBe("new");

  // A folder with something in it cannot be replaced by a file, which makes the last step of the
  // write fail.
  mkdirSync(join(folder, "taken", "inside"), { recursive: true });
  expect(() => writeFileAtomic(join(folder, "taken"), "x")).toThrow();
  expect(existsSync(join(folder, "taken", "inside"))).toBe(true);
  expect(readdirSync(folder).sort()).toEqual(["taken", "target"]);
});
