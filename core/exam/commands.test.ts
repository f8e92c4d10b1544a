/*
 * Tries command and job schemas at the edges of what they accept: the input that creates an exam,
 * a job as viewed and as recorded, and the outcome of an export. The cases vary a small object by
 * a field or two, so that a refusal can be laid to that change.
 */
import { expect, test } from "vitest";
import { LastJobRecord } from "../artifact/record.ts";
import { JobView } from "../artifact/view.ts";
import { EXAM_COMMANDS, EXAM_EXPORT_COMMANDS } from "./commands.ts";

const projectId = "00000000-0000-0000-0000-000000000001";

test("a new exam names its project only when the project is new", () => {
  const input = { projectId: null, prefill: null, from: "dialog" };
  const { createExam } = EXAM_COMMANDS;
  expect(createExam.input.safeParse(input).success).toBe(true);
  expect(createExam.input.parse({ ...input, projectName: " Lớp 10A " }).projectName).toBe("Lớp 10A");
  // The same name passed with a null `projectId`, so the refusal comes from the pair, and it must
  // be reported on `projectName`.
  expect(createExam.input.safeParse({ ...input, projectId, projectName: "Lớp 10A" }).error?.issues).toMatchObject([
    { path: ["projectName"], message: "projectName chỉ đi với dự án mới" },
  ]);
});

test("the marks of a job are there in their one value or not at all", () => {
  const at = "2024-03-31T10:00:00Z";
  const view = { id: "job-0001", status: "running", regenerate: false, createdAt: at, updatedAt: at, steps: [] };
  const job = { ...view, issue: null, amount: null };
  // Holds none of the marks, so the first parse of it below also shows that a record may lack
  // them.
  const record = { jobId: "job-0001", regenerate: false, issue: null, amount: null };
  expect(JobView.safeParse({ ...job, waitSeconds: 600, costFinal: false, verifyOnly: true }).success).toBe(true);
  // Each change goes in alone. A wait of 600 passed above and 601 must fail; `costFinal` may not
  // be true nor `verifyOnly` false, so the opposite value is told by leaving the mark out.
  for (const change of [{ waitSeconds: 0 }, { waitSeconds: 601 }, { costFinal: true }, { verifyOnly: false }]) {
    expect(JobView.safeParse({ ...job, ...change }).success, JSON.stringify(change)).toBe(false);
  }
  expect(LastJobRecord.safeParse({ ...record, issue: { kind: "error", code: "AI_REFUSED" } }).success).toBe(true);
  expect(LastJobRecord.safeParse({ ...record, issue: { kind: "error", code: "refused" } }).success).toBe(false);
  expect(LastJobRecord.safeParse({ ...record, costFinal: true }).success).toBe(false);
});

test("an export that was not saved says nothing more", () => {
  const { output } = EXAM_EXPORT_COMMANDS.exportExam;
  // Incomplete by itself: a saved export also needs `document` and `pages`, which one case adds
  // and the last leaves out.
  const saved = { saved: true, fileName: "de.pdf", exportId: projectId, watermark: true, reasons: ["not_approved"] };
  expect(output.safeParse({ saved: false }).success).toBe(true);
  expect(output.safeParse({ ...saved, document: "codes", pages: [2, 2, 3, 2] }).success).toBe(true);
  expect(output.safeParse({ saved: false, document: "codes" }).success).toBe(false);
  expect(output.safeParse(saved).success).toBe(false);
});
