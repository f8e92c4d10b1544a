/** Made-up answers to what the application itself asks: summaries of a document, a project's memory, the text of a box. */
import type { ContextItem } from "#core/assistant/context.ts";
import type { ChatInput } from "#core/assistant/input.ts";
import { clip, DEMO_MARK } from "../problems/pose.ts";

/**
 * Picks a fixed or assembled answer by the id prefixes of the context items first, then by phrases
 * in the message. The result is a list of lines, or undefined when nothing matches, and chatText
 * then falls through to the ordinary writer.
 */
const textOf = ({ facts }: ContextItem) => facts.map(({ text }) => text).join(" ");

function analysis(sections: ContextItem[]) {
  const labels = sections.slice(0, 3).map(({ label }) => label);
  // The keywords are the label cut at each ". ", so "1. Tập hợp" gives "1" and "Tập hợp".
  const muc = sections.map((item) => ({
    ma: item.id,
    tomTat: `${DEMO_MARK} ${clip(textOf(item), 200)}`,
    tuKhoa: item.label.split(". "),
  }));
  // One array element holds the whole JSON, so joining the lines leaves it intact.
  return [JSON.stringify({ tongQuan: `${DEMO_MARK} Tài liệu mở đầu bằng các phần: ${labels.join("; ")}.`, muc })];
}

const memory = (conversations: ContextItem[]) => [
  "**Bối cảnh**",
  `- ${DEMO_MARK} Bộ nhớ này chỉ liệt kê các đoạn chat, không do AI viết.`,
  "",
  "**Đang làm**",
  ...conversations.map(({ label }) => `- ${label}`),
];

const INSTRUCTIONS = [
  `- ${DEMO_MARK} Người học là học sinh lớp 10, học lực trung bình khá.`,
  "- Viết ngắn gọn, mỗi khái niệm kèm một ví dụ gần gũi.",
  "- Theo Chương trình giáo dục phổ thông 2018.",
];
const SCHEDULE = [`${DEMO_MARK} Soạn 5 câu trắc nghiệm ôn lại bài của tuần này, kèm đáp án và giải thích ngắn.`];

export function chore({ message, context }: ChatInput) {
  const items = (prefix: string) => context.filter(({ id }) => id.startsWith(prefix));
  if (items("muc.").length > 0) return analysis(items("muc."));
  // Only the first draft is echoed, fact by fact; later ones are ignored.
  const [draft] = items("ban_nhap");
  if (draft) return [DEMO_MARK, ...draft.facts.map(({ text }) => text)];
  if (message.startsWith("Thầy cô đang viết hướng dẫn")) return INSTRUCTIONS;
  if (message.startsWith("Thầy cô đang viết yêu cầu")) return SCHEDULE;
  return message.includes("bộ nhớ của dự án") ? memory([...items("chat."), ...items("project.")]) : undefined;
}
