/** The licences of what a build ships: a folder for each package with what it says of itself, and a list of them all. */
import { cp } from "node:fs/promises";
import { join } from "node:path";
import { folderOf, type Package } from "./packages.ts";
import { TARGETS } from "./targets.ts";
import { copyFiles, filesIn, write } from "./tools.ts";

const NOTICE = /(^|\/)(licen[cs]e|copying|notice|third-party)[^/]*(?<!\.[cm]?[jt]s)$/i;

/** Where a package has no such file, or holds the work of others, its own description names the terms and authors. */
const DESCRIPTION = /^(readme\.md|versions\.json)$/i;

async function copyNotices(one: Package, to: string) {
  const from = await folderOf(one);
  const own = (await filesIn(from)).filter((file) => !file.includes("node_modules/"));
  const notices = own.filter((file) => NOTICE.test(file));
  const descriptions = notices.length === 0 || one.os ? own.filter((file) => DESCRIPTION.test(file)) : [];
  for (const file of [...notices, ...descriptions]) await cp(join(from, file), join(to, file));
}

export async function writeLicenses(folder: string, packages: Package[]) {
  for (const one of packages) await copyNotices(one, join(folder, `${one.name}@${one.version}`));
  // The package of Node for Windows brings none.
  await copyFiles(await folderOf(TARGETS.linux.node), join(folder, "node"), /^LICENSE$/);
  // The libraries for pictures name these without bringing their texts.
  await copyFiles(join(import.meta.dirname, "licenses"), folder);
  const lines = packages.map(({ name, version, license = "see its folder" }) => `${name} ${version}: ${license}`);
  const head = "Lessora runs on Node.js and is made with these packages. Their licences lie in the folders here.";
  await write(join(folder, "README.txt"), `${head}\n\n${lines.sort().join("\n")}\n`);
}
