/*
 * Follows exam questions from the split of a matrix into parts, through the check of an AI answer
 * against one part, to the order and ids of the joined bank. Answers are parsed by their schema
 * first, so a refusal comes from the check itself. They name a row R2, which the results give back
 * under its matrix key, f2.
 */
import { expect, test } from "vitest";
import { choice, essay, examSetup, matrixOf, withEssays } from "../testing/exam.ts";
import { checkQuestionBank, orderQuestions } from "./bank.ts";
import { splitExamParts } from "./parts.ts";
import { ExamQuestion } from "./questions.ts";
import type { CellCounts } from "./setup.ts";
import { ExamItemsInput, ExamItemsOutput } from "./skills.ts";

// A row keeps the number of its place in the whole matrix, so after an empty second row the third
// is still R3. Thirty questions share a part, 31 (12 + 10 + 9) do not, and a row of 45 stays
// whole.
test.each([
  [[12, 10, 9, 5], "R1 R2, R3 R4"],
  [[15, 0, 15], "R1 R3"],
  [[1, 45, 1], "R1, R2, R3"],
  [[0], ""],
])("rows of %j questions are asked for as %j", (counts, expected) => {
  const parts = splitExamParts(examSetup({ matrix: matrixOf(...counts.map((n): CellCounts => [n, 0, 0, 0])) }));
  const rows = parts.map(({ input }) => ExamItemsInput.parse(input).rows.map(({ id }) => id));
  expect(rows.map((ids) => ids.join(" ")).join(", ")).toBe(expected);
});

/**
 * 301 does not halve evenly, so the two essays get 151 and 150.
 */
const setup = examSetup({ ...withEssays(2), diemTL: 301, matrix: matrixOf([0, 0, 0, 0], [1, 0, 2, 0]) });
const written = { row: "R2", yccdMa: " ", deBai: "Đề" };
const tn = (mucDo: number, change = {}) => ({
  ...written,
  loai: "tn",
  mucDo,
  phuongAn: [..."abcd"],
  dapAn: 1,
  ...change,
});
const tl = (mucDo: number, change = {}) => ({ ...written, loai: "tl", mucDo, huongDanCham: "Giải", ...change });
const check = (...questions: object[]) =>
  checkQuestionBank(splitExamParts(setup)[0]!, ExamItemsOutput.parse({ questions }));

test("an answer that does not fit its part tells where", () => {
  expect(check(tn(1, { row: "R1" }), tl(3), tl(3))).toEqual({ ok: false, reason: "rows", cells: [] });
  expect(check(tn(1), tl(3))).toEqual({
    ok: false,
    reason: "cells",
    cells: [{ row: "f2", mucDo: 3, need: 2, have: 1 }],
  });
  // Each cell has its right total here, so only counting the essays apart shows that one stands at
  // level 1 instead of 3.
  expect(check(tl(1), tn(3), tl(3))).toMatchObject({
    reason: "essays",
    cells: [
      { need: 0, have: 1 },
      { need: 2, have: 1 },
    ],
  });
});

test("a fitting answer becomes a bank that can be stored, even when cleaning lengthens it", () => {
  const long = { deBai: "😀—".repeat(1333), phuongAn: Array(4).fill("a—".repeat(500)), hinh: null };
  const result = check(tl(3, { hinh: "tam giác" }), tn(1, long), tl(3));
  if (!result.ok) throw new Error(result.reason);
  // Places follow the answer, not the final order: the essay at 0 becomes q2.
  expect(result.droppedFigures).toEqual([0]);
  expect(ExamQuestion.array().parse(orderQuestions(setup, [result.questions]))).toMatchObject([
    { id: "q1", loai: "tn", row: "f2", yccdMa: null },
    { id: "q2", diem: 151, hinh: null },
    { id: "q3", diem: 150 },
  ]);
});

// For essays the level outweighs the row, so f2 at level 4 precedes f1 at level 3.
test("choices are ordered by row, essays from the hardest", () => {
  const bank = [
    essay("", { mucDo: 3 }),
    essay("", { row: "f2", mucDo: 4 }),
    choice("", { row: "f2" }),
    choice("", { mucDo: 2 }),
    choice(""),
  ];
  const ordered = orderQuestions(setup, [bank]).map(({ loai, row, mucDo }) => `${loai}.${row}.${mucDo}`);
  expect(ordered.join(" ")).toBe("tn.f1.1 tn.f1.2 tn.f2.1 tl.f2.4 tl.f1.3");
});
