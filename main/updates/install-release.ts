/** Puts a release beside the running version and switches over. Wherever that breaks off, the old version still starts. */
import { execFile } from "node:child_process";
import { mkdir, open, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { renameWithRetry, writeFileAtomic } from "#data/base/disk.ts";
import { Installation, LAYOUTS, type System } from "./installation.ts";
import { isNewer } from "./release.ts";

/** `file` was checked just before. */
export type InstallRelease = (file: string, version: string) => Promise<void>;

/** Enough for an old disk under a virus scanner. A program that hangs would keep the next start out. */
const PATIENCE = { timeout: 5 * 60_000, windowsHide: true };

const run = promisify(execFile);
const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 5 });

function unpack(file: string, into: string) {
  if (process.platform !== "win32") return run("tar", ["-xzf", file, "-C", into], PATIENCE);
  // The installer takes its folder last and without quotation marks, whatever blanks the name has.
  const verbatim = { ...PATIENCE, windowsVerbatimArguments: true, argv0: `"${file}"` };
  return run(file, ["/S", "/UNPACK", `/D=${into}`], verbatim);
}

/** Teachers switch the computer off right after their work: `current` must not reach the disk before what it names. */
async function flush(folder: string) {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    await using file = await open(join(entry.parentPath, entry.name), "r+");
    await file.sync();
  }
}

export async function installRelease(installation: Installation, file: string, version: string) {
  const { unpacking, currentFile } = installation;
  // This run began just before the last one switched over. Replacing that folder could leave nothing to start.
  if ((await readFile(currentFile, "utf8")) === version) return;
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
    renameWithRetry(unpacked.folder, folder);
    writeFileAtomic(currentFile, version);
  } finally {
    // What stays is removed by the next attempt.
    await remove(unpacking).catch(() => {});
  }
}

/** Gives back the room of the versions before the one that runs. */
export async function removeOlderVersions({ versions }: Installation, running: string) {
  for (const name of await readdir(versions)) if (isNewer(running, name)) await remove(join(versions, name));
}
