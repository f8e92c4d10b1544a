/**
 * One running application per folder. The lock is the operating system's own lock on a file: it ends with the process
 * that holds it, however that ends, so none is ever left over. Beside it listens a socket, on which a second start says
 * that it happened.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, truncateSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";

/** How long a second start waits for the first one, which may be starting, busy or about to end. */
const PATIENCE_MS = 5000;
const SQLITE_BUSY = 5;

function lockFile(path: string): DatabaseSync | undefined {
  const file = new DatabaseSync(path);
  try {
    file.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE");
    return file;
  } catch (error) {
    file.close();
    const { errcode } = error as { errcode?: number };
    if (errcode === SQLITE_BUSY) return undefined;
    if (statSync(path).size === 0) throw error;
    // Nothing is ever written into it, so what it holds is a failed disk's doing. The lock is on the file, not its content.
    truncateSync(path);
    return lockFile(path);
  }
}

/**
 * Runs `use` with the address of the folder's socket. Such addresses have room for about 100 bytes, fewer than many a
 * folder's path, so the folder gets a short name for that moment.
 */
async function atSocket<T>(folder: string, use: (address: string) => Promise<T>): Promise<T> {
  if (process.platform === "win32") {
    return use(`\\\\.\\pipe\\${createHash("sha256").update(resolve(folder).toLowerCase()).digest("hex")}`);
  }
  const short = mkdtempSync(join(tmpdir(), "os-"));
  try {
    symlinkSync(resolve(folder), join(short, "f"));
    return await use(join(short, "f", "instance"));
  } finally {
    rmSync(short, { recursive: true, force: true });
  }
}

/** Tells the running application of this start. False when nobody answered. */
async function announce(address: string): Promise<boolean> {
  const socket = connect(address).setTimeout(PATIENCE_MS, () => socket.destroy());
  let heard = false;
  socket.on("data", () => {
    heard = true;
  });
  // There may be no socket yet, or one of a process that just ended.
  await once(socket, "close").catch(() => {});
  return heard;
}

/**
 * The lock, or undefined when another process has it; that one's `onSecondStart` was called then. The lock does not keep
 * the process running.
 */
export async function takeInstance(folder: string, onSecondStart: () => void) {
  mkdirSync(folder, { recursive: true });
  const end = Date.now() + PATIENCE_MS;
  let lock = lockFile(join(folder, "instance.lock"));
  while (!lock) {
    if ((await atSocket(folder, announce)) || Date.now() > end) return undefined;
    await sleep(50);
    lock = lockFile(join(folder, "instance.lock"));
  }
  const held = lock;
  const left = join(folder, "instance");
  rmSync(left, { force: true });
  const server: Server = createServer((socket) => {
    socket.on("error", () => {});
    socket.end("heard");
    onSecondStart();
  });
  server.unref();
  // Some folders cannot hold a socket. The lock holds all the same; only the second start's message is lost.
  server.on("error", () => {});
  await atSocket(folder, (address) => once(server.listen(address), "listening")).catch(() => {});

  return {
    /** Lets the next start in while this process still runs. */
    release() {
      server.close();
      rmSync(left, { force: true });
      if (held.isOpen) held.close();
    },
  };
}
