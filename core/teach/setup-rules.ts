/** What the setups of lesson plans and decks share: how they begin, what they are called, and what the AI is told. */
import { exportFileName, type FileNameFacts } from "../artifact/file-name.ts";
import { sum } from "../base/lists.ts";
import { firstCodePoints, foldAccents, isBlank, truncateText } from "../base/plain-text.ts";
import { SUBJECT_NAMES, subjectName } from "../base/subjects.ts";
import { type SubjectFile, topicKey } from "../exam/curriculum.ts";
import { gradeChapters } from "../exam/prefill.ts";
import { headerSchool } from "../exam/setup-rules.ts";
import type { TeachKind } from "./kinds.ts";
import {
  type CustomScope,
  DEFAULT_QUIZ,
  type DeckSetup,
  lessonSubjectName,
  type PackScope,
  QUIZ_MAX,
  QUIZ_TOTAL_MIN,
  type QuizCounts,
  TEN_BAI_MAX,
  type TeachSetup,
} from "./setup.ts";
import { CUSTOM_CHAPTER_TEXT, type TeachSkillBase, YccdRef } from "./skill-base.ts";

const CUSTOM_CHAPTER_NAME = "Tuỳ biến";
const TITLE_PREFIXES: Record<TeachKind, string> = { lesson: "Giáo án", deck: "Slide" };
const FILE_PREFIXES: Record<TeachKind, string> = { lesson: "giao-an", deck: "slide" };
const MAX_TITLE_CODE_POINTS = 200;

type NewLesson = { tenBai?: string; truong: string };

/** A topic may have a longer name than a lesson may. */
const asLessonName = (name: string) => truncateText(name, TEN_BAI_MAX).trim();

const newLessonFields = (topic: string, { tenBai, truong }: NewLesson) => ({
  tenBai: asLessonName(tenBai?.trim() || topic),
  header: { truong: headerSchool(truong), to: "", giaoVien: "" },
  ghiChu: "",
});

/** For a topic in the teacher's own words, which has no learning outcomes. */
export function customLessonScope({ scope, ...lesson }: NewLesson & { scope: CustomScope }): TeachSetup {
  const topic = scope.chuDe.trim();
  const monTen = scope.monTen?.trim();
  const usualNames = [SUBJECT_NAMES[scope.mon], subjectName(scope.mon, scope.lop)].map(foldAccents);
  return {
    mon: scope.mon,
    lop: scope.lop,
    chuong: { index: 1, name: CUSTOM_CHAPTER_NAME },
    chuDe: { index: 1, key: topicKey(1, 1), name: topic, yccd: [] },
    ...newLessonFields(topic, lesson),
    tuyBien: true,
    ...(monTen && !usualNames.includes(foldAccents(monTen)) && { monTen }),
  };
}

/** Null when the curriculum has no such topic. */
export function curriculumLessonScope(
  choice: NewLesson & { subject?: SubjectFile; scope: PackScope },
): TeachSetup | null {
  const { subject, scope } = choice;
  const chapter = gradeChapters(subject, scope).find(({ index }) => index === scope.chuong);
  const topic = chapter?.topics.find(({ index }) => index === scope.chuDe);
  if (!chapter || !topic) return null;
  return {
    mon: scope.mon,
    lop: scope.lop,
    chuong: { index: chapter.index, name: chapter.name },
    chuDe: { index: topic.index, key: topic.key, name: topic.name, yccd: topic.yccd.map((item) => ({ ...item })) },
    ...newLessonFields(topic.name, choice),
  };
}

export const withQuizPreset = (setup: TeachSetup, quiz: Readonly<QuizCounts> = DEFAULT_QUIZ): DeckSetup => ({
  ...setup,
  quiz: [...quiz],
  mauId: null,
});

export const lessonNameOf = (setup: TeachSetup) => setup.tenBai.trim() || setup.chuDe.name;

export const teachTitle = (kind: TeachKind, setup: TeachSetup) =>
  firstCodePoints(`${TITLE_PREFIXES[kind]} · ${lessonNameOf(setup)}`, MAX_TITLE_CODE_POINTS);

/** For a project that is created together with its plan or deck. */
export const teachSetupTitle = (setup: Pick<TeachSetup, "mon" | "monTen" | "lop" | "chuDe">) =>
  firstCodePoints(`${lessonSubjectName(setup)} ${setup.lop} · ${setup.chuDe.name}`, MAX_TITLE_CODE_POINTS);

export const teachExportFileName = (facts: FileNameFacts & { kind: TeachKind }) =>
  exportFileName(FILE_PREFIXES[facts.kind], facts);

/** The AI knows learning outcomes by their place, as Y1, Y2, …: it cannot misspell a code that it never sees. */
export const teachAiInput = (setup: TeachSetup): TeachSkillBase => ({
  mon: setup.mon,
  monTen: lessonSubjectName(setup),
  lop: setup.lop,
  chuong: setup.tuyBien ? CUSTOM_CHAPTER_TEXT : setup.chuong.name,
  chuDe: setup.chuDe.name,
  tenBai: asLessonName(lessonNameOf(setup)),
  yccd: setup.chuDe.yccd.map(({ text }, place) => ({ id: `Y${place + 1}`, text })),
  ghiChu: setup.ghiChu,
});

/** The code of the learning outcome that the AI refers to, if the topic has it. */
export const yccdCodeOf = (setup: TeachSetup, reference: string) =>
  (YccdRef.safeParse(reference).success && setup.chuDe.yccd[Number(reference.slice(1)) - 1]?.ma) || null;

export const quizTotal = (quiz: Readonly<QuizCounts>) => sum(quiz);

export const isQuizInRange = (quiz: Readonly<QuizCounts>) =>
  quizTotal(quiz) >= QUIZ_TOTAL_MIN && quizTotal(quiz) <= QUIZ_MAX;

const PROBLEM_FIELDS = { ten_bai: "setup.tenBai", quiz: "setup.quiz" } as const;
export type TeachSetupProblem = keyof typeof PROBLEM_FIELDS;

/** The field that a refusal names. */
export const teachProblemField = (problem: TeachSetupProblem) => PROBLEM_FIELDS[problem];

/** What keeps a plan or deck from being generated. */
export function teachSetupProblems(setup: TeachSetup | DeckSetup) {
  const problems: TeachSetupProblem[] = [];
  if (isBlank(setup.tenBai)) problems.push("ten_bai");
  if ("quiz" in setup && !isQuizInRange(setup.quiz)) problems.push("quiz");
  return problems;
}
