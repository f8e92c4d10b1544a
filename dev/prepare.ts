/**
 * What must be there besides the libraries: a browser to show the window, and the built interface. Each function answers
 * nothing when all is well, else one sentence on what is missing and what to do next.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, statSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { BrowserError } from "#desktop/browser-error.ts";
import { findBrowser } from "#desktop/find-browser.ts";

const root = join(import.meta.dirname, "..");

const isDebian = () => {
  try {
    return /^ID=debian$/m.test(readFileSync("/etc/os-release", "utf8"));
  } catch {
    return false;
  }
};

/** Installs packages of Debian, where that needs no password. Others have other names for them, or other contents. */
export function installPackages(names: string[]) {
  const isRoot = process.getuid?.() === 0;
  if (!isDebian() || !(isRoot || spawnSync("sudo", ["-n", "true"]).status === 0)) return;
  console.log(`Installing ${names.join(", ")}. This happens once and takes about a minute.`);
  const apt = ["apt-get", "-qq", "-o", "DPkg::Lock::Timeout=300"];
  const [program, ...start] = isRoot ? apt : ["sudo", "-n", ...apt];
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  // A list that cannot be renewed is no reason to stop: the one that is there may do.
  for (const job of [["update"], ["install", "--yes", ...names]]) {
    spawnSync(program!, [...start, ...job], { env, stdio: ["ignore", "ignore", "inherit"] });
  }
}

function browserProblem() {
  try {
    findBrowser(process.env.LESSORA_BROWSER);
    return undefined;
  } catch (error) {
    if (error instanceof BrowserError) return error;
    throw error;
  }
}

export function ensureBrowser(): string | undefined {
  const chosen = process.env.LESSORA_BROWSER;
  // Without its translations, what the browser says itself, as on going to the full screen, is English.
  if (!chosen && browserProblem()?.reason === "missing") installPackages(["chromium", "chromium-l10n"]);
  const problem = browserProblem();
  if (!problem) return undefined;
  if (chosen) return `There is no program ${chosen}. Correct LESSORA_BROWSER or leave it out.`;
  if (problem.reason !== "missing") return `${problem.message} Ask the administrator to allow it.`;
  const next = isDebian()
    ? "Type: sudo apt-get install chromium chromium-l10n, then try again."
    : "Install one of them, then try again.";
  return `Lessora shows its window with Chromium, Chrome or Edge, and none is installed. ${next}`;
}

/** When a file, or anything that a folder holds, was last changed. */
function lastChange(path: string): number {
  const about = statSync(path);
  const inside = about.isDirectory() ? readdirSync(path).map((name) => lastChange(join(path, name))) : [];
  return Math.max(about.mtimeMs, ...inside);
}

/** What runs in a page is built by Vite, each with a configuration of its own. */
export const BUILDS = [
  { config: "vite.slides.config.ts", sources: ["main/teach/slides/runtime"], result: "dist/slides/runtime.js" },
  { config: "vite.config.ts", sources: ["renderer", "core", "render"], result: "dist/renderer/index.html" },
  { config: "pages/vite.config.ts", sources: ["pages", "core"], result: "dist/pages/index.html" },
];

/** Builds each page of which a source is newer than its last build. */
export function buildPages(): string | undefined {
  for (const { config, sources, result } of BUILDS) {
    const paths = [...sources, config, "package-lock.json"].map((name) => join(root, name));
    const built = join(root, result);
    if (existsSync(built) && statSync(built).mtimeMs >= Math.max(...paths.filter(existsSync).map(lastChange))) continue;
    const start = new Date();
    const args = [join(root, "node_modules/vite/bin/vite.js"), "build", "--config", config, "--logLevel", "warn"];
    const { status } = spawnSync(process.execPath, args, { cwd: root, stdio: "inherit" });
    if (status !== 0) return `${result} could not be built. The message above names the file to mend.`;
    // What is saved while a build runs may not be in it: the next start builds again.
    utimesSync(built, start, start);
  }
  return undefined;
}
