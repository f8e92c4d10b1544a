/**
 * What the requests to all AI skills for lesson plans and slide decks have in common. The main process sends them to
 * the backend service, or writes them out as text for a local AI tool.
 */
import { z } from "zod";
import { SkillText } from "../ai/skill-text.ts";
import { Subject } from "../base/subjects.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Grade, MAX_NOTE_LENGTH } from "../exam/setup.ts";
import { SUBJECT_NAME_MAX, TEN_BAI_MAX } from "./setup.ts";

/** The skills that work on lesson plans and on the content of decks, apart from those that design slides. */
export const TEACH_PART_SKILLS = [
  "k12.lesson.body",
  "k12.lesson.review",
  "k12.slide.knowledge",
  "k12.slide.practice",
] as const;

/**
 * Begins the last line of a request's text. Compact JSON follows on the same line: the skill's frame, which repeats the
 * figures that the answer must keep to, with its keys in the order of its record.
 */
export const KHUNG_HEADER = "KHUNG (JSON): ";

/** A learning outcome by its place in the request, from Y1 on; the AI never writes the code itself. */
export const YccdRef = z.string().regex(/^Y[1-9]\d?$/);
export type YccdRef = z.infer<typeof YccdRef>;

/** References to all learning outcomes of a request, in their order. */
export const YccdRefs = z.array(YccdRef).max(40);

export const TeachSkillBase = z.strictObject({
  mon: Subject,
  monTen: Utf16Text(1, SUBJECT_NAME_MAX),
  lop: Grade,
  chuong: SkillText(200),
  chuDe: SkillText(200),
  /** The topic's name when the teacher named no lesson. */
  tenBai: SkillText(TEN_BAI_MAX),
  /** The learning outcomes of the topic. */
  yccd: z.array(z.strictObject({ id: YccdRef, text: SkillText(2000) })).max(40),
  /** The teacher's note; an outline of the project's documents may follow in it. */
  ghiChu: Utf16Text(0, MAX_NOTE_LENGTH),
});
export type TeachSkillBase = z.infer<typeof TeachSkillBase>;

/** A list of `min` to `max` texts of the AI, each of at most `length` UTF-16 units. */
export const SkillTextList = (min: number, max: number, length: number) => z.array(SkillText(length)).min(min).max(max);

/** Stands for the chapter where the teacher wrote the topic. */
export const CUSTOM_CHAPTER_TEXT =
  "Bài tuỳ biến: giáo viên tự nêu bài cần soạn trong ghi chú, không chọn chương trong chương trình";

const SlideCount = z.int().min(1).max(24);
/** How many slides are wanted, from `min` to `max`. */
export const SlideRange = z.strictObject({ min: SlideCount, max: SlideCount });
export type SlideRange = z.infer<typeof SlideRange>;
