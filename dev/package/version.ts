/** Fills the folder of one version for one machine. `main/updates/installation.ts` tells what an installation looks like. */
import { chmod, cp } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { Installation } from "#main/updates/installation.ts";
import { type BuildSettings, bundleMainProcess } from "./bundle.ts";
import { writeLicenses } from "./licenses.ts";
import { CANVAS, folderOf, type Package, packagesFor } from "./packages.ts";
import { copyResources } from "./resources.ts";
import type { Target } from "./targets.ts";
import { copyFiles, write } from "./tools.ts";

/** Of a package that stays whole, what a running program can load. */
const LOADED = /\.(c?js|json|node|dll|dylib|so[.\d]*)$/;

/** What cannot be bundled: native code, the scripts that load it, and data that a library finds by its package's name. */
async function copyUnbundled(modules: string, packages: Package[], target: Target) {
  for (const one of packages) {
    const copy = async (files: RegExp) => copyFiles(await folderOf(one), join(modules, one.name), files);
    if (one.os || one.name === target.secrets) await copy(LOADED);
    if (one.name === "pdfjs-dist") await copy(/^package\.json$|\.(bcmap|wasm)$/);
  }
  await cp(join(import.meta.dirname, "canvas.cjs"), join(modules, CANVAS, "index.js"));
}

export async function writeVersion(
  { folder, node, entry }: ReturnType<Installation["version"]>,
  target: Target,
  settings: BuildSettings,
) {
  const packages = packagesFor(target);
  await cp(join(await folderOf(target.node), "bin", basename(node)), node);
  await chmod(node, 0o755);
  await bundleMainProcess(dirname(entry), settings);
  await copyUnbundled(join(dirname(entry), "node_modules"), packages, target);
  await copyResources(join(folder, "resources"));
  await writeLicenses(join(folder, "licenses"), packages);
  // Without it, Node would ask whatever package.json lies above the installation how to read the scripts here.
  await write(join(folder, "package.json"), '{ "type": "commonjs" }\n');
}
