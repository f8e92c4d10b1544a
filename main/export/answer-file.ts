/** Saves the file that the assistant wrote in an answer, in the format that the teacher chose. It bears no mark. */
import { answerFileMarkdown } from "#core/assistant/answer-file.ts";
import type { AnswerFileFormat } from "#core/assistant/blocks.ts";
import { MessageBlock } from "#core/assistant/conversation.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { isBlank, truncateText } from "#core/base/plain-text.ts";
import { findMessage } from "#data/assistant/messages.ts";
import { fileDocument, UNNAMED_FILE } from "#render/file/layout.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { wrapCommands } from "../host/command-host.ts";
import { writeFileDocx, writeXlsx } from "./office-files.ts";
import { printCacheDir } from "./print-cache.ts";
import { type ExportContext, saveExport } from "./save-export.ts";

const MAX_NAME = 120;

/** The assistant's name for the file, without what a file system would refuse or read as a path. */
function safeFileName(name: string, format: AnswerFileFormat) {
  const plain = name.replace(/[\\/:*?"<>|\0-\x1f\s]+/g, " ").replace(/^[. ]+|[. ]+$/g, "");
  return `${truncateText(plain, MAX_NAME) || UNNAMED_FILE}.${format}`;
}

export function answerFileCommands(context: ExportContext) {
  const { core, assets } = context;

  function storedFile(messageId: number) {
    const message = findMessage(core.store.db(), messageId);
    if (!message) throw new CodedError("CONVERSATION_NOT_FOUND");
    const file = answerFileMarkdown(message.blocks.flatMap((block) => MessageBlock.safeParse(block).data ?? []));
    if (!file || isBlank(file.markdown)) throw new CodedError("INVALID_INPUT");
    return file;
  }

  async function fileBytes(title: string, markdown: string, format: AnswerFileFormat) {
    if (format === "xlsx") return writeXlsx(markdown);
    const document = fileDocument(title, markdown);
    if (format === "docx") return writeFileDocx({ document, title });
    const { printToPdfStable } = await import("./pdf.ts");
    const printer = { shell: core.shell, dir: printCacheDir(core.paths) };
    return printToPdfStable(printer, document, { css: assets.printCss(), watermark: NO_WATERMARK, title, file: true });
  }

  return wrapCommands({
    saveAnswerFile({ messageId, format }) {
      const { ten, markdown } = storedFile(messageId);
      const produce = () => fileBytes(ten, markdown, format);
      return saveExport(context, { area: "chat", format, defaultName: safeFileName(ten, format), produce });
    },
  });
}
