/**
 * How the events of a stream become the blocks of an answer. The reader, the stored answer and its live copy in the
 * interface all grow by this one rule, so they agree however the stream was cut.
 */
import { splitText } from "../base/plain-text.ts";
import { ANSWER_MAX_BLOCKS, type AssistantBlock, TEXT_BLOCK_MAX } from "./blocks.ts";
import type { MessageBlock } from "./conversation.ts";
import type { ReplyEvent } from "./stream.ts";

export const textBlocks = (prose: string): AssistantBlock[] =>
  splitText(prose, TEXT_BLOCK_MAX).map((text) => ({ kind: "text", text }));

/** Prose fills the last text block before it begins another. The blocks that do not change stay the same objects. */
export function appendStreamEvent(blocks: readonly AssistantBlock[], event: ReplyEvent, maxBlocks = ANSWER_MAX_BLOCKS) {
  if (event.type === "block") return [...blocks, event.block].slice(0, maxBlocks);
  const last = blocks.at(-1);
  const [before, begun] = last?.kind === "text" ? [blocks.slice(0, -1), last.text] : [blocks, ""];
  return [...before, ...textBlocks(begun + event.text)].slice(0, maxBlocks);
}

/** A full text block ends anywhere, even inside a marker or a formula. Whoever reads the prose joins it first. */
export function joinProse<Block extends MessageBlock>(blocks: readonly Block[]) {
  return blocks.flatMap((block, index): Block[] => {
    if (block.kind !== "text") return [block];
    return blocks[index - 1]?.kind === "text" ? [] : [{ ...block, text: proseFrom(blocks, index) }];
  });
}

/** The text block at `first`, with those that continue it. */
export function proseFrom(blocks: readonly MessageBlock[], first: number): string {
  const block = blocks[first];
  return block?.kind === "text" ? block.text + proseFrom(blocks, first + 1) : "";
}
