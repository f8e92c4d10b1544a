/** What a run that was killed leaves behind. All of it has the number of its process in its name, for a later run to know. */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { tempPathOwner } from "#data/base/disk.ts";
import type { AppPaths } from "./app-paths.ts";

// What cannot be removed now is tried again by the next run.
const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

/** An empty folder among the system's temporary files, for as long as `work` takes. */
export async function withWorkFolder<Result>(purpose: "ai" | "research", work: (folder: string) => Promise<Result>) {
  const folder = await mkdtemp(join(tmpdir(), `lessora-${purpose}-${process.pid}-`));
  try {
    return await work(folder);
  } finally {
    await remove(folder);
  }
}

function isGone(pid: number) {
  try {
    process.kill(pid, 0);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ESRCH";
  }
}

const namesIn = (folder: string, recursive = false) => readdir(folder, { recursive }).catch(() => []);

export async function removeLeftovers({ userData, storeDir, secretsDir }: AppPaths) {
  for (const folder of [userData, secretsDir, storeDir]) {
    for (const name of await namesIn(folder, folder === storeDir)) {
      // No other process writes here while this one runs.
      if ((tempPathOwner(basename(name)) ?? process.pid) !== process.pid) await remove(join(folder, name));
    }
  }
  for (const name of await namesIn(tmpdir())) {
    const owner = /^lessora-(?:ai|research)-(\d+)-\w{6}$/.exec(name)?.[1];
    if (owner && isGone(Number(owner))) await remove(join(tmpdir(), name));
  }
}
