/** The files that the main process has sent. They come in pieces, since one call cannot carry a whole book. */

export function fromBase64(base64: string) {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}

export function FileChunks() {
  const files = new Map<string, Uint8Array[]>();

  function chunksOf(key: string) {
    const chunks = files.get(key);
    if (!chunks) throw new Error("the file was not given");
    return chunks;
  }

  return {
    /** Answers how many pieces of the file are here. */
    put(key: string, chunk: string, first: boolean) {
      const bytes = fromBase64(chunk);
      if (first) files.set(key, []);
      return chunksOf(key).push(bytes);
    },
    drop: (key: string) => files.delete(key),
    /** A new copy each time: the PDF renderer keeps the bytes that it is given. */
    assembleFile(key: string) {
      const chunks = chunksOf(key);
      const file = new Uint8Array(chunks.reduce((size, chunk) => size + chunk.length, 0));
      let at = 0;
      for (const chunk of chunks) {
        file.set(chunk, at);
        at += chunk.length;
      }
      return file;
    },
  };
}
