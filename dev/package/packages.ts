/** The npm packages behind a build: which ones the lock file names for a machine, and where their files are. */
import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { mkdir, mkdtemp, readFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { TARGETS, type Target } from "./targets.ts";
import { root, run } from "./tools.ts";

export interface Package {
  name: string;
  version: string;
  /** Of its archive, as the lock file has it. */
  integrity?: string;
  license?: string;
  /** Where npm installs it, if it is for this machine. */
  path?: string;
  /** Only packages with native code name their machines. */
  os?: string[];
  cpu?: string[];
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

const locked: Record<string, Omit<Package, "name">> = JSON.parse(
  readFileSync(join(root, "package-lock.json"), "utf8"),
).packages;

/** The PDF library would draw with it, which only a browser does here; `canvas.cjs` takes its place. */
export const CANVAS = "@napi-rs/canvas";

/** Variants that name no system, or the same one as the variant that is wanted. */
const OTHER_VARIANTS = /musl|wasm32/;

/** Finds a dependency as Node does: in the package's own folder, then further up. */
function lookUp(name: string, from: string): Package | undefined {
  const path = join(from, "node_modules", name);
  if (locked[path]) return { ...locked[path], name, path };
  return from === "" ? undefined : lookUp(name, from.slice(0, Math.max(from.lastIndexOf("/node_modules/"), 0)));
}

/** All that the application depends on there, directly or not. */
export function packagesFor(target: Target) {
  const otherSecrets = Object.values(TARGETS)
    .map(({ secrets }) => secrets)
    .filter((name) => name !== target.secrets);
  const isWanted = ({ name, os = [target.os], cpu = [target.cpu] }: Package) =>
    os.includes(target.os) &&
    cpu.includes(target.cpu) &&
    !OTHER_VARIANTS.test(name) &&
    !["node", CANVAS, ...otherSecrets].includes(name);

  const found = new Map<string, Package>();
  function follow({ path = "", dependencies, optionalDependencies }: Omit<Package, "name">) {
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const dependency = lookUp(name, path);
      if (!dependency || found.has(dependency.path!) || !isWanted(dependency)) continue;
      found.set(dependency.path!, dependency);
      follow(dependency);
    }
  }
  follow(locked[""]!);
  return [...found.values()];
}

const fetched = join(root, "node_modules/.cache/packages");

/** The folder with a package's files. One that is not installed is fetched once, and none of its scripts is run. */
export async function folderOf({ name, version, integrity, path }: Package) {
  if (path && existsSync(join(root, path, "package.json"))) return join(root, path);
  const folder = join(fetched, `${name.replace("/", "-")}@${version}`);
  if (existsSync(folder)) return folder;

  await mkdir(fetched, { recursive: true });
  const work = await mkdtemp(`${folder}.`);
  try {
    const options = ["--silent", "--prefer-offline", "--ignore-scripts", "--pack-destination", work];
    const { stdout } = await run("npm", ["pack", `${name}@${version}`, ...options], { cwd: root });
    const archive = join(work, stdout.trim());
    const hash = createHash("sha512").update(await readFile(archive));
    if (integrity && integrity !== `sha512-${hash.digest("base64")}`) {
      throw new Error(`${name} is not the package that the lock file names.`);
    }
    await run("tar", ["-xzf", archive, "--no-same-owner", "-C", work]);
    await rename(join(work, "package"), folder).catch((error) => {
      // Unless a build beside this one was quicker.
      if (!existsSync(folder)) throw error;
    });
    return folder;
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}
