/** Judges a version of an exam by its quality gates. */
import { questionFingerprint } from "../artifact/fingerprint.ts";
import {
  type Acks,
  acknowledgement,
  approvalViolations,
  type GateFacts,
  gateRows,
  gateSummary,
  NOT_ACKABLE,
  stampViolations,
} from "../artifact/gate-rules.ts";
import { sum } from "../base/lists.ts";
import { isBlank } from "../base/plain-text.ts";
import { MUC_DO_LEVELS } from "../base/subjects.ts";
import { cellShortfalls, differingCells } from "./bank.ts";
import type { ExamGateCode, GateLevel, GateReport, GateViolation } from "./gates.ts";
import { essayPlan, isInCell } from "./matrix.ts";
import type { ExamModel } from "./model.ts";
import { choiceQuestions, type ExamQuestion, essayQuestions } from "./questions.ts";
import { answerFlags } from "./verification.ts";

/**
 * The default level for a gate's violations; a finding that carries its own level overrides it.
 */
const examGateLevels: Record<ExamGateCode, GateLevel> = {
  P1: "block",
  P2: "warn",
  P3: "block",
  P4: "warn",
  P5: "block",
  P10: "block",
  P11: "warn",
  P12: "block",
};

/** A violation, with only the fields that it sets. */
type Finding = Pick<GateViolation, "key" | "gate" | "kind"> & Partial<GateViolation>;
/**
 * Spread beneath each finding, because the report's schema wants every field present, with null
 * for those that do not apply.
 */
const UNSET = { questionId: null, row: null, mucDo: null, need: null, have: null, detail: null, ...NOT_ACKABLE };

/**
 * Collects the findings of all gates, completes them to violations, derives one row a gate from
 * these, and lets `gateSummary` add up the totals. An exam without questions skips the cell and
 * essay checks, which would otherwise report every cell that asks for something.
 */
export function examGates(facts: GateFacts<ExamModel>): GateReport {
  const { setup, questions } = facts.model;
  const findings: Finding[] = [
    ...(questions.length > 0 ? [...cellViolations(facts.model), ...essayPlanViolations(facts)] : []),
    ...choiceViolations(questions),
    ...flagViolations(facts),
    ...approvalViolations(facts),
    ...anchorViolations(facts),
    ...stampViolations(facts),
  ];
  // The order of the spreads matters: the gate's level comes before the finding, so a moved essay
  // keeps its "warn" although P3 blocks.
  const violations = findings.map((finding) => ({ ...UNSET, level: examGateLevels[finding.gate], ...finding }));

  const flagged = new Set(answerFlags(facts.model).map(({ questionId }) => questionId));
  // P5 judges choice questions and whatever the verification flagged; filtering the questions
  // counts one that is both only once.
  const withAnswerToCheck = questions.filter(({ id, loai }) => loai === "tn" || flagged.has(id));
  // Null leaves a gate pending, while 0 means content that it cannot judge. An exam with only an
  // essay gives P5 0 units, so it is "broken" and counts as blocking.
  const once = (units: number) => (questions.length > 0 ? units : null);
  const row = gateRows(examGateLevels, violations);
  // Must follow the order of `EXAM_GATE_CODES`, one row for each code.
  const rows = [
    row.rendering("P1"),
    row.rendering("P2"),
    row.judged("P3", once(MUC_DO_LEVELS.length * setup.matrix.length)),
    row.skipped("P4", "off", "figures_off"),
    row.judged("P5", once(withAnswerToCheck.length)),
    row.approval("P10"),
    row.judged("P11", once(questions.length)),
    row.stamps("P12", facts),
  ];
  return gateSummary(rows, violations);
}

const about = ({ id, row, mucDo }: ExamQuestion) => ({ questionId: id, row, mucDo });

/**
 * The key joins kind and question, as in answer_flag:q1, and a new kind must also be admitted by
 * `EXAM_ACK_KEY_PATTERN`. Passing the current fingerprint makes an acknowledgement lapse once the
 * question is edited.
 */
