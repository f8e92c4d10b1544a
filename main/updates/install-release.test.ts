/*
 * Runs the real installation and tidying on small home folders, with a shell script in place of
 * Node whose exit code decides whether a release seems to run. The same helper lays out a home
 * folder and the content of a release, which `tar` then packs. The tests compare the files left on
 * the disk, and the exit code inside a script also tells which copy of a version is there.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { installRelease, removeUnusedVersions } from "./install-release.ts";
import { Installation, LAYOUTS, type System } from "./installation.ts";

/** An installation of one version, whose Node ends with the given code. */
function install(home: string, version: string, code = 0) {
  const installation = Installation(home);
  const { folder, node } = installation.version(version);
  mkdirSync(folder, { recursive: true });
  writeFileSync(node, `#!/bin/sh\nexit ${code}\n`, { mode: 0o755 });
  writeFileSync(installation.currentFile, version);
  return installation;
}

function archive(version: string, code?: number) {
  const [content, file] = [testFolder(), join(testFolder(), "release.tar.gz")];
  install(join(content, LAYOUTS[process.platform as System].home), version, code);
  execFileSync("tar", ["-czf", file, "-C", content, "."]);
  return file;
}

/**
 * The trailer of a gzip file has 8 bytes, so losing 20 also cuts into the compressed data, and
 * `tar` fails.
 */
function cutArchive() {
  const file = archive("1.4.0");
  truncateSync(file, statSync(file).size - 20);
  return file;
}

// A release for Windows is a program, which only packaging can make.
describe.skipIf(process.platform === "win32")("version 1.3.0", () => {
  test("gives way to a release, whatever earlier attempts have left", async () => {
    const home = join(testFolder(), "Ứng dụng của cô Hạnh");
    install(home, "1.4.0", 1);
    install(home, "1.10.0");
    // Every call of `install` overwrites `current`, so the version that is meant to run comes
    // last.
    const installation = install(home, "1.3.0");
    mkdirSync(join(installation.unpacking, "half"), { recursive: true });

    await installRelease(installation, archive("1.4.0"), "1.4.0");
    expect(readFileSync(installation.nextFile, "utf8")).toBe("1.4.0");
    expect(readFileSync(installation.version("1.4.0").node, "utf8")).toContain("exit 0");
    expect(readdirSync(home).sort()).toEqual(["current", "next", "versions"]);
    // It runs, but has not passed its trial.
    await removeUnusedVersions(installation, "1.4.0");
    expect(readdirSync(installation.versions)).toContain("1.3.0");
    renameSync(installation.nextFile, installation.currentFile);
    await removeUnusedVersions(installation, "1.4.0");
    // Versions compare by number: 10 is more than 4, so 1.10.0 is not older than 1.4.0 and stays,
    // while 1.3.0 goes.
    expect(readdirSync(installation.versions).sort()).toEqual(["1.10.0", "1.4.0"]);
  });

  test("leaves the version alone that the launcher starts already", async () => {
    // Exit code 7 marks the folder already there, as the archive's script has 0; finding 7
    // afterwards proves that nothing was replaced.
    const installation = install(testFolder(), "1.4.0", 7);
    await installRelease(installation, archive("1.4.0"), "1.4.0");
    expect(readFileSync(installation.version("1.4.0").node, "utf8")).toContain("exit 7");
  });

  // The three fail at different steps: at unpacking, at reading the folder of 1.4.0, which is
  // absent, and at the trial run of Node. All of these come before the old folder is touched or
  // `next` is written.
  test.each([
    ["breaks off", cutArchive],
    ["holds another version", () => archive("1.5.0")],
    ["does not run on this machine", () => archive("1.4.0", 1)],
  ])("stays as it is when a release %s", async (_, release) => {
    const home = testFolder();
    const installation = install(home, "1.3.0");
    const before = readdirSync(home, { recursive: true });
    await expect(installRelease(installation, release(), "1.4.0")).rejects.toThrow();
    expect(readdirSync(home, { recursive: true })).toEqual(before);
    expect(readFileSync(installation.currentFile, "utf8")).toBe("1.3.0");
  });
});
