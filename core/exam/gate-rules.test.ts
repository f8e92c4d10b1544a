/*
 * Runs the exam gates on one sound exam, with parts of the model or of the facts replaced in each
 * case. The report is parsed by its schema and then condensed to a single string: gate results,
 * violation keys, and the two totals that approval depends on. Expected strings therefore also fix
 * the order of the gates and of the violations.
 */
import { expect, test } from "vitest";
import { questionFingerprint } from "../artifact/fingerprint.ts";
import type { GateFacts } from "../artifact/gate-rules.ts";
import { choice, essay, examSetup, matrixOf, withEssays } from "../testing/exam.ts";
import { examGates } from "./gate-rules.ts";
import { GateReport } from "./gates.ts";
import type { ExamModel } from "./model.ts";

const installed = { code: "gdpt2018", version: "2", checksum: "a".repeat(64) };
/**
 * Asks for three questions: one at level 1 and one at level 3 in f1, and one at level 3 in f2. The
 * planned essay belongs in f1 at level 3, where q3 stands.
 */
const setup = examSetup({ ...withEssays(1), matrix: matrixOf([1, 0, 1, 0], [0, 0, 1, 0]) });
const [q1, q2, q3] = [choice("q1"), choice("q2", { row: "f2", mucDo: 3 }), essay("q3", { mucDo: 3, diem: 300 })];
const verify = {
  state: "verified" as const,
  reason: null,
  changes: [{ id: "q1", answer: true, content: false, lyDo: "" }],
};
/**
 * Tied to the fingerprint of q1 as it is here, so the case that sets `dapAn` to 1 no longer
 * matches it and the flag blocks again.
 */
const acks = new Map([["answer_flag:q1", [{ fingerprint: questionFingerprint(q1), ackedAt: "2025-01-05T00:00:00Z" }]]]);
/**
 * Same version with another checksum, which blocks; the case that also changes the version to "1"
 * passes.
 */
const other = { ...installed, checksum: "b".repeat(64) };

// The results of P3, P5, P10, P11 and P12; the violations besides "unapproved"; what blocks and what warns.
test.each<[string, Partial<ExamModel>, Partial<GateFacts<ExamModel>>, string]>([
  ["sound", {}, { approved: true }, "pass pass pass pass pass |  | 0 0"],
  ["empty", { questions: [] }, {}, "pending pending pending pending pass |  | 0 0"],
  ["only essays", { questions: [q3] }, {}, "block broken pending pass pass | cell:f1:1 cell:f2:3 | 3 0"],
  [
    "incomplete and without outcome",
    {
      questions: [choice("q1", { dapAn: null, phuongAn: ["", "", "", ""], yccdMa: null }), { ...q2, yccdMa: "x" }, q3],
    },
    {},
    "pass block pending warn pass | options:q1 range:q1 anchor_missing:q1 anchor_wrong_topic:q2 | 2 2",
  ],
  [
    "essay moved",
    { questions: [q1, choice("q2", { mucDo: 3 }), essay("q3", { row: "f2", mucDo: 3, diem: 300 })] },
    {},
    "warn pass pending pass pass | essay_plan:q3 | 0 1",
  ],
  [
    "essay moved, with other points",
    { questions: [q1, choice("q2", { mucDo: 3 }), essay("q3", { row: "f2", mucDo: 3, diem: 299 })] },
    {},
    "block pass pending pass pass | essay:f1:3 essay:f2:3 essay_points | 3 0",
  ],
  ["flag acknowledged", { verify }, { acks }, "pass acked pending pass pass | answer_flag:q1 | 0 0"],
  [
    "flag acknowledged before an edit",
    { verify, questions: [{ ...q1, dapAn: 1 }, q2, q3] },
    { acks },
    "pass block pending pass pass | answer_flag:q1 | 1 0",
  ],
  ["flag left in an approved version", { verify }, { approved: true }, "pass pass pass pass pass |  | 0 0"],
  ["no stamp", {}, { stamp: [] }, "pass pass pending pass block | stamp | 1 0"],
  ["other content", {}, { stamp: [other] }, "pass pass pending pass block | stamp | 1 0"],
  ["older package", {}, { stamp: [{ ...other, version: "1" }] }, "pass pass pending pass pass |  | 0 0"],
])("gates: %s", (_, change, facts, expected) => {
  const model: ExamModel = { format: 1, setup, questions: [q1, q2, q3], verify: null, prefilled: [], ...change };
  // `facts` is spread last, so a case can override the stamp, the approval or the
  // acknowledgements.
  const report = examGates({ model, stamp: [installed], installed, approved: false, acks: new Map(), ...facts });
  const { rows, violations, blockingOutsideP10, unackedWarnings } = GateReport.parse(report);
  // Rows with a note are gates that do not apply; leaving them out gives the five results named
  // above the table.
  const told = [
    rows.filter(({ note }) => !note).map(({ result }) => result),
    violations.filter(({ gate }) => gate !== "P10").map(({ key }) => key),
    [blockingOutsideP10, unackedWarnings],
  ];
  // An empty list joins to an empty string, hence the two spaces between bars in cases without
  // violations.
  expect(told.map((words) => words.join(" ")).join(" | ")).toBe(expected);
});
