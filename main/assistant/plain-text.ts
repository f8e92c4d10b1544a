/** An answer in words alone: what conversations are searched by, and what the model is reminded of in later turns. */
import type { AssistantBlock } from "#core/assistant/blocks.ts";
import { joinProse } from "#core/assistant/merge.ts";
import { quizText } from "#core/assistant/quiz-text.ts";

export function blocksToText(blocks: readonly AssistantBlock[]) {
  let questions = 0;
  function textOf(block: AssistantBlock) {
    switch (block.kind) {
      case "text":
        return block.text;
      case "section":
        return block.title;
      case "tep":
        return `[Tệp ${block.ten}.${block.loai}, nội dung ở dưới]`;
      case "hoi":
        return [block.cau, ...block.chon.map((choice) => `- ${choice}`)].join("\n");
      case "step":
        return `Bước: ${block.text}`;
      case "hinh":
        return `[Hình: ${block.hinh.moTa || block.hinh.kieu}]`;
      case "quiz":
        return quizText(block.quiz, ++questions);
      case "fact":
      case "unseen":
      case "proposal":
      case "card":
      case "nghe":
      case "suggest":
        return [];
    }
  }
  return joinProse(blocks).flatMap(textOf).join("\n\n");
}
