/** Reads parts of a package that may be hostile: unpacking stops by the bytes that really come, whatever was declared. */
import { relationshipsOf, relationshipsPath } from "#worker/office/package.ts";
import { parseXml } from "#worker/office/xml.ts";
import type { ZipArchive } from "#worker/office/zip.ts";

export const MIB = 1024 * 1024;
export const MAX_XML_BYTES = 4 * MIB;
const MAX_PASS_BYTES = 16 * MIB;

/** What all reads of one pass over a package have unpacked so far. */
export interface ReadBudget {
  used: number;
}

export class PartTooLarge extends Error {
  override name = "PartTooLarge";
}

/** Null for a part that is not there. */
export async function readZipEntryBounded(zip: ZipArchive, path: string, limit: number, budget: ReadBudget) {
  const declared = zip.declaredSize(path);
  if (declared === undefined) return null;
  if (declared > limit || budget.used + declared > MAX_PASS_BYTES) throw new PartTooLarge(path);
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of zip.stream(path)) {
    size += chunk.length;
    budget.used += chunk.length;
    if (size > limit || budget.used > MAX_PASS_BYTES) throw new PartTooLarge(path);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export async function readPartXml(zip: ZipArchive, path: string, budget: ReadBudget) {
  const bytes = await readZipEntryBounded(zip, path, MAX_XML_BYTES, budget);
  try {
    return bytes ? parseXml(new TextDecoder().decode(bytes)) : undefined;
  } catch {
    // A part that is no XML counts as missing.
    return undefined;
  }
}

export const resolveRelationships = async (zip: ZipArchive, part: string, budget: ReadBudget) =>
  relationshipsOf(part, await readPartXml(zip, relationshipsPath(part), budget));
