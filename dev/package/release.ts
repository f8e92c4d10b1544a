/** A release is the update feed's folder: a build for each machine, and the signed description of them. */
import { createHash, createPublicKey, type KeyObject, sign } from "node:crypto";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { appVersion } from "#main/host/build-settings.ts";
import { Installation, LAYOUTS } from "#main/updates/installation.ts";
import { type Installer, RELEASE_FILE } from "#main/updates/release.ts";
import { writeArchive, writeLinuxLauncher, writeMacBundle } from "./archive.ts";
import type { BuildSettings } from "./bundle.ts";
import { writeInstaller } from "./installer.ts";
import { machineOf, TARGETS, type TargetName } from "./targets.ts";
import { write } from "./tools.ts";
import { writeVersion } from "./version.ts";

interface ReleaseOrder {
  folder: string;
  targets: TargetName[];
  settings: BuildSettings;
  /** Ed25519. Without it there are builds, but no feed. */
  key?: KeyObject;
  /** Of the archives, from 1 to 9. */
  compression?: number;
}

/** As the build settings write it. */
export const publicKeyOf = (key: KeyObject) =>
  createPublicKey(key).export({ format: "der", type: "spki" }).toString("base64");

/**
 * Lays out an installation holding this one version in a temporary folder, packs it into a single
 * file in `order.folder`, and answers what the feed says of that file.
 */
async function writeBuild(name: TargetName, version: string, order: ReleaseOrder): Promise<Installer> {
  const target = TARGETS[name];
  // Version 1.4.0 gives `lessora-1.4.0-linux-x64.tar.gz` for Linux and
  // `lessora-1.4.0-windows-x64.exe` for Windows.
  const fileName = `lessora-${version}-${name}-${target.cpu}.${name === "windows" ? "exe" : "tar.gz"}`;
  const file = join(order.folder, fileName);
  // Builds run side by side, so each needs a folder of its own.
  const work = await mkdtemp(join(tmpdir(), "lessora-build-"));
  try {
    const installation = Installation(join(work, LAYOUTS[target.os].home), target.os);
    await writeVersion(installation.version(version), target, order.settings);
    await write(installation.currentFile, version);
    // Has to come after the steps above: the installer is handed the launcher's folder as HOME,
    // the archive the whole of `work`.
    if (name === "windows") await writeInstaller(installation.launcher, file, version);
    else {
      await (name === "macos" ? writeMacBundle : writeLinuxLauncher)(installation.launcher, version);
      await writeArchive(work, file, order.compression);
    }
  } finally {
    await rm(work, { recursive: true, force: true });
  }
  // Size and hash are taken from the packed file, not from the folder that went into it.
  const bytes = await readFile(file);
  return { name: fileName, size: bytes.length, sha512: createHash("sha512").update(bytes).digest("hex") };
}

/** The pages must have been built. Answers the builds. */
export async function writeRelease(order: ReleaseOrder) {
  const { folder, targets, settings, key } = order;
  const version = settings.appVersion ?? appVersion;
  await mkdir(folder, { recursive: true });
  // Results keep the order of `targets`, on which `builds[at]` below relies. One failed build
  // rejects the whole, and no description is written.
  const builds = await Promise.all(targets.map((name) => writeBuild(name, version, order)));
  if (key) {
    // Keyed by system and processor, so the target `windows` stands here as `win32-x64`.
    const files = Object.fromEntries(targets.map((name, at) => [machineOf(TARGETS[name]), builds[at]]));
    const description = `${JSON.stringify({ version, files }, null, 2)}\n`;
    // Ed25519 does its own hashing, hence null for the digest. The signature covers the text up to
    // its last newline, so that same string must follow it in the file; other spacing would no
    // longer match.
    const signature = sign(null, Buffer.from(description), key).toString("base64");
    await writeFile(join(folder, RELEASE_FILE), `${signature}\n${description}`);
  }
  return builds;
}
