/**
 * A card that proposes a setup is held against the installed curriculum before the teacher sees it: what the model made
 * up is taken off, and the titles on the card are the curriculum's own. Null drops the card from the answer.
 */
import { hasCurriculum, type SubjectMap } from "../exam/curriculum.ts";
import { findByName, gradeChapters, pickChapters } from "../exam/prefill.ts";
import { TEACH_PREFILL_FIELDS } from "../teach/setup.ts";
import { isQuizInRange } from "../teach/setup-rules.ts";
import type { ActionCard } from "./action-card.ts";

export type PrefillCard = Extract<ActionCard, { command: "prefill_setup" }>;
export type ExamPrefillCard = Extract<PrefillCard, { kind: "exam" }>;
export type TeachPrefillCard = Exclude<PrefillCard, ExamPrefillCard>;

/** A grade of two subjects has two chapters of each number, so ten numbers may pick more than a card can name. */
const MAX_CARD_CHAPTERS = 10;

export function normalizeExamPrefill(card: ExamPrefillCard, subjects: SubjectMap): ExamPrefillCard | null {
  if (!hasCurriculum(card.prefill, subjects)) return null;
  const { chuong, chuongTen, ...rest } = card.prefill;
  const all = gradeChapters(subjects.get(rest.mon), rest);
  const picked = pickChapters(all, card.prefill);

  const { chapters: _proposed, ...head } = card;
  if (picked.length === 0) return { ...head, prefill: rest };
  const numbers = chuong?.filter((number) => pickChapters(all, { chuong: [number] }).length > 0);
  const names = all.filter(({ index }) => picked.includes(index)).map(({ name }) => name);
  return {
    ...head,
    prefill: { ...rest, ...(numbers ? { chuong: numbers } : { chuongTen }) },
    chapters: names.slice(0, MAX_CARD_CHAPTERS),
  };
}

export function normalizeTeachPrefill(card: TeachPrefillCard, subjects: SubjectMap): TeachPrefillCard | null {
  if (!hasCurriculum(card.prefill, subjects)) return null;
  const { chuong, chuongTen, chuDe, chuDeTen, quiz, ...rest } = card.prefill;
  const all = gradeChapters(subjects.get(rest.mon), rest);
  const [picked] = pickChapters(all, chuong ? { chuong: [chuong] } : { chuongTen });
  const chapter = all.find(({ index }) => index === picked);
  const topics = chapter?.topics ?? [];
  const topic = chuDe ? topics.find(({ index }) => index === chuDe) : findByName(topics, chuDeTen);

  const { scope: _scope, names: _names, ...head } = card;
  const prefill = {
    ...rest,
    ...(chapter && (chuong ? { chuong } : { chuongTen })),
    ...(topic && (chuDe ? { chuDe } : { chuDeTen })),
    ...(quiz && isQuizInRange(quiz) && { quiz }),
  };
  if (!chapter || !topic) return { ...head, prefill };
  const scope = { chuong: chapter.index, chuDe: topic.index };
  return { ...head, prefill, scope, names: { chuong: chapter.name, chuDe: topic.name } };
}

/** The fields that the editor of the new plan or deck marks as filled by the assistant. */
export function teachPrefillFields({ prefill, scope }: Pick<TeachPrefillCard, "prefill" | "scope">) {
  const filled = { ...prefill, chuong: scope, chuDe: scope };
  return TEACH_PREFILL_FIELDS.filter((field) => filled[field]);
}
