/** Reads back from the passages of a request which blocks the AI was given, and in what words. */
import { markedLine } from "#core/documents/citation-markers.ts";
import type { Passage } from "#core/documents/retrieval.ts";

/** The text of each block by its id. It ends at the first block that does not stand where it should. */
export function passageBlockMap(text: string, blockIds: readonly string[]) {
  const texts = new Map<string, string>();
  let at = 0;
  for (const [index, id] of blockIds.entries()) {
    const [prefix, next] = [markedLine(id, ""), blockIds[index + 1]];
    const end = next === undefined ? text.length : text.indexOf(`\n${markedLine(next, "")}`, at + prefix.length);
    if (!text.startsWith(prefix, at) || end < 0) break;
    texts.set(id, text.slice(at + prefix.length, end));
    at = end + 1;
  }
  return texts;
}

/** The rows of one table may have been sent in several passages. */
export function blockTextMap(passages: readonly Pick<Passage, "text" | "blockIds">[]) {
  const texts = new Map<string, string>();
  for (const passage of passages) {
    for (const [id, text] of passageBlockMap(passage.text, passage.blockIds)) {
      const known = texts.get(id) ?? text;
      texts.set(id, known === text ? text : `${known}\n${text}`);
    }
  }
  return texts;
}
