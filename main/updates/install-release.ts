/** Puts a release beside the running version, for the next start to try. Wherever that breaks off, the old version still starts. */
import { execFile } from "node:child_process";
import { closeSync, fsyncSync, openSync, renameSync } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { RENAME_RETRIES, retrying, writeFileAtomic } from "#data/base/disk.ts";
import { Installation, LAYOUTS, type System, versionIn } from "./installation.ts";
import { isNewer } from "./release.ts";

/** `file` was checked just before. */
export type InstallRelease = (file: string, version: string) => Promise<void>;

/** Enough for an old disk under a virus scanner. A program that hangs would keep the next start out. */
const PATIENCE = { timeout: 5 * 60_000, windowsHide: true };

/** A virus scanner holds a release's many new files for long: 15 seconds, as the installer waits. */
const SCANNER = { ...RENAME_RETRIES, waits: Array<number>(60).fill(250) };

const run = promisify(execFile);
const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 5 });

function unpack(file: string, into: string) {
  if (process.platform !== "win32") return run("tar", ["-xzf", file, "-C", into], PATIENCE);
  // The installer takes its folder last and without quotation marks, whatever blanks the name has.
  const verbatim = { ...PATIENCE, windowsVerbatimArguments: true, argv0: `"${file}"` };
  return run(file, ["/S", "/UNPACK", `/D=${into}`], verbatim);
}

/** Teachers switch the computer off right after their work: `next` must not reach the disk before what it names. */
async function flush(folder: string) {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const file = retrying(() => openSync(join(entry.parentPath, entry.name), "r+"), SCANNER);
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  }
}

export async function installRelease(installation: Installation, file: string, version: string) {
  const { unpacking, currentFile, nextFile, refusedFile } = installation;
  // This run began just before the last one switched over. Replacing that folder could leave nothing to start.
  if ([currentFile, nextFile].map(versionIn).includes(version)) return;
  const unpacked = Installation(join(unpacking, LAYOUTS[process.platform as System].home)).version(version);
  const { folder } = installation.version(version);
  try {
    await remove(unpacking);
    await mkdir(unpacking);
    await unpack(file, unpacking);
    await flush(unpacked.folder);
    // A newer Node may have given up this system.
    await run(unpacked.node, ["--check", unpacked.entry], PATIENCE);
    // What an attempt left that ended just before its last step.
    await remove(folder);
    retrying(() => renameSync(unpacked.folder, folder), SCANNER);
    await remove(refusedFile);
    writeFileAtomic(nextFile, version);
  } finally {
    // What stays is removed by the next attempt.
    await remove(unpacking).catch(() => {});
  }
}

/** Gives back the room of the versions before the one that runs, and of one that could not start. */
export async function removeUnusedVersions({ versions, currentFile, refusedFile }: Installation, running: string) {
  // A release on trial may yet fail, and the launcher still starts the version before it.
  if (versionIn(currentFile) !== running) return;
  for (const name of await readdir(versions)) {
    const refused = name === versionIn(refusedFile) && name !== running;
    if (refused || isNewer(running, name)) await remove(join(versions, name));
  }
}
