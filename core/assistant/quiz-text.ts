/** A question of an answer in words alone, with its options and its key. */
import type { QuizItem } from "./blocks.ts";

export const QUIZ_LETTERS = "ABCD";

export const quizText = ({ cauHoi, phuongAn, dapAn, giaiThich }: QuizItem, number: number) =>
  [
    `Câu ${number}: ${cauHoi}`,
    ...phuongAn.map((option, index) => `${QUIZ_LETTERS[index]}. ${option}`),
    `Đáp án: ${QUIZ_LETTERS[dapAn]}. ${giaiThich}`,
  ].join("\n");
