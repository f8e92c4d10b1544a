/** The build for Windows. Its launcher and its installer are both made by NSIS, from the scripts beside this file. */
import { spawnSync } from "node:child_process";
import { dirname, join } from "node:path";
import { installPackages } from "../prepare.ts";
import { windowsIcon } from "./icons.ts";
import { run, write } from "./tools.ts";

const hasCompiler = () => !spawnSync("makensis", ["-VERSION"]).error;

/** Answers nothing when the installer can be made here, else what to do. */
export function ensureInstallerCompiler() {
  if (!hasCompiler()) installPackages(["nsis"]);
  return hasCompiler() ? undefined : "The installer for Windows is made with NSIS. Install nsis, then try again.";
}

function compile(script: string, values: Record<string, string>) {
  const definitions = Object.entries(values).map(([name, value]) => `-D${name}=${value}`);
  const options = ["-V2", "-WX", "-INPUTCHARSET", "UTF8", ...definitions];
  return run("makensis", [...options, join(import.meta.dirname, script)], {
    env: { ...process.env, LC_ALL: "C.UTF-8" },
  });
}

export async function writeInstaller(launcher: string, file: string, version: string) {
  const HOME = dirname(launcher);
  const ICON = join(HOME, "icon.ico");
  await write(ICON, await windowsIcon());
  await compile("launcher.nsi", { FILE: launcher, ICON });
  await compile("installer.nsi", { FILE: file, ICON, HOME, VERSION: version });
}
