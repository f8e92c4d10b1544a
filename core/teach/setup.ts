/**
 * What a lesson plan or a slide deck is about: the topic, the lesson and the teacher's wishes. The teacher chooses it
 * when creating the artifact and on the setup step of its editor, the assistant may propose it, and the AI jobs work
 * from it.
 */
import { z } from "zod";
import { Subject, subjectName, YCCD_CODE_PATTERN } from "../base/subjects.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Uuid } from "../base/values.ts";
import { ChapterIndex, Grade, HeaderField, MAX_NOTE_LENGTH } from "../exam/setup.ts";

/** The longest name of a lesson. */
export const TEN_BAI_MAX = 120;
/** The longest subject name of the teacher's own. */
export const SUBJECT_NAME_MAX = 60;
/** A plan or deck covers one lesson period. */
export const LESSON_MINUTES = 45;

/** A topic of the curriculum package: chapter number and topic number (c3t2). */
export const TOPIC_KEY_PATTERN = /^c[1-9]\d?t[1-9]\d?$/;

/** Bounds of the total of a deck's quiz counts; `QUIZ_MAX` also bounds the count of one level. */
export const QUIZ_TOTAL_MIN = 3;
export const QUIZ_MAX = 10;

const QuizCount = z.int().min(0).max(QUIZ_MAX);

/** Quick-quiz questions of a deck by cognitive level. The record does not bound the total: whoever checks a setup does. */
export const QuizCounts = z.tuple([QuizCount, QuizCount, QuizCount, QuizCount]);
export type QuizCounts = z.infer<typeof QuizCounts>;

export const DEFAULT_QUIZ: Readonly<QuizCounts> = [3, 3, 2, 0];

/** Allocations to pick with one click. */
export const QUIZ_PRESETS: readonly { total: number; quiz: Readonly<QuizCounts> }[] = [
  { total: 6, quiz: [3, 2, 1, 0] },
  { total: 8, quiz: [3, 3, 2, 0] },
  { total: 10, quiz: [3, 4, 2, 1] },
];

/** The place of a topic in its chapter. */
export const TopicIndex = z.int().min(1).max(99);
export type TopicIndex = z.infer<typeof TopicIndex>;

/** Printed at the head of the lesson plan; never sent to the AI. */
export const TeachHeader = z.strictObject({
  truong: HeaderField,
  /** The subject group. */
  to: HeaderField,
  giaoVien: HeaderField,
});
export type TeachHeader = z.infer<typeof TeachHeader>;

export const TeachChapter = z.strictObject({ index: ChapterIndex, name: TrimmedText(200) });
export type TeachChapter = z.infer<typeof TeachChapter>;

export const TeachTopic = z.strictObject({
  index: TopicIndex,
  key: z.string().regex(TOPIC_KEY_PATTERN),
  name: TrimmedText(200),
  /** The learning outcomes that the curriculum requires of the topic, in its order. */
  yccd: z.array(z.strictObject({ ma: z.string().regex(YCCD_CODE_PATTERN), text: TrimmedText(2000) })).max(40),
});
export type TeachTopic = z.infer<typeof TeachTopic>;

export const TeachSetup = z.strictObject({
  mon: Subject,
  lop: Grade,
  chuong: TeachChapter,
  chuDe: TeachTopic,
  /** The lesson taught in the period; may be empty. */
  tenBai: Utf16Text(0, TEN_BAI_MAX),
  header: TeachHeader,
  /** The teacher's note, which the AI gets word for word. */
  ghiChu: Utf16Text(0, MAX_NOTE_LENGTH),
  /** The teacher wrote the topic instead of choosing one of the curriculum. */
  tuyBien: z.literal(true).optional(),
  /** The teacher's own name for the subject, where it differs from the usual one. */
  monTen: TrimmedText(SUBJECT_NAME_MAX).optional(),
});
export type TeachSetup = z.infer<typeof TeachSetup>;

export const TEACH_SETUP_FIELDS = TeachSetup.keyof().options;

export const DeckSetup = z.strictObject({
  ...TeachSetup.shape,
  quiz: QuizCounts,
  /** The uploaded PowerPoint template whose look the deck takes; null: the AI makes the look. */
  mauId: Uuid.nullable(),
});
export type DeckSetup = z.infer<typeof DeckSetup>;

export const lessonSubjectName = (setup: Pick<TeachSetup, "mon" | "monTen" | "lop">) =>
  setup.monTen ?? subjectName(setup.mon, setup.lop);

/** The setup fields that the assistant may fill in; an artifact's model lists those that it did. */
export const TEACH_PREFILL_FIELDS = ["mon", "lop", "chuong", "chuDe", "tenBai", "quiz"] as const;
export const TeachPrefillField = z.enum(TEACH_PREFILL_FIELDS);
export type TeachPrefillField = z.infer<typeof TeachPrefillField>;
export const PrefilledFields = z.array(TeachPrefillField).max(TEACH_PREFILL_FIELDS.length);

/** The setup that a card of the assistant proposes, with chapter and topic by number, by name or both. */
export const TeachPrefill = z.strictObject({
  mon: Subject,
  lop: Grade,
  chuong: ChapterIndex.optional(),
  chuongTen: TrimmedText(120).optional(),
  chuDe: TopicIndex.optional(),
  chuDeTen: TrimmedText(120).optional(),
  tenBai: TrimmedText(TEN_BAI_MAX).optional(),
  quiz: QuizCounts.optional(),
});
export type TeachPrefill = z.infer<typeof TeachPrefill>;

/** A topic of the curriculum package, chosen for a new lesson plan or deck. */
export const PackScope = z.strictObject({ mon: Subject, lop: Grade, chuong: ChapterIndex, chuDe: TopicIndex });
export type PackScope = z.infer<typeof PackScope>;

/** A topic in the teacher's own words. */
export const CustomScope = z.strictObject({
  tuyBien: z.literal(true),
  mon: Subject,
  monTen: TrimmedText(SUBJECT_NAME_MAX).optional(),
  lop: Grade,
  chuDe: TrimmedText(200),
});
export type CustomScope = z.infer<typeof CustomScope>;
