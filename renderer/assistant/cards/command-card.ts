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

export const cardTitle = (card: RunnableCard) =>
  card.command === "prefill_setup" ? prefillLabels[card.kind] : cardCommandLabels[card.command];

export const cardButtonLabel = (card: RunnableCard) => (card.command === "open_screen" ? "Mở" : cardTitle(card));

export function cardMeta(card: RunnableCard) {
  if (card.command === "open_screen") return screenLabels[card.target];
  if (card.command === "create_project") return `${levelLabels[card.level]} · ${card.name}`;
  const subject = `${subjectName(card.prefill.mon, card.prefill.lop)} ${card.prefill.lop}`;
  return [subject, ...(card.kind === "exam" ? examParts(card) : teachParts(card))].filter(Boolean).join(" · ");
}

const examParts = ({ chapters, prefill: { chuong, chuongTen, thoiGian, soMaDe } }: ExamPrefillCard) => [
  chapters?.join("; ") ?? (chuong ? `Chương ${chuong.join(", ")}` : chuongTen),
  thoiGian && `${thoiGian} phút`,
  soMaDe && `${soMaDe} mã đề`,
];

const teachParts = ({ names, prefill: { chuong, chuongTen, chuDe, chuDeTen, tenBai, quiz } }: TeachPrefillCard) => [
  names?.chuong ?? (chuong ? `Chương ${chuong}` : chuongTen),
  names?.chuDe ?? (chuDe ? `Chủ đề ${chuDe}` : chuDeTen),
  tenBai && `Tên bài: ${tenBai}`,
  quiz && `${Object.values(quiz).reduce((sum, count) => sum + count, 0)} câu quiz`,
];
