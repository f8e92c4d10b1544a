/** A zip archive in memory, whose entries are unpacked only when they are asked for. */
import { once } from "node:events";
import type { Readable } from "node:stream";
import { promisify } from "node:util";
import yauzl from "yauzl";

/** Unpacked bytes lie outside the heap and its limit; a few kilobytes of archive could otherwise fill the machine. */
const MAX_ENTRY_BYTES = 256 * 1024 * 1024;

/** Names stay bytes, since nothing is written under them; declared sizes are not trusted, so not checked either. */
const OPTIONS = { decodeStrings: false, validateEntrySizes: false };

/** Fails on anything that is not an archive. */
export async function openZip(bytes: Uint8Array) {
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const file = await promisify<Buffer, yauzl.Options, yauzl.ZipFile>(yauzl.fromBuffer)(buffer, OPTIONS);
  const entries = new Map<string, yauzl.Entry>();
  file.on("entry", (entry: yauzl.Entry) => entries.set(entry.fileNameRaw.toString(), entry));
  await once(file, "end");

  /** The entry as it is unpacked. Whoever leaves off reading stops the unpacking. */
  async function* stream(path: string): AsyncGenerator<Buffer> {
    const entry = entries.get(path);
    if (!entry) throw new Error("the archive has no such entry");
    yield* await promisify<yauzl.Entry, Readable>(file.openReadStream.bind(file))(entry);
  }

  async function read(path: string): Promise<Uint8Array> {
    const chunks: Buffer[] = [];
    let size = 0;
    for await (const chunk of stream(path)) {
      size += chunk.length;
      if (size > MAX_ENTRY_BYTES) throw new Error("the entry is too large");
      chunks.push(chunk);
    }
    return Buffer.concat(chunks);
  }

  return {
    has: (path: string) => entries.has(path),
    /** The unpacked size that the archive claims for an entry. */
    declaredSize: (path: string) => entries.get(path)?.uncompressedSize,
    stream,
    read,
  };
}
export type ZipArchive = Awaited<ReturnType<typeof openZip>>;
