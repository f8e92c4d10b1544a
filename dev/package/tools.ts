/** What all steps of packaging work with. */
import { execFile } from "node:child_process";
import { cp, mkdir, readdir, writeFile } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { promisify } from "node:util";

export const root = join(import.meta.dirname, "../..");

/** Rejects with what the program said when it fails. */
export const run = promisify(execFile);

/** The paths of all files in a folder and its folders, seen from there. */
export async function filesIn(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    .sort();
}

/** Copies those files of a folder whose path in it the pattern finds. To find none is a fault: something has moved. */
export async function copyFiles(from: string, to: string, pattern = /./) {
  const files = (await filesIn(from)).filter((file) => pattern.test(file));
  if (files.length === 0) throw new Error(`${from} holds nothing like ${pattern}.`);
  for (const file of files) await cp(join(from, file), join(to, file));
}

export async function write(path: string, content: string | Uint8Array, mode = 0o644) {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content, { mode });
}
