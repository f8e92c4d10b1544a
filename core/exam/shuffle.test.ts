import { expect, test } from "vitest";
import { choice, essay } from "../testing/exam.ts";
import { codeShuffle, duplicateCodeGroups, orderedChoiceQuestions } from "./shuffle.ts";

test.each([
  [101, [7, 1, 10, 3, 0, 6, 2, 9, 5, 4, 8, 11], "2103 2301 3120 3102 1203 3021 3120 2031 1320 3012 1230 3120"],
  [124, [4, 0, 1, 2, 3], "2301 1023 3021 3120 1302"],
])("code %i is shuffled as on papers already printed", (code, order, options) => {
  const shuffle = codeShuffle(code, order.length);
  expect(shuffle.order).toEqual(order);
  expect(shuffle.options.map((option) => option.join("")).join(" ")).toBe(options);
  expect(codeShuffle(code, order.length, { xaoCau: false, xaoDapAn: true }).options).toEqual(shuffle.options);
  expect(codeShuffle(code, order.length, { xaoCau: true, xaoDapAn: false }).order).toEqual(order);
});

test("the answer letter follows the right option, and is ? for an incomplete question", () => {
  const bank = [
    choice("q1"),
    choice("q2", { dapAn: null }),
    choice("q3", { phuongAn: ["a", "b", " ", "d"] }),
    choice("q4", { dapAn: 4 }),
    choice("q5", { dapAn: 1 }),
    essay("q6"),
  ];
  const key = orderedChoiceQuestions(bank, 124).map(({ q, letter }) => q.id + letter);
  expect(key).toEqual(["q5C", "q1A", "q2?", "q3?", "q4B"]);
});

test("codes that print alike are found", () => {
  expect(duplicateCodeGroups([choice("q1")], { soMaDe: 3, xaoCau: true, xaoDapAn: false })).toEqual([[101, 102, 103]]);
  expect(duplicateCodeGroups([choice("q1"), choice("q2")], { soMaDe: 3, xaoCau: true, xaoDapAn: true })).toEqual([]);
});
