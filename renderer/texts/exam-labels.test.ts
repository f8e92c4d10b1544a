import { expect, test } from "vitest";
import type { GateViolation } from "#core/exam/gates.ts";
import type { ExamModel } from "#core/exam/model.ts";
import { codeOptionsSummary, questionLabel } from "./exam-labels.ts";
import { examViolationText } from "./exam-violations.ts";
import { teachGateResultLabel, teachStatusBadge } from "./teach-labels.ts";

/** What the labels look at. */
const exam = {
  questions: [
    { id: "q1", loai: "tn" },
    { id: "q5", loai: "tl" },
    { id: "q3", loai: "tn" },
  ],
  setup: { matrix: [{ key: "c1t1", chuDe: "Mệnh đề" }] },
} as unknown as ExamModel;

test("questions and essays are counted apart", () => {
  expect(["q1", "q5", "q3", "q9"].map((id) => questionLabel(exam, id))).toEqual(["Câu 1", "Bài 1", "Câu 2", "q9"]);
});

const violation: GateViolation = {
  key: "cell_count:c1t1:2",
  gate: "P3",
  kind: "cell_count",
  level: "block",
  questionId: null,
  row: "c1t1",
  mucDo: 2,
  need: 3,
  have: 1,
  detail: null,
  ackable: false,
  acked: false,
  ackedAt: null,
};

test.each<[Partial<GateViolation>, string]>([
  [{}, "Mệnh đề · Thông hiểu: cần 3, có 1"],
  [{ row: "c9t9" }, "c9t9 · Thông hiểu: cần 3, có 1"],
  [{ kind: "answer_flag", questionId: "q3", detail: "changed" }, "Câu 2: cần xác nhận đáp án vì giám khảo đổi đáp án"],
  [
    { kind: "answer_flag", questionId: "q5", detail: "unverified" },
    "Bài 1: cần xác nhận hướng dẫn chấm vì chưa kiểm chứng được",
  ],
  [
    { kind: "essay_points", need: 300, have: 250 },
    "Các bài tự luận cộng lại 2,5 điểm, khác 3,0 điểm tự luận của thiết lập. Chỉnh ở Điểm tự luận hoặc ở bước Thiết lập, hoặc bấm Sinh lại.",
  ],
])("violation %o", (change, text) => expect(examViolationText(exam, { ...violation, ...change })).toBe(text));

test("codes, gates and states in short", () => {
  expect(codeOptionsSummary({ soMaDe: 4, xaoCau: true, xaoDapAn: false })).toBe(
    "4 mã đề (101 đến 104), xáo câu hỏi, giữ thứ tự phương án",
  );
  expect(codeOptionsSummary({ soMaDe: 1, xaoCau: false, xaoDapAn: true })).toBe(
    "1 mã đề (101), giữ thứ tự câu, xáo đáp án",
  );
  expect([teachGateResultLabel("P10", "pending"), teachGateResultLabel("P11", "pending")]).toEqual([
    "Chờ duyệt",
    "Chờ",
  ]);
  expect(teachStatusBadge({ job: "waiting_turn", status: "approved" })).toEqual({ label: "Đang sinh", failed: false });
  expect(teachStatusBadge({ job: "done", status: "approved" })).toEqual({ label: "Đã duyệt", failed: false });
});
