/** Cuts a setup into requests that are small enough for one call of the AI each. */
import type { ModelTier } from "../ai/skills.ts";
import { sum } from "../base/lists.ts";
import { type Subject, subjectName } from "../base/subjects.ts";
import { essayPlan, type Matrix, needsVerification } from "./matrix.ts";
import type { ExamSetup, MatrixRow } from "./setup.ts";
import type { ExamItemsInput } from "./skills.ts";

/** Rows are never split, so a longer row makes a larger part by itself. */
const QUESTIONS_PER_PART = 30;

const CALCULATING_SUBJECTS: readonly Subject[] = ["toan", "vatly", "hoahoc"];

export type ExamPart = {
  /** This is part `index` of `of`, counted from 1. */
  index: number;
  of: number;
  /** The matrix keys of `input.rows`, in the same order. */
  rowKeys: string[];
  input: ExamItemsInput;
};

/** What the AI calls a row: R and its place in the whole matrix. */
export const partRowId = (matrix: Matrix, key: string) => `R${matrix.findIndex((row) => row.key === key) + 1}`;

/** No part for a matrix without questions. */
export function splitExamParts(setup: ExamSetup): ExamPart[] {
  const { mon, lop, hinhThuc, thangDiem, matrix } = setup;
  const plan = essayPlan(setup);
  const groups = groupRows(matrix);
  return groups.map((rows, place) => {
    const rowKeys = rows.map(({ key }) => key);
    const input: ExamItemsInput = {
      mon,
      monTen: subjectName(mon, lop),
      lop,
      chuong: setup.chuong.map(({ name }) => name),
      hinhThuc,
      thangDiem,
      doKhoTong: needsVerification(matrix) ? "cao" : "thap",
      phan: { so: place + 1, tren: groups.length },
      rows: rows.map(({ key, chuDe, cau, yccd }) => ({ id: partRowId(matrix, key), chuDe, cau, yccd })),
      essays: plan
        .filter(({ row }) => rowKeys.includes(row))
        .map((essay) => ({ ...essay, row: partRowId(matrix, essay.row) })),
      ghiChu: setup.ghiChu.trim(),
    };
    return { index: place + 1, of: groups.length, rowKeys, input };
  });
}

function groupRows(matrix: Matrix) {
  const questionsOf = (rows: Matrix) => sum(rows.flatMap(({ cau }) => cau));
  const groups: MatrixRow[][] = [];
  for (const row of matrix.filter(({ cau }) => sum(cau) > 0)) {
    const open = groups.at(-1);
    if (open && questionsOf([...open, row]) <= QUESTIONS_PER_PART) open.push(row);
    else groups.push([row]);
  }
  return groups;
}

/** The strong model is paid for where a slip in a calculation would make an answer wrong. */
export const modelTier = (skillId: string, mon: Subject, difficult: boolean): ModelTier =>
  CALCULATING_SUBJECTS.includes(mon) && (difficult || skillId !== "k12.exam.items") ? "strong" : "standard";
