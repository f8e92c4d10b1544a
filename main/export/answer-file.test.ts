/*
 * Saves the file that an assistant's message carries and checks the reply, the folder and the
 * printed pages. `chat` sets up a conversation whose messages are written straight to the store,
 * so a test can hold blocks of any shape. Saving goes through the real command, with only the
 * desktop around it replaced.
 */
import { readdirSync } from "node:fs";
import { expect, test } from "vitest";
import type { AnswerFileFormat } from "#core/assistant/blocks.ts";
import { insertConversation } from "#data/assistant/conversations.ts";
import { appendMessage } from "#data/assistant/messages.ts";
import { testCore } from "../testing/core.ts";
import { exportDesktop } from "../testing/exports.ts";
import { answerFileCommands } from "./answer-file.ts";
import { PrintAssets } from "./print-assets.ts";
import { ExportRegistry } from "./save-export.ts";

function chat() {
  const desktop = exportDesktop();
  const core = testCore({ shell: desktop.shell });
  const db = core.store.db();
  const commands = answerFileCommands({ core, assets: PrintAssets(core), registry: ExportRegistry(desktop.shell) });
  const conversationId = insertConversation(db, { projectId: null }, core.clock()).id;
  return {
    desktop,
    // Takes blocks unchecked, so that an unknown kind can be stored too, and answers with the
    // message id that `save` needs.
    answer: (...blocks: unknown[]) => appendMessage(db, { conversationId, role: "assistant", blocks }, core.clock()).id,
    save: (messageId: number, format: AnswerFileFormat) => commands.saveAnswerFile!({ messageId, format }),
  };
}

const file = (ten: string) => ({ kind: "tep", loai: "docx", ten });
const text = (text: string) => ({ kind: "text", text });

// Separators, the colon and the outer dots drop out of the title; "..." leaves nothing and falls
// back to "Tài liệu". The extension follows the format asked for, although the block says docx
// each time.
test.each([
  ["../Kế hoạch: 10/A.", "docx", "Kế hoạch 10 A.docx"],
  ["...", "xlsx", "Tài liệu.xlsx"],
  ["Đơn", "pdf", "Đơn.pdf"],
] as const)("the file %s is saved as %s under a safe name", async (ten, format, fileName) => {
  const { desktop, answer, save } = chat();
  const reply = await save(answer(file(ten), { kind: "unknown" }, text("# Đơn xin phép")), format);
  // The folder must hold this one file and no other.
  expect([reply, readdirSync(desktop.folder)]).toMatchObject([{ data: { saved: true, fileName } }, [fileName]]);
  // Only the PDF goes through printing; the other formats leave no such page.
  expect(desktop.printed.filter((page) => page.includes('lx-doc-file"><p'))).toHaveLength(format === "pdf" ? 2 : 0);
});

test("a message that is gone, has no file or an empty one is refused before the dialog", async () => {
  const { desktop, answer, save } = chat();
  // In order: an id that no message has, a message without a file, and a file whose text is blank.
  const replies = await Promise.all(
    [99, answer(text("Chào")), answer(file("A"), text(" "))].map((id) => save(id, "pdf")),
  );
  expect(replies).toMatchObject([
    { code: "CONVERSATION_NOT_FOUND" },
    { code: "INVALID_INPUT" },
    { code: "INVALID_INPUT" },
  ]);
  expect(desktop.showSaveDialog).not.toHaveBeenCalled();
});
