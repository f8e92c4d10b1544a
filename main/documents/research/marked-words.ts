/** Finds marked text by its words: a report may copy it without quotation marks, and without citing it. */
import type { DatabaseSync } from "node:sqlite";
import { listDocumentExclusions } from "#data/documents/exclusions.ts";
import { readDocumentStructure } from "#data/documents/reading-rows.ts";
import { listDocuments } from "#data/documents/records.ts";
import type { RetrievalService } from "../retrieval/service.ts";
import { fullText } from "../structure/block-texts.ts";

export const LEFT_OUT = "[…]";
/** Fewer words in a row are a turn of phrase. */
const COPIED_WORDS = 6;
const WORD = /[\p{L}\p{M}\p{N}]+/gu;

const comparable = (words: readonly string[]) => ` ${words.join(" ").normalize("NFC").toLowerCase()} `;

/** The filter leaves out what a text copies of the project's marked blocks, unless their documents also say it openly. */
export function markedWordsFilter(
  db: DatabaseSync,
  retrieval: Pick<RetrievalService, "lockedBlocks">,
  projectId: string,
) {
  const blocks = listDocuments(db, projectId)
    .filter(({ id }) => listDocumentExclusions(db, id).length > 0)
    .flatMap(({ id }) => readDocumentStructure(db, id).blocks);
  const locked = retrieval.lockedBlocks(
    projectId,
    blocks.map(({ id }) => id),
  );
  const wordsOf = (isLocked: boolean) =>
    comparable(blocks.flatMap((block) => (locked.has(block.id) === isLocked && fullText(block).match(WORD)) || []));
  const [marked, open] = [wordsOf(true), wordsOf(false)];

  return (text: string) => {
    const words = [...text.matchAll(WORD)];
    const copies: { from: number; to: number; isAlsoOpen: boolean }[] = [];
    for (const [at, last] of words.slice(COPIED_WORDS - 1).entries()) {
      const run = comparable(words.slice(at, at + COPIED_WORDS).map(([word]) => word));
      if (!marked.includes(run)) continue;
      const { index } = words[at]!;
      const { from, isAlsoOpen } = index < (copies.at(-1)?.to ?? 0) ? copies.pop()! : { from: index, isAlsoOpen: true };
      copies.push({ from, to: last.index + last[0].length, isAlsoOpen: isAlsoOpen && open.includes(run) });
    }
    return copies
      .filter(({ isAlsoOpen }) => !isAlsoOpen)
      .reduceRight((rest, { from, to }) => rest.slice(0, from) + LEFT_OUT + rest.slice(to), text);
  };
}
