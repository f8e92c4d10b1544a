/**
 * The first step of `npm start` and `npm test`. It runs on any Node from 20 on with nothing installed, brings what the
 * project needs, its own Node among it, and goes on there. Plain JavaScript, since an older Node reads no TypeScript.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, realpathSync } from "node:fs";
import module from "node:module";
import { dirname, sep } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const modules = `${root}${sep}node_modules`;
const node = `${modules}${sep}node${sep}bin${sep}node${process.platform === "win32" ? ".exe" : ""}`;

/** Says in one sentence what is missing and what to do next. */
export function giveUp(sentence) {
  console.error(`\n${sentence}`);
  process.exit(1);
}

/** Are exactly the versions there that the lock file names? npm writes its own list last, so a broken-off installation has none. */
function isInstalled() {
  try {
    const wanted = JSON.parse(readFileSync(`${root}/package-lock.json`, "utf8")).packages;
    const there = JSON.parse(readFileSync(`${modules}/.package-lock.json`, "utf8")).packages;
    return (
      existsSync(node) &&
      Object.entries(wanted).every(
        ([path, { version, optional }]) => path === "" || optional || there[path]?.version === version,
      )
    );
  } catch {
    return false;
  }
}

/** Runs a script of this folder on the project's own Node: in this process if it is that one already. */
export async function continueWith(script) {
  if (Number.parseInt(process.versions.node, 10) < 20) {
    giveUp(`This is Node ${process.versions.node}. Install Node 20 or newer from nodejs.org, then try again.`);
  }
  if (!isInstalled()) {
    console.log("Installing the libraries. This happens once and takes about a minute.");
    // Windows cannot replace the program that runs this script, which "npm ci" would try.
    const command = process.platform === "win32" && process.execPath.startsWith(modules) ? "install" : "ci";
    spawnSync(`npm ${command} --no-audit --no-fund --loglevel=error`, { cwd: root, stdio: "inherit", shell: true });
    if (!isInstalled()) {
      giveUp("The libraries could not be installed. Check the connection to the internet, then try again.");
    }
  }
  const url = new URL(script, import.meta.url);
  if (realpathSync(process.execPath) === realpathSync(node)) {
    module.enableCompileCache(`${modules}${sep}.cache${sep}code`);
    await import(url.href);
  } else {
    process.exitCode =
      spawnSync(node, [fileURLToPath(url), ...process.argv.slice(2)], { stdio: "inherit" }).status ?? 1;
  }
}
