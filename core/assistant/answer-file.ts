/** The file that an answer carries. The card that previews it and the export that writes it read it by this one rule. */
import { stripCitationMarkers } from "../documents/citation-markers.ts";
import type { MessageBlock } from "./conversation.ts";
import { joinProse } from "./merge.ts";

function markdownOf(block: MessageBlock) {
  if (block.kind === "text") return stripCitationMarkers(block.text);
  if (block.kind === "section") return `## ${block.title}`;
  return block.kind === "step" ? `- ${block.text}` : null;
}

/** The first "tep" block announces the file, and the blocks after it are its content. Null without one. */
export function answerFileMarkdown(blocks: readonly MessageBlock[]) {
  const file = blocks.find((block) => block.kind === "tep");
  if (!file) return null;
  let markdown = "";
  let previous: MessageBlock | undefined;
  for (const block of joinProse(blocks.slice(blocks.indexOf(file) + 1))) {
    const piece = markdownOf(block);
    if (piece === null) continue;
    const continues = !previous || (previous.kind === "text" && block.kind === "text");
    markdown += continues ? piece : `\n\n${piece}`;
    previous = block;
  }
  return { loai: file.loai, ten: file.ten, markdown };
}