const ackable = (gate: ExamGateCode, kind: Finding["kind"], question: ExamQuestion, acks: Acks): Finding => ({
  gate,
  kind,
  ...about(question),
  ...acknowledgement(acks, `${kind}:${question.id}`, questionFingerprint(question)),
});

const cellViolations = ({ setup, questions }: ExamModel) =>
  cellShortfalls(setup, questions).map(
    (cell): Finding => ({ key: `cell:${cell.row}:${cell.mucDo}`, gate: "P3", kind: "cell_count", ...cell }),
  );

/** An essay that only moved to another cell is for the teacher to accept; another number or sum of points blocks. */
function essayPlanViolations({ model: { setup, questions }, acks }: GateFacts<ExamModel>): Finding[] {
  const plan = essayPlan(setup);
  const essays = essayQuestions(questions);
  const points = sum(essays.map(({ diem }) => diem));
  const cells = differingCells(setup.matrix, (cell) => plan.filter(isInCell(cell)).length, essays);

  // Number and points agree, so essays can only have moved. With one planned in f1:3 but placed in
  // f2:3, only f2:3 has more than it needs, and its essay gives a single warning. In such a cell
  // every essay is listed, including those that were planned there.
  if (points === setup.diemTL && essays.length === plan.length)
    return cells
      .filter(({ need, have }) => have > need)
      .flatMap((cell) =>
        essays.filter(isInCell(cell)).map((essay) => ({ ...ackable("P3", "essay_plan", essay, acks), ...cell })),
      )
      .map((finding) => ({ ...finding, level: "warn" }));

  // These name a cell, not a question, and cannot be acknowledged. The same move with 299 points
  // instead of 300 gives essay:f1:3, essay:f2:3 and essay_points, all blocking.
  const findings = cells.map(
    (cell): Finding => ({ key: `essay:${cell.row}:${cell.mucDo}`, gate: "P3", kind: "essay_plan", ...cell }),
  );
  if (points !== setup.diemTL)
    findings.push({ key: "essay_points", gate: "P3", kind: "essay_points", need: setup.diemTL, have: points });
  return findings;
}

const choiceViolations = (questions: readonly ExamQuestion[]) =>
  choiceQuestions(questions).flatMap((question) => {
    const findings: Finding[] = [];
    const place = { gate: "P5", ...about(question) } as const;
    // One finding a question, however many options are blank; a missing answer is reported
    // separately, so a question can have both.
    if (question.phuongAn.some(isBlank)) findings.push({ ...place, key: `options:${question.id}`, kind: "options" });
    if (question.dapAn === null) findings.push({ ...place, key: `range:${question.id}`, kind: "answer_range" });
    return findings;
  });

/** Nothing can be acknowledged in an approved version any more, so it lists only the flags that were. */
function flagViolations({ model, approved, acks }: GateFacts<ExamModel>) {
  const questions = new Map(model.questions.map((question) => [question.id, question]));
  // The filter needs `acked`, so it runs after the acknowledgements are looked up. A draft keeps
  // all its flags.
  return answerFlags(model)
    .map(({ questionId, detail }) => ({ ...ackable("P5", "answer_flag", questions.get(questionId)!, acks), detail }))
    .filter(({ acked }) => acked || !approved);
}

const anchorViolations = ({ model: { setup, questions }, acks }: GateFacts<ExamModel>) =>
  questions.flatMap((question) => {
    // A row that the matrix lacks counts as one without outcomes. Then the kind is
    // "topic_no_yccd", whatever code the question carries; otherwise null gives "anchor_missing"
    // and a code from elsewhere "anchor_wrong_topic".
    const outcomes = setup.matrix.find(({ key }) => key === question.row)?.yccd ?? [];
    if (outcomes.some(({ ma }) => ma === question.yccdMa)) return [];
    const kind = question.yccdMa === null ? "anchor_missing" : "anchor_wrong_topic";
    return [ackable("P11", outcomes.length === 0 ? "topic_no_yccd" : kind, question, acks)];
  });
