/** Which subjects go with which grade, for the selects of the dialogs for new work and of an exam's setup. */
import { type Subject, subjectName } from "#core/base/subjects.ts";
import type { SubjectInfo } from "#core/exam/curriculum-view.ts";

export const offeredGrades = (subjects: SubjectInfo[]) =>
  [...new Set(subjects.flatMap(({ grades }) => grades))].sort((a, b) => a - b);

const USUAL_GRADE = 10;

/** The wished grade when it is offered, else the usual one, else the first. */
export const usualGrade = (grades: number[], wished: number | undefined) =>
  grades.find((grade) => grade === wished) ?? grades.find((grade) => grade === USUAL_GRADE) ?? grades[0];

export const subjectsOfGrade = (subjects: SubjectInfo[], grade: number) =>
  subjects.filter(({ grades }) => grades.includes(grade)).map(({ code }) => code);

/** The wished subject when the grade has it, else mathematics, else the first. */
export function subjectForGrade(subjects: SubjectInfo[], grade: number, wished: Subject | undefined) {
  const offered = subjectsOfGrade(subjects, grade);
  return offered.find((code) => code === wished) ?? offered.find((code) => code === "toan") ?? offered[0];
}

export const gradeOptions = (grades: number[]) =>
  grades.map((grade) => ({ value: String(grade), label: `Lớp ${grade}` }));

export const subjectOptions = (codes: Subject[], grade: number) =>
  codes.map((code) => ({ value: code, label: subjectName(code, grade) }));
