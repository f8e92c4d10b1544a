/** Puts files on the disk whole or not at all, and waits for other programs that hold a file for a moment. */
import { renameSync, rmSync, writeFileSync } from "node:fs";
import { rename, rm, writeFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";

type Content = string | Uint8Array;

const sleep = (milliseconds: number) => {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds);
};

const hasCode = (error: unknown, codes: readonly string[]) =>
  codes.includes((error as NodeJS.ErrnoException).code ?? "");

/** Does `work`, and again after each of the waits while it fails with one of the codes. */
export function retrying<Result>(
  work: () => Result,
  { codes, waits, wait = sleep }: { codes: readonly string[]; waits: readonly number[]; wait?: typeof sleep },
): Result {
  for (const milliseconds of waits) {
    try {
      return work();
    } catch (error) {
      if (!hasCode(error, codes)) throw error;
      wait(milliseconds);
    }
  }
  return work();
}

/** A virus scanner or a file indexer holds a new file for a moment: about 3 seconds in all. */
export const RENAME_RETRIES = {
  codes: ["EPERM", "EACCES", "EBUSY"],
  waits: [10, 20, 40, 80, 160, ...Array<number>(11).fill(250)],
};

/** Of what makes a removal fail for a moment, a busy path and too many open files come without any code. */
const REMOVE_RETRIES = {
  codes: ["", "EPERM", "EACCES", "ENOTEMPTY"],
  waits: Array.from({ length: 10 }, (_, tried) => 100 * (tried + 1)),
};

export const renameWithRetry = (from: string, to: string) => retrying(() => renameSync(from, to), RENAME_RETRIES);

/** Removes a file or a folder with all it holds; a missing one is no error. */
export const removeTreeRetrying = (path: string) =>
  retrying(() => rmSync(path, { recursive: true, force: true }), REMOVE_RETRIES);

/** For what may stay behind when it cannot be removed. */
export function removeTreeQuietly(path: string) {
  try {
    removeTreeRetrying(path);
  } catch {}
}

let temporaryNames = 0;

/** A new name beside the file that is to be replaced. */
export function tempPathFor(path: string) {
  temporaryNames += 1;
  return `${path}.tmp-${process.pid}-${temporaryNames}`;
}

/** The process that made such a name; nothing for any other name. */
export function tempPathOwner(path: string) {
  const pid = /\.tmp-(\d+)-\d+(-journal|-wal|-shm)?$/.exec(path)?.[1];
  return pid === undefined ? undefined : Number(pid);
}

/** Returns when the content is on the disk, not only in the system's memory. */
export const writeFileSynced = (path: string, content: Content) => writeFileSync(path, content, { flush: true });

/** Readers see the old file or the whole new one, whatever happens meanwhile. */
export function writeFileAtomic(path: string, content: Content) {
  const temporary = tempPathFor(path);
  try {
    writeFileSynced(temporary, content);
    renameWithRetry(temporary, path);
  } catch (error) {
    removeTreeQuietly(temporary);
    throw error;
  }
}

async function renameWithRetryAsync(from: string, to: string) {
  for (const milliseconds of RENAME_RETRIES.waits) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!hasCode(error, RENAME_RETRIES.codes)) throw error;
      await delay(milliseconds);
    }
  }
  return rename(from, to);
}

/**
 * The same for a place that the teacher chose: it may be a slow stick, or a file that is open in Word, and the
 * application must keep answering while it waits.
 */
export async function writeFileAtomicAsync(path: string, content: Content) {
  const temporary = tempPathFor(path);
  try {
    await writeFile(temporary, content, { flush: true });
    await renameWithRetryAsync(temporary, path);
  } catch (error) {
    // The first failure is the one to tell.
    await rm(temporary, { force: true, maxRetries: 3 }).catch(() => {});
    throw error;
  }
}
