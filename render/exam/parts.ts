/** What the papers and the teacher's documents both say of an exam's two parts, in the same words. */
import type { ExamModel } from "#core/exam/model.ts";
import { equalShare, formatPoints } from "#core/exam/points.ts";
import { choiceQuestions } from "#core/exam/questions.ts";
import { br, paragraph, textToInlines } from "../nodes.ts";

/** The essays are the first part of an exam that has nothing else. */
export const partNumerals = ({ questions }: ExamModel) => ({
  tn: "I",
  tl: choiceQuestions(questions).length > 0 ? "II" : "I",
});

export const pointsNote = (hundredths: number) => `(${formatPoints(hundredths)} điểm)`;

/** What one multiple-choice question is worth, as it is printed. */
export const shareText = ({ setup, questions }: ExamModel) =>
  formatPoints(equalShare(setup.diemTN, choiceQuestions(questions).length)?.each ?? 0);

/** Several lines, of which the first begins as no sentence does: indented, with a keyword or a tag, or as an assignment. */
const BEGINS_AS_CODE = /^(?:[ \t#<]|[a-z_]+[ (.:[]|\w+ ?=).*\n/;

/** Code begins under the question's label: beside it, the first line would seem indented against the others. */
export const stemInlines = (stem: string) => [...(BEGINS_AS_CODE.test(stem) ? [br] : []), ...textToInlines(stem)];

export const section = (text: string) => paragraph(["section"], text);
export const note = (text: string) => paragraph(["note"], text);

export const choiceSection = (model: ExamModel) =>
  section(`PHẦN ${partNumerals(model).tn}. TRẮC NGHIỆM NHIỀU PHƯƠNG ÁN LỰA CHỌN ${pointsNote(model.setup.diemTN)}`);

export const essaySection = (model: ExamModel, numeral = partNumerals(model).tl) =>
  section(`PHẦN ${numeral}. TỰ LUẬN ${pointsNote(model.setup.diemTL)}`);
