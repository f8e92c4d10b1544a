/** The questions of an exam: the main process stores them, the interface edits them one by one. */
import { z } from "zod";
import { Figure } from "../artifact/figure.ts";
import { isBlank } from "../base/plain-text.ts";
import { MucDo, QuestionId, RowKey } from "../base/subjects.ts";
import { TrimmedLines, Utf16Text } from "../base/utf16-text.ts";
import { Points } from "./setup.ts";

export const MAX_STEM_LENGTH = 4000;
export const MAX_OPTION_LENGTH = 1000;
export const MAX_GUIDE_LENGTH = 8000;

/** The outcome that a question measures; whether its matrix row has it is for the gates to say. */
const OutcomeCode = Utf16Text(1, 80).nullable();

const Option = Utf16Text(0, MAX_OPTION_LENGTH);

/** Names one of the four options of a multiple-choice question, the first being 1. */
export const OptionNumber = z.literal([1, 2, 3, 4]);
export type OptionNumber = z.infer<typeof OptionNumber>;

/** A multiple-choice question. */
export const ChoiceQuestion = z.strictObject({
  id: QuestionId,
  loai: z.literal("tn"),
  row: RowKey,
  mucDo: MucDo,
  yccdMa: OutcomeCode,
  deBai: TrimmedLines(MAX_STEM_LENGTH),
  /** One may be empty after a teacher's edit. */
  phuongAn: z.tuple([Option, Option, Option, Option]),
  /** Null while no option is the right one. */
  dapAn: OptionNumber.nullable(),
  hinh: Figure.nullable(),
});
export type ChoiceQuestion = z.infer<typeof ChoiceQuestion>;

export const EssayQuestion = z.strictObject({
  id: QuestionId,
  loai: z.literal("tl"),
  row: RowKey,
  mucDo: MucDo,
  yccdMa: OutcomeCode,
  deBai: TrimmedLines(MAX_STEM_LENGTH),
  /** The marking guide. */
  huongDanCham: TrimmedLines(MAX_GUIDE_LENGTH),
  diem: Points.refine((points) => points > 0, "điểm phải lớn hơn 0"),
  hinh: Figure.nullable(),
});
export type EssayQuestion = z.infer<typeof EssayQuestion>;

export const ExamQuestion = z.discriminatedUnion("loai", [ChoiceQuestion, EssayQuestion]);
export type ExamQuestion = z.infer<typeof ExamQuestion>;

export const choiceQuestions = (questions: readonly ExamQuestion[]) => questions.filter((q) => q.loai === "tn");
export const essayQuestions = (questions: readonly ExamQuestion[]) => questions.filter((q) => q.loai === "tl");

/** A teacher's edit left it without an answer, or with an empty option. */
export const isIncompleteChoice = (question: ExamQuestion) =>
  question.loai === "tn" && (question.dapAn === null || question.phuongAn.some(isBlank));
