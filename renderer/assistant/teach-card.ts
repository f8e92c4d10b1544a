/** What a card that proposes a lesson plan or a deck hands over to the new work. */
import { MAX_NOTE_LENGTH } from "#core/exam/setup.ts";
import { TEACH_PREFILL_FIELDS, type TeachPrefillField } from "#core/teach/setup.ts";
import type { TeachCard } from "./store.ts";

/** The setup fields that the card fills, in their usual order. */
export function teachPrefillFields({ prefill, scope }: Pick<TeachCard, "prefill" | "scope">): TeachPrefillField[] {
  const filled = { mon: true, lop: true, chuong: scope, chuDe: scope, tenBai: prefill.tenBai, quiz: prefill.quiz };
  return TEACH_PREFILL_FIELDS.filter((field) => filled[field]);
}

/** The teacher's question as the note of the setup; none when nothing readable is left of it. */
export function cleanNote(asked: string) {
  const text = asked.replace(/[^\P{Cc}\t\n]/gu, " ").trim();
  const end = splitsCharacter(text, MAX_NOTE_LENGTH) ? MAX_NOTE_LENGTH - 1 : MAX_NOTE_LENGTH;
  return text.slice(0, end).trim() || undefined;
}

const splitsCharacter = (text: string, index: number) => (text.codePointAt(index - 1) ?? 0) > 0xffff;
