/** What the papers and the teacher's documents both say of an exam's two parts, in the same words. */
import type { ExamModel } from "#core/exam/model.ts";
import { equalShare, formatPoints } from "#core/exam/points.ts";
import { choiceQuestions } from "#core/exam/questions.ts";
import { paragraph } from "../nodes.ts";

/** The essays are the first part of an exam that has nothing else. */
export const partNumerals = ({ questions }: ExamModel) => ({
  tn: "I",
  tl: choiceQuestions(questions).length > 0 ? "II" : "I",
});

export const pointsNote = (hundredths: number) => `(${formatPoints(hundredths)} điểm)`;

/** What one multiple-choice question is worth, as it is printed. */
export const shareText = ({ setup, questions }: ExamModel) =>
  formatPoints(equalShare(setup.diemTN, choiceQuestions(questions).length)?.each ?? 0);

export const section = (text: string) => paragraph(["section"], text);
export const note = (text: string) => paragraph(["note"], text);

export const choiceSection = (model: ExamModel) =>
  section(`PHẦN ${partNumerals(model).tn}. TRẮC NGHIỆM NHIỀU PHƯƠNG ÁN LỰA CHỌN ${pointsNote(model.setup.diemTN)}`);

export const essaySection = (model: ExamModel, numeral = partNumerals(model).tl) =>
  section(`PHẦN ${numeral}. TỰ LUẬN ${pointsNote(model.setup.diemTL)}`);
