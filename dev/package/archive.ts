/** The builds for Linux and macOS: the installation itself, with a shell script for a launcher, as an archive. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createWriteStream } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";
import { macIcon } from "./icons.ts";
import { write } from "./tools.ts";

/** Without the option, a signal from any program of this user would open a debugger's port. */
const START = '"$version/node" --disable-sigusr1 "$version/app/entry.mjs"';

const launcher = (home: string, start: string) => `#!/bin/sh
home=${home}
version="$home/versions/$(cat "$home/current")"
${start}
`;

/** It may be called through a link, from wherever that lies. */
export const writeLinuxLauncher = (path: string) =>
  write(path, launcher('$(dirname "$(readlink -f "$0")")', `exec ${START}`), 0o755);

/** The window is the browser's, and so is its place in the Dock: the bundle asks for none of its own. */
const infoList = (version: string) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>CFBundleName</key><string>Lessora</string>
  <key>CFBundleIdentifier</key><string>app.lessora.desktop</string>
  <key>CFBundlePackageType</key><string>APPL</string>
  <key>CFBundleExecutable</key><string>Lessora</string>
  <key>CFBundleIconFile</key><string>Lessora.icns</string>
  <key>CFBundleShortVersionString</key><string>${version}</string>
  <key>LSMinimumSystemVersion</key><string>13.5</string>
  <key>LSArchitecturePriority</key><array><string>arm64</string></array>
  <key>LSUIElement</key><true/>
</dict>
</plist>
`;

export async function writeMacBundle(path: string, version: string) {
  const contents = join(path, "../..");
  // It ends at once: while a bundle's program runs, the system does not start it again, and a second click would be lost.
  await write(path, launcher('"$(dirname "$0")/../Resources"', `nohup ${START} >/dev/null 2>&1 &`), 0o755);
  await write(join(contents, "Info.plist"), infoList(version));
  await write(join(contents, "Resources/Lessora.icns"), await macIcon());
}

/** `level` runs from 1, the quickest, to 9, the smallest. */
export async function writeArchive(folder: string, file: string, level = 9) {
  const anybody = ["--owner=0", "--group=0", "--numeric-owner", "--mode=u+w,go=rX"];
  const tar = spawn("tar", ["-c", "--sort=name", ...anybody, "-C", folder, ...(await readdir(folder))], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const [[code]] = await Promise.all([
    once(tar, "close"),
    pipeline(tar.stdout, createGzip({ level }), createWriteStream(file)),
  ]);
  if (code !== 0) throw new Error(`${file} could not be written.`);
}
