/** What is kept of a streamed answer: only the citations that prove true. */
import { ANSWER_MAX_BLOCKS, type AssistantBlock } from "#core/assistant/blocks.ts";
import { joinProse, textBlocks } from "#core/assistant/merge.ts";
import { isBlank } from "#core/base/plain-text.ts";
import { cutPartialMarker } from "#core/documents/citation-markers.ts";
import { checkCitations } from "../../documents/citations/check.ts";

/** `citable` has the text of each block that may be cited; `complete`: the model ended the answer itself. */
export function finalBlocks(streamed: readonly AssistantBlock[], citable: Map<string, string>, complete: boolean) {
  const joined = joinProse(streamed);
  const checked = joined.flatMap((block) => {
    if (block.kind !== "text") return block;
    const { text } = checkCitations(
      block === joined.at(-1) ? cutPartialMarker(block.text, complete) : block.text,
      citable,
    );
    // Writing a marker out in full can lengthen the text, so it is cut anew.
    return isBlank(text) ? [] : textBlocks(text);
  });
  return { blocks: checked.slice(0, ANSWER_MAX_BLOCKS), beyondCap: Math.max(0, checked.length - ANSWER_MAX_BLOCKS) };
}
