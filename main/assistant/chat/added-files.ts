/** A teacher who adds a file in the composer means that file, whichever other document the words match. */
import type { DatabaseSync } from "node:sqlite";
import { AssistantBlock } from "#core/assistant/blocks.ts";
import { ContextItem } from "#core/assistant/context.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";
import { type DocumentText, findDocumentText } from "#data/documents/chunks.ts";
import { itemOf } from "../facts.ts";
import type { Question } from "./question.ts";

const ITEM = "tep_moi.";

const asksBack = ({ blocks }: MessageRecord) =>
  blocks.some((block) => AssistantBlock.safeParse(block).data?.kind === "hoi");

const filesOf = ({ context }: MessageRecord) =>
  context.flatMap((item) => {
    const { id } = ContextItem.safeParse(item).data ?? {};
    return id?.startsWith(ITEM) ? id.slice(ITEM.length) : [];
  });

/** The files of the question, and those of an earlier one whose answer failed, asked back, or came before they were read. */
export function addedFiles(
  db: DatabaseSync,
  projectId: string,
  { files = [], takenOff = [] }: Question,
  earlier: readonly MessageRecord[],
) {
  const since = earlier.slice(earlier.findLastIndex((message) => filesOf(message).length > 0));
  const answers = since.filter((message) => message.errorCode === null && !asksBack(message));
  const used = answers.flatMap(({ sentBlocks }) => sentBlocks ?? []).map(documentIdOf);
  const due = since.flatMap(filesOf).filter((id) => !used.includes(id));
  return [...new Set([...files, ...due])]
    .filter((id) => !takenOff.includes(id))
    .flatMap((id) => findDocumentText(db, projectId, id) ?? [])
    .filter(({ id, chars, waits }) => files.includes(id) || chars > 0 || waits);
}

function readingState({ chars, waits }: DocumentText) {
  if (chars > 0) return "Đây là tệp thầy cô vừa nạp.";
  return waits
    ? "App còn đang đọc tệp vừa nạp này nên trợ lý chưa có nội dung của nó. Thầy cô hỏi lại khi tệp đã đọc xong."
    : "App không đọc được chữ nào trong tệp vừa nạp này nên trợ lý không có nội dung của nó.";
}

/** Without this the model would have to guess which document was just sent, or review whatever else it is given. */
export const fileItem = (file: DocumentText, index: number) =>
  itemOf(ITEM + file.id, file.name, [{ id: `${ITEM}${index + 1}`, text: readingState(file) }]);
