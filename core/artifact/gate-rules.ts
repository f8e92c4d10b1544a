/**
 * What the quality gates of exams, lesson plans and decks have in common. A gate lists violations; its result, the
 * report's totals and whether an export is clean all follow from them. Reports are computed anew at every reading.
 */
import type { StandardsStamp } from "./record.ts";
import { EXPORT_REASONS } from "./view.ts";

/** The acknowledgements of a version, by their key. */
export type Acks = ReadonlyMap<string, readonly { fingerprint: string; ackedAt: string }[]>;

/** Everything that the gates look at. */
export type GateFacts<Model> = {
  model: Model;
  /** The curriculum packages that the version was made with, and the valid one that is installed. */
  stamp: readonly StandardsStamp[];
  installed: StandardsStamp | null;
  approved: boolean;
  acks: Acks;
};

type Level = "block" | "warn";
type Violation = { gate: string; level: Level; acked: boolean };

export const NOT_ACKABLE = { ackable: false, acked: false, ackedAt: null };

/** An acknowledgement counts while the thing is exactly what it was given for, and again when it returns to that. */
export function acknowledgement(acks: Acks, key: string, fingerprint: string) {
  const times = (acks.get(key) ?? []).filter((ack) => ack.fingerprint === fingerprint).map((ack) => ack.ackedAt);
  return { key, ackable: true, acked: times.length > 0, ackedAt: times.sort().at(-1) ?? null };
}

export const approvalViolations = ({ approved }: GateFacts<unknown>) =>
  approved ? [] : [{ key: "unapproved", gate: "P10", kind: "unapproved" } as const];

/** An older package passes; the same version with other content does not. */
export function stampViolations({ stamp, installed }: GateFacts<unknown>) {
  const differs = ({ code, version, checksum }: StandardsStamp) =>
    code === installed?.code && version === installed.version && checksum !== installed.checksum;
  if (stamp.length > 0 && !stamp.some(differs)) return [];
  return [{ key: "stamp", gate: "P12", kind: stamp.length === 0 ? "stamp_missing" : "stamp_mismatch" } as const];
}

const countOpen = (violations: readonly Violation[], level: Level) =>
  violations.filter((violation) => !violation.acked && violation.level === level).length;

function resultOf(violations: readonly Violation[]) {
  if (countOpen(violations, "block") > 0) return "block";
  if (countOpen(violations, "warn") > 0) return "warn";
  return violations.length > 0 ? "acked" : "pass";
}

/** The ways to write the row of a gate in a report that has these violations. */
export function gateRows<Code extends string>(levels: Record<Code, Level>, violations: readonly Violation[]) {
  const of = (code: Code) => violations.filter(({ gate }) => gate === code);
  const head = (code: Code) => ({ code, violations: of(code).length, level: levels[code], units: null, note: null });

  /** `units` is how many things the gate looked at, or null while there is nothing to judge yet. */
  function judged(code: Code, units: number | null) {
    if (units === null) return { ...head(code), result: "pending" } as const;
    return { ...head(code), result: units === 0 ? "broken" : resultOf(of(code)), units } as const;
  }
  const skipped = <const Note>(code: Code, result: "na" | "off", note: Note) => ({ ...head(code), result, note });

  return {
    judged,
    skipped,
    /** These gates judged documents that were compiled from TeX. */
    rendering: (code: Code) => skipped(code, "na", "html_renderer"),
    approval: (code: Code) => ({ ...head(code), result: of(code).length > 0 ? "pending" : "pass", units: 1 }) as const,
    stamps: (code: Code, { stamp }: GateFacts<unknown>) => judged(code, Math.max(1, stamp.length)),
  };
}

export function gateSummary<Row extends { result: string }, Found extends Violation>(rows: Row[], violations: Found[]) {
  const blocking = countOpen(violations, "block") + rows.filter(({ result }) => result === "broken").length;
  return {
    rows,
    violations,
    blocking,
    blockingOutsideP10: blocking - violations.filter(({ gate }) => gate === "P10").length,
    unackedWarnings: countOpen(violations, "warn"),
  };
}

/** An export that is not clean carries the draft mark. */
export function exportDecision(facts: { approved: boolean; blockingOutsideP10: number; sample: boolean }) {
  const holds = { not_approved: !facts.approved, blocking: facts.blockingOutsideP10 > 0, sample: facts.sample };
  const reasons = EXPORT_REASONS.filter((reason) => holds[reason]);
  return { clean: reasons.length === 0, reasons };
}
