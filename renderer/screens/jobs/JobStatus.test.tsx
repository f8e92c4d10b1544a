// @vitest-environment jsdom
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { JobView } from "#core/artifact/view.ts";
import type { VerificationRecord } from "#core/exam/model.ts";
import type { DeckView } from "#core/teach/view.ts";
import { choice, examSetup, matrixOf } from "#core/testing/exam.ts";
import { type FakeCall, fakeExam, fakeJob } from "../../testing/fake-exam.ts";
import { ExamJobStatus } from "./JobStatus.tsx";
import { DeckJobSteps, examJobSteps, lessonJobSteps, type WorkStep } from "./job-steps.ts";

afterEach(cleanup);

const ITEMS = "k12.exam.items";
const BODY = "k12.lesson.body";
const states = (steps: WorkStep[]) => steps.map(({ state }) => state).join(" ");

test("of three parts, those count as written whose last attempt is done", () => {
  const setup = examSetup({ matrix: matrixOf([30, 0, 0, 0], [0, 30, 0, 0], [0, 0, 30, 0]) });
  const steps = examJobSteps(
    setup,
    fakeJob([
      [ITEMS, 1, "done"],
      [ITEMS, 2, "error"],
      [ITEMS, 2, "done"],
      [ITEMS, 3, "running"],
    ]),
  );
  expect(steps[0]!.progress).toEqual({ value: 2, max: 3 });
  expect(states(steps)).toBe("on todo todo");
});

test.each<[string, FakeCall[], string]>([
  ["before its first call", [], "on todo"],
  [
    "lengthened",
    [
      [BODY, 1, "done"],
      [BODY, 2, "running"],
    ],
    "done on todo",
  ],
  [
    "in review",
    [
      [BODY, 1, "done"],
      ["k12.lesson.review", 3, "running"],
    ],
    "done on",
  ],
  ["only reviewed", [["k12.lesson.review", 1, "running"]], "on"],
])("the steps of a lesson plan %s", (_, calls, expected) =>
  expect(states(lessonJobSteps(fakeJob(calls)))).toBe(expected),
);

test("a deck shows its slides only once the version is the job's own", () => {
  const job = fakeJob([
    ["k12.deck.outline", 1, "done"],
    ["k12.deck.slide", 4, "running"],
  ]);
  const slide = (html: string, trangThai = "chua_viet") => ({ tieuDe: "", html, kiemTra: { trangThai } });
  const deck = (createdAt: string, current = false) =>
    ({
      version: { createdAt, current },
      model: { slides: [slide("<p>"), slide("", "loi"), slide(""), slide("")] },
    }) as DeckView;
  expect(DeckJobSteps(deck(job.createdAt), job).tiles.map(({ state }) => state)).toEqual([
    "written",
    "missed",
    "writing",
    "waiting",
  ]);
  const older = DeckJobSteps(deck("2024-01-01T00:00:00.000Z"), job);
  expect([older.tiles, states(older.steps)]).toEqual([[], "on todo todo"]);
  // A first run fills the version that its setup made.
  expect(DeckJobSteps(deck("2024-01-01T00:00:00.000Z", true), job).tiles).toHaveLength(4);
});

const stopped: VerificationRecord = { state: "stopped", reason: "cancelled", changes: [] };

test.each<[string, Partial<JobView>, VerificationRecord | null, RegExp]>([
  ["waits for its turn", { status: "waiting_turn" }, null, /chạy tiếp sau 15 giây.*Huỷ$/],
  ["was cancelled", { status: "cancelled" }, null, /^Đã huỷ.*nguyên\.$/],
  [
    "was cancelled while it replaced questions",
    { status: "cancelled", regenerate: true },
    stopped,
    /^Đã huỷ.*Thử lại$/,
  ],
  ["was cancelled during its first check", { status: "cancelled" }, stopped, /^Chưa kiểm chứng được.*Kiểm chứng lại$/],
  [
    "failed with a code of another version",
    { status: "error", issue: { kind: "error", code: "NEW_CODE" } },
    null,
    /^Có lỗi trong app.*Thử lại$/,
  ],
  [
    "lost its connection",
    { status: "error", issue: { kind: "error", code: "CONNECTION_LOST" } },
    null,
    /^Tác vụ chưa xong vì mất kết nối.*Thử lại$/,
  ],
  [
    "missed the matrix",
    { status: "error", issue: { kind: "cells", cells: [{ row: "f1", mucDo: 3, need: 2, have: 1 }] } },
    null,
    /Chủ đề 1 · Vận dụng: cần 2, có 1/,
  ],
  ["found nothing to mend", { status: "done" }, { state: "verified", reason: null, changes: [] }, /^$/],
])("the job of an exam %s", (_, job, verify, text) => {
  const model = {
    setup: examSetup({ matrix: matrixOf([0, 0, 1, 0]) }),
    questions: [choice("q1", { mucDo: 3 })],
    verify,
  };
  const { container } = render(
    <ExamJobStatus exam={fakeExam(model, { job: fakeJob([], job) })} compact onRetry={() => {}} onVerify={() => {}} />,
  );
  expect(container.textContent).toMatch(text);
});

test.each<VerificationRecord>([
  { state: "failed", reason: "call_failed", changes: [] },
  { state: "partial", reason: "count", changes: [] },
])("a check that ended as $state names no button in an exam too easy to be checked again", (verify) => {
  const model = { setup: examSetup({ matrix: matrixOf([1, 0, 0, 0]) }), questions: [choice("q1")], verify };
  const exam = fakeExam(model, { job: fakeJob([], { status: "done" }) });
  const { container } = render(<ExamJobStatus exam={exam} onRetry={() => {}} onVerify={() => {}} />);
  expect(container.textContent).toMatch(/\. Thầy cô đọc lại các câu và đáp án trước khi dùng đề\.$/);
  expect(container.textContent).not.toMatch(/Kiểm chứng lại|kiểm từng câu/);
});
