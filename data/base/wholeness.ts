/**
 * Tells a store that a disk has damaged from a new one, before SQLite sees it: SQLite takes a lost database for a new one
 * and drops a journal that it cannot read, both without a word. Nothing here changes a file.
 */
import { closeSync, existsSync, openSync, readdirSync, readSync, statSync } from "node:fs";
import { join } from "node:path";
import { STORE_DB_FILE } from "#core/base/vocabularies.ts";
import { RestorePendingError, StoreDamagedError, StoreMissingError } from "./errors.ts";
import { listStoreSiblings } from "./store-folder.ts";

/** The folder of the content-addressed files, inside the store folder. */
export const FILES_DIR = "files";

const DATABASE_MAGIC = "SQLite format 3\0";
const DATABASE_HEADER_BYTES = 100;
/** Where the header counts the changes of the schema: 0 in a database that never had a table. */
const SCHEMA_COOKIE_AT = 40;

const WAL_HEADER_BYTES = 32;
/** With its lowest bit set, the checksums read words with their highest byte first. */
const WAL_MAGIC = 0x377f0682;

/** Nothing when there is no such file. */
function firstBytes(file: string, count: number) {
  if (!existsSync(file)) return undefined;
  const descriptor = openSync(file, "r");
  try {
    const bytes = Buffer.alloc(count);
    return bytes.subarray(0, readSync(descriptor, bytes, 0, count, 0));
  } finally {
    closeSync(descriptor);
  }
}

/** The header ends with two sums over its first six words. */
function isWalHeader(header: Buffer) {
  if (header.length < WAL_HEADER_BYTES || (header.readUInt32BE(0) & ~1) !== WAL_MAGIC) return false;
  const word = (at: number) => (header[3]! & 1 ? header.readUInt32BE(at) : header.readUInt32LE(at));
  let [first, second] = [0, 0];
  for (let at = 0; at < 24; at += 8) {
    first = (first + word(at) + second) >>> 0;
    second = (second + word(at + 4) + first) >>> 0;
  }
  return first === header.readUInt32BE(24) && second === header.readUInt32BE(28);
}

/** SQLite waits for the header to reach the disk before it writes any work: a power cut just then leaves its room blank. */
const isUnwritten = (wal: Buffer) => wal.length <= WAL_HEADER_BYTES && wal.every((byte) => byte === 0);

/**
 * Answers whether the folder holds no trace of earlier work, so that a new store may be made in it. Throws when it holds
 * traces, but no store that can be opened without loss.
 */
export function judgeStoreFolder(storeDir: string): "new" | "whole" {
  const file = join(storeDir, STORE_DB_FILE);
  const database = firstBytes(file, DATABASE_HEADER_BYTES);
  const wal = firstBytes(`${file}-wal`, WAL_HEADER_BYTES + 1);
  if (!database) {
    if (wal || holdsFiles(storeDir)) throw new StoreMissingError(storeDir);
    refuseWaitingStore(storeDir);
    return "new";
  }
  if (database.length === 0) throw new StoreMissingError(storeDir);
  const isDatabase =
    database.length === DATABASE_HEADER_BYTES && database.toString("latin1").startsWith(DATABASE_MAGIC);
  if (!isDatabase || (wal && !isUnwritten(wal) && !isWalHeader(wal))) throw new StoreDamagedError(storeDir);
  // A first run's tables stand in the journal alone until the store is closed.
  const lostItsTables = database.readUInt32BE(SCHEMA_COOKIE_AT) === 0 && (wal?.length ?? 0) <= WAL_HEADER_BYTES;
  if (lostItsTables && holdsFiles(storeDir)) throw new StoreMissingError(storeDir);
  return "whole";
}

function holdsFiles(storeDir: string) {
  const filesDir = join(storeDir, FILES_DIR);
  return existsSync(filesDir) && readdirSync(filesDir).length > 0;
}

/** An empty folder in its place changes nothing: once a new store is open, the one that waits would be removed. */
function refuseWaitingStore(storeDir: string) {
  const hasDatabase = (folder: string) =>
    (statSync(join(folder, STORE_DB_FILE), { throwIfNoEntry: false })?.size ?? 0) > 0;
  const waiting = listStoreSiblings(storeDir, ".previous-").find(
    ({ path }) => !existsSync(storeDir) || hasDatabase(path),
  );
  if (waiting) throw new RestorePendingError(storeDir, waiting.path);
}
