/** An exam as the main process would tell of it, judged by the real gates. */

import { questionFingerprint } from "#core/artifact/fingerprint.ts";
import type { JobStepView, JobView } from "#core/artifact/view.ts";
import type { StepStatus } from "#core/base/vocabularies.ts";
import { examGates } from "#core/exam/gate-rules.ts";
import type { ExamModel } from "#core/exam/model.ts";
import type { ExamView } from "#core/exam/view.ts";
import { examSetup, matrixOf } from "#core/testing/exam.ts";

const ID = "00000000-0000-4000-8000-00000000000";
const AT = "2025-01-05T07:30:00.000Z";
const stamp = { code: "gdpt2018", version: "1", checksum: "a".repeat(64) } as const;

export function fakeExam(change: Partial<ExamModel> = {}, more: Partial<ExamView> = {}): ExamView {
  const model: ExamModel = {
    format: 1,
    setup: examSetup({ matrix: matrixOf([1, 0, 0, 0]) }),
    questions: [],
    verify: null,
    prefilled: [],
    ...change,
  };
  const gates = examGates({ model, stamp: [stamp], installed: stamp, approved: false, acks: new Map() });
  const version = { id: `${ID}3`, seq: 1, status: "draft", source: "setup", createdAt: AT } as const;
  return {
    artifact: { id: `${ID}2`, projectId: `${ID}1`, title: "Giữa học kỳ · Toán 10", createdAt: AT, updatedAt: AT },
    project: { id: `${ID}1`, name: "Toán 10A1", aiOff: false, archived: false },
    versions: [{ ...version, questions: model.questions.length }],
    version: { ...version, revision: 1, updatedAt: AT, approvedAt: null, jobAmount: null, current: true },
    model,
    stamp: [stamp],
    readOnly: false,
    gates,
    fingerprints: Object.fromEntries(model.questions.map((question) => [question.id, questionFingerprint(question)])),
    job: null,
    standards: { ...stamp, status: "valid", filesChecked: 13, checkedAt: AT },
    export: { clean: false, reasons: ["not_approved"], blocking: gates.blockingOutsideP10 },
    ...more,
  };
}

/** A call of a job: its skill, its number, how it stands, and what else is not as usual. */
export type FakeCall = [skillId: string, seq: number, status: StepStatus, more?: Partial<JobStepView>];

export const fakeJob = (calls: FakeCall[], change: Partial<JobView> = {}): JobView => ({
  id: `${ID}4`,
  status: "running",
  regenerate: false,
  createdAt: AT,
  updatedAt: AT,
  steps: calls.map(([skillId, seq, status, more]) => ({
    skillId,
    seq,
    status,
    attempt: 1,
    cacheUsed: false,
    amount: null,
    billed: false,
    errorCode: null,
    ...more,
  })),
  issue: null,
  amount: null,
  ...change,
});
