/*
 * Runs the export checks on small exams whose documents come from the real builders, so the
 * builders and the proofreading are tested against each other. A test may damage the finished
 * documents before they are checked, while the question bank stays as it was. Results are often
 * compared by position, so these tests depend on the order in which the checks are returned.
 */
import { expect, test } from "vitest";
import type { ExamModel } from "#core/exam/model.ts";
import { choice, essay, withEssays } from "#core/testing/exam.ts";
import { cell, paragraph } from "../nodes.ts";
import { examModel } from "../testing/exam.ts";
import { blockingExportCheck, examExportChecks } from "./checks.ts";
import { type ExamPrintSet, examDocuments } from "./print-set.ts";

const OPTIONS = { soMaDe: 3, xaoCau: true, xaoDapAn: true };

/**
 * `spoil` changes the set in place, after building and before checking; what it returns is
 * ignored.
 */
function checksOf(model: ExamModel, spoil = (_: ExamPrintSet): unknown => null, options = OPTIONS) {
  const set = examDocuments(model, options);
  spoil(set);
  return examExportChecks(model, options, set);
}
const results = (model: ExamModel) => checksOf(model).map(({ result }) => result);

const bank = [choice("q1", { deBai: "Một?" }), choice("q2", { deBai: "Hai?" }), choice("q3", { dapAn: null })];
const exam = (layout: 1 | 2 = 2) => examModel([...bank, essay("q4", { diem: 300 })], layout, withEssays(1));

test.each([1, 2] as const)("a sound set of layout %i passes, also with a question that has no answer yet", (layout) => {
  expect(results(exam(layout))).toEqual(["pass", "pass", "pass", "warn", "pass", "info"]);
  // The questions add up to a hundredth of a point less than the scale, which warns but does not
  // stop the export.
  expect(checksOf(exam(layout))[3]).toMatchObject({ diff: -1 });
  expect(blockingExportCheck(checksOf(exam(layout)))).toBeNull();
});

test("an exam without questions has little to check", () =>
  expect(results(examModel([]))).toEqual(["na", "na", "pass", "na", "na", "info"]));

/**
 * The paper with code 102, between two sound ones, so a failure must name that code alone.
 */
const second = (set: ExamPrintSet) => set.codes[1]!.blocks;

// In the key, row 1 is the first question and cell 2 belongs to code 102, since cell 0 is the
// row's label.
test.each<[string, string, (set: ExamPrintSet) => unknown]>([
  ["a lost essay", "codes_complete", (set) => second(set).splice(-3, 1)],
  [
    "options in another order",
    "answers_match",
    (set) => second(set).map((b) => b.t === "options" && b.items.reverse()),
  ],
  [
    "a key that names no option",
    "answers_match",
    (set) => set.teacher[0]!.blocks.find((block) => block.t === "table")!.rows[1]!.cells.splice(2, 1, cell(["E"])),
  ],
  ["a marking guide", "no_answers", (set) => second(set).push(paragraph(["guide"], "x"))],
  ["an outcome's code", "no_answers", (set) => second(set).push(paragraph([], "(tudo.f1.1)"))],
])("%s in one paper stops the export", (_, code, spoil) => {
  const checks = checksOf(exam(), spoil);
  expect(blockingExportCheck(checks)).toBe(code);
  expect(checks.find((check) => check.code === code)).toMatchObject({ result: "block", codes: [[102]] });
});

test.each([
  [23, "pass"],
  [24, "block"],
])("a guide of %i characters that stands in its question: %s", (length, result) => {
  // The guide is also the question's text, so its length alone decides.
  const text = "a".repeat(length);
  expect(results(examModel([essay("q1", { deBai: text, huongDanCham: text })]))[2]).toBe(result);
});

test("without shuffling one column answers for all codes, which are reported as the same", () => {
  // Nine units are three codes times three choice questions.
  const checks = checksOf(exam(), undefined, { soMaDe: 3, xaoCau: false, xaoDapAn: false });
  expect([checks[1], checks[4]]).toMatchObject([
    { result: "pass", units: 9 },
    { result: "warn", codes: [[101, 102, 103]] },
  ]);
});
