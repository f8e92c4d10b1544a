// @vitest-environment jsdom
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeExam, fakeJob } from "../../testing/fake-exam.ts";
import { setAlwaysEstimate } from "./always-estimate.ts";
import { ExamEstimateDialog } from "./ExamEstimateDialog.tsx";

afterEach(cleanup);
afterEach(() => localStorage.clear());

const { artifact, version } = fakeExam();
const jobId = fakeJob([]).id;

function open({ regenerate = false, overBudget = false }) {
  const bridge = installFakeBridge({
    estimateExamJob: () => ({
      steps: [{ skillId: "k12.exam.items", calls: 2, tier: "standard" }],
      lower: "999.500000",
      upper: "4200.000000",
      budgetRemaining: null,
      overBudget,
    }),
    startExamJob: () => ({ jobId }),
  });
  const told = { onStarted: vi.fn(), onCancel: vi.fn() };
  const request = {
    artifactId: artifact.id,
    versionId: version.id,
    revision: 1,
    regenerate,
    retry: false,
    verifyOnly: false,
  };
  render(<ExamEstimateDialog {...request} subject="Toán 10" {...told} />);
  return { bridge, ...told };
}

test("a run within the budget starts once, unseen", async () => {
  const { bridge, onStarted } = open({});
  await waitFor(() => expect(onStarted).toHaveBeenCalledWith(jobId));
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(bridge.inputsOf("startExamJob")).toHaveLength(1);
});

test.each([
  ["a regeneration", { regenerate: true }, false, /Sinh lại tạo phiên bản mới, chi phí ước tính 1.000 đến 4.200 ₫/],
  ["a run over the budget", { overBudget: true }, false, /vượt phần ngân sách/],
  ["every run of who asked for it", {}, true, /Sinh câu hỏi Toán 10 · 2 bước AI/],
])("%s waits for the teacher", async (_, run, always, text) => {
  setAlwaysEstimate(always);
  const { bridge, onStarted } = open(run);
  await screen.findByText(text);
  expect(bridge.inputsOf("startExamJob")).toEqual([]);
  await userEvent.click(screen.getByRole("button", { name: "Chạy" }));
  await waitFor(() => expect(onStarted).toHaveBeenCalled());
});

test("a start that fails shows itself; the next one is sent once and cannot be left", async () => {
  const { bridge, onCancel } = open({});
  bridge.handlers.startExamJob = () => {
    throw refusal("RATE_LIMITED", undefined, 7);
  };
  await screen.findByText(/sau 7 giây/);
  bridge.handlers.startExamJob = () => new Promise(() => {});
  await userEvent.dblClick(screen.getByRole("button", { name: "Chạy" }));
  await userEvent.keyboard("{Escape}");
  expect(screen.getByRole("dialog")).toBeDefined();
  expect(onCancel).not.toHaveBeenCalled();
  expect(bridge.inputsOf("startExamJob")).toHaveLength(2);
});
