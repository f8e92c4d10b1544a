/** What an action card says, and where it is offered. */
import type { ActionCard } from "#core/assistant/action-card.ts";
import type { ExamPrefillCard, TeachPrefillCard } from "#core/assistant/prefill-card.ts";
import { subjectName } from "#core/base/subjects.ts";
import { prefillLabels } from "../../texts/assistant-texts.ts";
import { cardCommandLabels, levelLabels, screenLabels } from "../../texts/labels.ts";
import type { ScreenContext } from "../store.ts";

/** No command turns a project's AI off, so that card is never shown. */
export type RunnableCard = Exclude<ActionCard, { command: "set_project_ai_off" }>;

export const cardAllowed = (card: ActionCard, screen: ScreenContext | null): card is RunnableCard =>
  card.command !== "set_project_ai_off" && (screen?.commands.includes(card.command) ?? false);

export function cardTitle(card: RunnableCard) {
  if (card.command !== "prefill_setup") return cardCommandLabels[card.command];
  // Without a chapter there is nothing to write yet.
  return card.kind === "exam" && !chapterPart(card) ? "Mở thiết lập" : prefillLabels[card.kind];
}

export const cardButtonLabel = (card: RunnableCard) => (card.command === "open_screen" ? "Mở" : cardTitle(card));

export function cardMeta(card: RunnableCard) {
  if (card.command === "open_screen") return screenLabels[card.target];
  if (card.command === "create_project") return `${levelLabels[card.level]} · ${card.name}`;
  const subject = `${subjectName(card.prefill.mon, card.prefill.lop)} ${card.prefill.lop}`;
  return [subject, ...(card.kind === "exam" ? examParts(card) : teachParts(card))].filter(Boolean).join(" · ");
}

const chapterPart = ({ chapters, prefill: { chuong, chuongTen } }: ExamPrefillCard) =>
  chapters?.join("; ") ?? (chuong ? `Chương ${chuong.join(", ")}` : chuongTen);

const examParts = (card: ExamPrefillCard) => [
  chapterPart(card) ?? "chưa có chương",
  card.prefill.thoiGian && `${card.prefill.thoiGian} phút`,
  card.prefill.soMaDe && `${card.prefill.soMaDe} mã đề`,
];

const teachParts = ({ names, prefill: { chuong, chuongTen, chuDe, chuDeTen, tenBai, quiz } }: TeachPrefillCard) => [
  names?.chuong ?? (chuong ? `Chương ${chuong}` : chuongTen),
  names?.chuDe ?? (chuDe ? `Chủ đề ${chuDe}` : chuDeTen),
  tenBai && `Tên bài: ${tenBai}`,
  quiz && `${Object.values(quiz).reduce((sum, count) => sum + count, 0)} câu quiz`,
];
