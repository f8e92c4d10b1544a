/** A question of an answer in words alone, with its options and its key. */
import type { QuizItem } from "./blocks.ts";

const LETTERS = "ABCD";

export const quizText = ({ cauHoi, phuongAn, dapAn, giaiThich }: QuizItem, number: number) =>
  [
    `Câu ${number}: ${cauHoi}`,
    ...phuongAn.map((option, index) => `${LETTERS[index]}. ${option}`),
    `Đáp án: ${LETTERS[dapAn]}. ${giaiThich}`,
  ].join("\n");
