/** A teacher who adds a file in the composer means that file, whichever other document the words match. */
import type { DatabaseSync } from "node:sqlite";
import { AssistantBlock } from "#core/assistant/blocks.ts";
import { ContextItem } from "#core/assistant/context.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";
import { type DocumentText, findDocumentText } from "#data/documents/chunks.ts";
import { itemOf } from "../facts.ts";
import type { Question } from "./question.ts";

const ITEM = "tep_moi.";
const BEING_READ =
  "App còn đang đọc tệp vừa nạp này nên trợ lý chưa có nội dung của nó. Thầy cô hỏi lại khi tệp đã đọc xong.";

/** The files of the question before, where its answer failed, asked back, or came before they were read. */
function filesDue(earlier: readonly MessageRecord[]) {
  const asked = earlier.findLast(({ role }) => role === "user");
  const answer = earlier.findLast(({ role }) => role === "assistant");
  const isOpen =
    answer?.errorCode || answer?.blocks.some((block) => AssistantBlock.safeParse(block).data?.kind === "hoi");
  return (asked?.context ?? [])
    .flatMap((item) => ContextItem.safeParse(item).data ?? [])
    .filter(({ id, facts }) => id.startsWith(ITEM) && (isOpen || facts[0]?.text === BEING_READ))
    .map(({ id }) => id.slice(ITEM.length));
}

export const addedFiles = (
  db: DatabaseSync,
  projectId: string,
  { files = [], takenOff = [] }: Question,
  earlier: readonly MessageRecord[],
) =>
  [...new Set([...files, ...filesDue(earlier)])]
    .filter((id) => !takenOff.includes(id))
    .flatMap((id) => findDocumentText(db, projectId, id) ?? []);

function readingState({ chars, waits }: DocumentText) {
  if (chars > 0) return "Đây là tệp thầy cô vừa nạp.";
  return waits ? BEING_READ : "App không đọc được chữ nào trong tệp vừa nạp này nên trợ lý không có nội dung của nó.";
}

/** Without this the model would have to guess which document was just sent, or review whatever else it is given. */
export const fileItem = (file: DocumentText, index: number) =>
  itemOf(ITEM + file.id, file.name, [{ id: `${ITEM}${index + 1}`, text: readingState(file) }]);
