/** A PNG file is its signature and then chunks: a length, a type of four letters, the data, and a check value. */

const SIGNATURE_BYTES = 8;

/** Up to the closing chunk. The data of a chunk that the file cuts short is what there is of it. */
export function* pngChunks(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = SIGNATURE_BYTES; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (type === "IEND") return;
    yield { type, data: bytes.subarray(at + 8, at + 8 + view.getUint32(at)) };
  }
}
