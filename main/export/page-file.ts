/** A hidden window loads its page from a file, which lives as long as the work on it. */
import { randomUUID } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

export async function withPageFile<T>(
  folder: string,
  prefix: string,
  page: string,
  work: (file: string) => Promise<T>,
) {
  const file = join(folder, `${prefix}${randomUUID()}.html`);
  await mkdir(folder, { recursive: true });
  try {
    await writeFile(file, page);
    return await work(file);
  } finally {
    // A file that is left over in a cache is no reason to throw the result away.
    await rm(file, { force: true }).catch(() => {});
  }
}
