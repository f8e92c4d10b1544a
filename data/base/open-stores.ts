/** Which store folders this process has open: such a folder must not be removed. */
import { realpathSync } from "node:fs";
import type { DatabaseSync } from "node:sqlite";

/** The number of open connections by the real path of the store folder. */
const openStores = new Map<string, number>();

/** Counts the connection until it is closed, and returns it. Closing it again is harmless. */
export function registerOpenHandle(db: DatabaseSync, storeDir: string) {
  const folder = realpathSync(storeDir);
  openStores.set(folder, (openStores.get(folder) ?? 0) + 1);
  const close = db.close.bind(db);
  db.close = () => {
    if (!db.isOpen) return;
    const others = (openStores.get(folder) ?? 1) - 1;
    if (others > 0) openStores.set(folder, others);
    else openStores.delete(folder);
    close();
  };
  return db;
}

export function isStoreOpen(storeDir: string) {
  try {
    return openStores.has(realpathSync(storeDir));
  } catch {
    return false; // A folder that is not there is not open.
  }
}
