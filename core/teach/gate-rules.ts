/** Judges a version of a lesson plan or a deck by its quality gates. */
import { fingerprintOf } from "../artifact/fingerprint.ts";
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
import { MUC_DO_LEVELS } from "../base/subjects.ts";
import type { GateLevel } from "../exam/gates.ts";
import type { DeckModel } from "./deck-model.ts";
import type { TeachGateCode, TeachGateReport, TeachGateViolation } from "./gates.ts";
import { ACTIVITY_NAMES, activityOfUnit, lessonMinutesTotal, unfilledLessonUnits } from "./lesson-body.ts";
import { LESSON_UNIT_KEYS, type LessonBody, type LessonModel } from "./lesson-model.ts";
import { LESSON_MINUTES } from "./setup.ts";

const teachGateLevels: Record<TeachGateCode, GateLevel> = {
  P1: "block",
  P2: "warn",
  P6: "block",
  P7: "block",
  P8: "warn",
  P9: "warn",
  P10: "block",
  P11: "warn",
  P12: "block",
};

/** A violation, with only the fields that it sets. */
type Finding = Pick<TeachGateViolation, "key" | "gate" | "kind"> & Partial<TeachGateViolation>;
/**
 * Spread first in `asViolations`, so a finding overrides what it sets, and one that says nothing
 * about acknowledgement keeps the `NOT_ACKABLE` values.
 */
const UNSET = { unit: null, activity: null, slide: null, need: null, have: null, fingerprint: null, ...NOT_ACKABLE };

/**
 * `finding` is spread last, so a `level` of its own would win over the gate's level. A field set
 * explicitly to undefined would also replace its default.
 */
const asViolations = (findings: Finding[]) =>
  findings.map((finding) => ({ ...UNSET, level: teachGateLevels[finding.gate], ...finding }));

/**
 * Ties an acknowledgement to the content judged. What the caller passes as `judged` decides which
 * later edits change the fingerprint and so call for a new acknowledgement.
 */
function ackable(acks: Acks, key: string, judged: unknown) {
  const fingerprint = fingerprintOf(judged);
  return { fingerprint, ...acknowledgement(acks, key, fingerprint) };
}

/**
 * Without a body, the unit, minute and anchor checks find nothing, and their rows receive null
 * instead of a count, while approval and stamps are still examined. Without outcomes in the setup,
 * P11 is marked as not applicable.
 */
export function lessonGates(facts: GateFacts<LessonModel>): TeachGateReport {
  const { setup, body } = facts.model;
  const hasOutcomes = setup.chuDe.yccd.length > 0;
  const violations = asViolations([
    ...(body ? [...unitViolations(body), ...minuteViolations(body)] : []),
    ...approvalViolations(facts),
    ...(body && hasOutcomes ? anchorViolations(body, facts.acks) : []),
    ...stampViolations(facts),
  ]);
  const row = gateRows(teachGateLevels, violations);
  const rows = [
    row.rendering("P1"),
    row.rendering("P2"),
    row.judged("P6", body && LESSON_UNIT_KEYS.length),
    row.judged("P7", body && ACTIVITY_NAMES.length),
    row.approval("P10"),
    hasOutcomes ? row.judged("P11", body && ACTIVITY_NAMES.length) : row.skipped("P11", "na", "no_yccd"),
    row.stamps("P12", facts),
  ];
  return gateSummary(rows, violations);
}

const unitViolations = (body: LessonBody) =>
  unfilledLessonUnits(body).map(
    (unit): Finding => ({ key: `unit:${unit}`, gate: "P6", kind: "lesson_unit", unit, activity: activityOfUnit(unit) }),
  );

/**
 * An activity of 0 minutes and a wrong total are separate findings and can occur together. Places
 * become numbers from 1, so a zero in the first activity gives `minutes_zero:hd1`.
 */
function minuteViolations(body: LessonBody) {
  const findings = body.hoatDong.flatMap(({ phut }, place): Finding[] =>
    phut === 0 ? [{ key: `minutes_zero:hd${place + 1}`, gate: "P7", kind: "minutes_zero", activity: place + 1 }] : [],
  );
  const have = lessonMinutesTotal(body);
  // The total must match exactly: too many minutes are reported just as too few are.
  if (have !== LESSON_MINUTES)
    findings.push({ key: "minutes_total", gate: "P7", kind: "minutes_total", need: LESSON_MINUTES, have });
  return findings;
}

const anchorViolations = (body: LessonBody, acks: Acks) =>
  body.hoatDong.flatMap((activity, place): Finding[] => {
    if (activity.yccd.length > 0) return [];
    const key = `anchor_missing:hd${place + 1}`;
    // The whole activity is fingerprinted, so editing its other content also changes the
    // fingerprint.
    return [{ gate: "P11", kind: "anchor_missing", activity: place + 1, ...ackable(acks, key, activity) }];
  });

export function deckGates(facts: GateFacts<DeckModel>): TeachGateReport {
  const violations = asViolations([
    ...deckQuizViolations(facts),
    ...slideCheckViolations(facts),
    ...approvalViolations(facts),
    ...stampViolations(facts),
  ]);
  const row = gateRows(teachGateLevels, violations);
  const rows = [
    row.rendering("P1"),
    row.rendering("P2"),
    // That there are slides, and the count of each level.
    row.judged("P8", 1 + MUC_DO_LEVELS.length),
    row.judged("P9", facts.model.slides.length || null),
    row.approval("P10"),
    row.stamps("P12", facts),
  ];
  return gateSummary(rows, violations);
}

function deckQuizViolations({ model: { setup, slides }, acks }: GateFacts<DeckModel>): Finding[] {
  // An empty deck gets this one finding in place of one per level, and it cannot be acknowledged.
  if (slides.length === 0) return [{ key: "deck_count", gate: "P8", kind: "deck_count", need: 1, have: 0 }];
  // Adds up each level over all slides. Slides with [2, 1, 0, 0] and [1, 0, 1, 0] give [3, 1, 1,
  // 0]; against a quiz of [3, 2, 1, 0] that leaves one finding, `deck_level:l2`, with need 2 and
  // have 1.
  const cau = setup.quiz.map((_, place) => sum(slides.map(({ kiemTra }) => kiemTra.cau[place]!)));
  return setup.quiz.flatMap((need, place): Finding[] => {
    const have = cau[place]!;
    if (have === need) return [];
    const key = `deck_level:l${place + 1}`;
    // The fingerprint covers the totals and targets of all levels, so a change at one level renews
    // the question for the others too. Rewriting a slide without changing the totals does not.
    return [{ gate: "P8", kind: "deck_level", need, have, ...ackable(acks, key, { cau, quiz: setup.quiz }) }];
  });
}

/**
 * Any state but "dat" is reported. The key uses the slide's id, so it stays the same when the
 * slide moves, while `slide` gives the present place, counted from 1.
 */
const slideCheckViolations = ({ model, acks }: GateFacts<DeckModel>) =>
  model.slides.flatMap((slide, place): Finding[] =>
    slide.kiemTra.trangThai === "dat"
      ? []
      : [{ gate: "P9", kind: "slide_check", slide: place + 1, ...ackable(acks, `check:${slide.id}`, slide) }],
  );
