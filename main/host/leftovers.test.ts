/*
 * Lays out temporary files and work folders that carry the numbers of ended and running processes,
 * runs `removeLeftovers` once, and checks which paths still exist.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { tempPathFor } from "#data/base/disk.ts";
import { testFolder } from "#data/testing/store.ts";
import { AppPaths } from "./app-paths.ts";
import { removeLeftovers, withWorkFolder } from "./leftovers.ts";

test("what a killed run left goes, and what is in use stays", async () => {
  const [paths, temporary] = [AppPaths(testFolder()), testFolder()];
  // `tmpdir()` reads these variables at each call, so the cleaning searches the test's folder and
  // not the machine's own.
  for (const name of ["TMPDIR", "TEMP"]) vi.stubEnv(name, temporary);
  onTestFinished(() => void vi.unstubAllEnvs());
  // `spawnSync` returns after the child has ended, so its number belongs to no running process.
  const killed = spawnSync(process.execPath, ["--version"]).pid;
  const stored = join(paths.storeDir, "files/ab/abcd.pdf");
  const left = [
    `${stored}.tmp-${killed}-7`,
    `${paths.appStateFile}.tmp-${killed}-1`,
    join(paths.secretsDir, `token.tmp-${killed}-2`),
    join(temporary, `lessora-ai-${killed}-a1B2c3/system.md`),
  ];
  // The parent process is alive, so its work folder must stay.
  const inUse = [stored, tempPathFor(stored), join(temporary, `lessora-ai-${process.ppid}-a1B2c3/system.md`)];
  for (const file of [...left, ...inUse]) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, "");
  }
  await withWorkFolder("ai", async (own) => {
    await removeLeftovers(paths);
    expect([...left, ...inUse, own].filter(existsSync)).toEqual([...inUse, own]);
  });
});
