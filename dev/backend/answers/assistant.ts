/** What the made-up assistant says. */
import type { ChatOutput } from "#core/assistant/blocks.ts";
import type { ChatInput } from "#core/assistant/input.ts";

/**
 * Echoes the teacher's message in a fixed illustrative reply, and turns a streamed answer into a
 * single block of text.
 */
export const chatText = ({ message }: ChatInput) =>
  `Đây là câu trả lời minh họa, không phải của AI. Thầy cô vừa hỏi: “${message}”.\n\n` +
  "Để có câu trả lời thật, thầy cô chọn một nguồn ở mục Nguồn AI trong Cài đặt.";

/** Takes the whole answer for one block of prose. */
export function ProseReader(_input: ChatInput) {
  // Grows with each push. Both end and result read it at the moment of the call, and empty text
  // gives no block.
  let text = "";
  const result = (): ChatOutput => ({ blocks: text === "" ? [] : [{ kind: "text", text }], dropped: 0 });
  return {
    push(piece: string) {
      text += piece;
      return [{ type: "delta" as const, text: piece }];
    },
    end: () => result().blocks.map((block) => ({ type: "block" as const, block })),
    result,
  };
}
