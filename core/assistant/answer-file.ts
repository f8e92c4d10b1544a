/** The file that an answer carries. The card that previews it and the export that writes it read it by this one rule. */
import { stripCitationMarkers } from "../documents/citation-markers.ts";
import type { MessageBlock } from "./conversation.ts";
import { joinProse } from "./merge.ts";

function markdownOf(block: MessageBlock) {
  if (block.kind === "text") return stripCitationMarkers(block.text);
  if (block.kind === "section") return `## ${block.title}`;
  return block.kind === "step" ? `- ${block.text}` : [];
}

/** The first "tep" block announces the file, and the blocks after it are its content. Null without one. */
export function answerFileMarkdown(blocks: readonly MessageBlock[]) {
  const file = blocks.find((block) => block.kind === "tep");
  if (!file) return null;
  const pieces = joinProse(blocks.slice(blocks.indexOf(file) + 1)).flatMap(markdownOf);
  return { loai: file.loai, ten: file.ten, markdown: pieces.join("\n\n") };
}
