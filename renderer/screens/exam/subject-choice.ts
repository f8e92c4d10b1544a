/** Which subjects go with which grade, for the selects of the dialog for a new exam and of the setup. */
import { type Subject, subjectName } from "#core/base/subjects.ts";
import type { SubjectInfo } from "#core/exam/curriculum-view.ts";

export const offeredGrades = (subjects: SubjectInfo[]) =>
  [...new Set(subjects.flatMap(({ grades }) => grades))].sort((a, b) => a - b);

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
