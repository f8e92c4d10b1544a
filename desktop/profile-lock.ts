/**
 * A browser locks its profile folder with a link that names its computer and process. After a crash the link stays, and
 * where the computer has another name by now, the next browser refuses to start. On Windows the lock is a file that nobody
 * can remove while the browser runs.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, readlinkSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { BrowserError } from "./browser-error.ts";

const LOCK_FILES = ["SingletonLock", "SingletonCookie", "SingletonSocket"];
/** A browser whose application was killed notices it at once, but takes a moment to end. */
const ENDS_WITHIN_MS = 5000;

const commandOf = (pid: string) =>
  process.platform === "linux"
    ? readFileSync(`/proc/${pid}/cmdline`, "utf8")
    : execFileSync("ps", ["-ww", "-o", "args=", "-p", pid], { encoding: "utf8", timeout: ENDS_WITHIN_MS });

/** After the computer was started anew, another program may well have the number of the browser. */
function isBrowserOf(profile: string, pid: string) {
  try {
    return commandOf(pid).includes(profile);
  } catch {
    return false;
  }
}

function owner(profile: string) {
  try {
    const [, host, pid = ""] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, LOCK_FILES[0]!))) ?? [];
    return { host, pid };
  } catch {
    return undefined;
  }
}

function isFree(profile: string) {
  if (process.platform === "win32") {
    try {
      rmSync(join(profile, "lockfile"), { force: true });
      return true;
    } catch {
      return false;
    }
  }
  const lock = owner(profile);
  // A process of this number on another computer says nothing: the folder is this user's own, so that one is gone.
  if (lock?.host === hostname() && isBrowserOf(profile, lock.pid)) return false;
  if (lock) for (const file of LOCK_FILES) rmSync(join(profile, file), { force: true });
  return true;
}

/** Returns once no browser runs on the profile folder, and removes the lock of one that is gone. */
export async function freeProfile(profile: string) {
  const deadline = Date.now() + ENDS_WITHIN_MS;
  while (!isFree(profile)) {
    if (Date.now() > deadline) throw new BrowserError("busy");
    await sleep(50);
  }
}
