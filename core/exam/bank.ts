/** Holds the questions that the AI wrote against the matrix, and joins the parts into the exam's bank. */
import { normalizeFigure } from "../artifact/figures/normalize.ts";
import type { CellShortfall } from "../artifact/record.ts";
import { normalizeWithin } from "../base/plain-text.ts";
import { MUC_DO_LEVELS } from "../base/subjects.ts";
import { type Cell, cellCount, isInCell } from "./matrix.ts";
import type { ExamPart } from "./parts.ts";
import {
  type ChoiceQuestion,
  type EssayQuestion,
  type ExamQuestion,
  MAX_GUIDE_LENGTH,
  MAX_OPTION_LENGTH,
  MAX_STEM_LENGTH,
} from "./questions.ts";
import type { ExamSetup, MatrixRow } from "./setup.ts";
import type { ExamItemsOutput } from "./skills.ts";

/** It gets its id when the parts are joined. */
export type CheckedQuestion = Omit<ChoiceQuestion, "id"> | Omit<EssayQuestion, "id">;

export type BankCheck =
  | {
      ok: true;
      questions: CheckedQuestion[];
      /** The places, from 0, of the questions whose figure could not be drawn. */
      droppedFigures: number[];
    }
  | { ok: false; reason: "rows" | "cells" | "essays"; cells: CellShortfall[] };

type CountedRow = Pick<MatrixRow, "key" | "cau">;

export const cleanStem = (text: string) => normalizeWithin(text, MAX_STEM_LENGTH);
export const cleanGuide = (text: string) => normalizeWithin(text, MAX_GUIDE_LENGTH);
export const cleanOptions = (options: ChoiceQuestion["phuongAn"]) =>
  options.map((option) => normalizeWithin(option, MAX_OPTION_LENGTH)) as ChoiceQuestion["phuongAn"];

/** The cells of these rows that hold another number of `items` than they need. */
export const differingCells = (
  rows: readonly CountedRow[],
  needOf: (cell: Cell, row: CountedRow) => number,
  items: readonly Cell[],
): CellShortfall[] =>
  rows
    .flatMap((row) =>
      MUC_DO_LEVELS.map((mucDo) => {
        const cell = { row: row.key, mucDo };
        return { ...cell, need: needOf(cell, row), have: items.filter(isInCell(cell)).length };
      }),
    )
    .filter(({ need, have }) => need !== have);

/** A cell counts questions of both kinds. */
export const cellShortfalls = ({ matrix }: { matrix: readonly CountedRow[] }, questions: readonly Cell[]) =>
  differingCells(matrix, ({ mucDo }, row) => cellCount(row, mucDo), questions);

/** Accepts only an answer that fills its part exactly, with essays in the planned cells. */
export function checkQuestionBank({ input, rowKeys }: ExamPart, answer: ExamItemsOutput): BankCheck {
  const keys = new Map(input.rows.map(({ id }, place) => [id, rowKeys[place]!]));
  if (!answer.questions.every(({ row }) => keys.has(row))) return { ok: false, reason: "rows", cells: [] };

  const keyed = <Item extends Cell>(item: Item) => ({ ...item, row: keys.get(item.row)! });
  const matrix = input.rows.map(({ id, cau }) => ({ key: keys.get(id)!, cau }));
  const written = answer.questions.map(keyed);
  const cells = cellShortfalls({ matrix }, written);
  if (cells.length > 0) return { ok: false, reason: "cells", cells };

  const plan = input.essays.map(keyed);
  const essays = written.filter(({ loai }) => loai === "tl");
  const misplaced = differingCells(matrix, (cell) => plan.filter(isInCell(cell)).length, essays);
  if (misplaced.length > 0) return { ok: false, reason: "essays", cells: misplaced };

  const takePoints = (cell: Cell) => plan.splice(plan.findIndex(isInCell(cell)), 1)[0]!.diem;
  const questions = written.map((question): CheckedQuestion => {
    const clean = {
      yccdMa: question.yccdMa?.trim() || null,
      deBai: cleanStem(question.deBai),
      hinh: normalizeFigure(question.hinh),
    };
    return question.loai === "tn"
      ? { ...question, ...clean, phuongAn: cleanOptions(question.phuongAn) }
      : { ...question, ...clean, huongDanCham: cleanGuide(question.huongDanCham), diem: takePoints(question) };
  });
  const droppedFigures = written.flatMap(({ hinh = null }, place) =>
    hinh !== null && !questions[place]!.hinh ? [place] : [],
  );
  return { ok: true, questions, droppedFigures };
}

/** Multiple-choice questions by row and from easy to hard, then the essays from hard to easy; else as they came. */
export function orderQuestions({ matrix }: ExamSetup, banks: readonly (readonly CheckedQuestion[])[]): ExamQuestion[] {
  const places = new Map(matrix.map(({ key }, place) => [key, place]));
  const placeOf = ({ row }: Cell) => places.get(row) ?? matrix.length;
  const { tn = [], tl = [] } = Object.groupBy(banks.flat(), ({ loai }) => loai);
  return [
    ...tn.sort((a, b) => placeOf(a) - placeOf(b) || a.mucDo - b.mucDo),
    ...tl.sort((a, b) => b.mucDo - a.mucDo || placeOf(a) - placeOf(b)),
  ].map((question, place) => ({ id: `q${place + 1}`, ...question }));
}
