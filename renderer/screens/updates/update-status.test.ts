import { expect, test } from "vitest";
import { fakeUpdate } from "../../testing/fake-settings.ts";
import { UpdateStatusText, updateDialogState } from "./update-status.ts";

const acted = true;

test.each([
  ["a new version", { status: "available" }, null, !acted, "available"],
  ["a new version, sent away", { status: "available" }, "all", !acted, null],
  ["a download beside the work", { status: "downloading" }, "downloading", acted, null],
  ["a download that has ended beside the work", { status: "downloaded" }, "downloading", acted, "downloaded"],
  ["a download that was started in the settings", { status: "downloaded" }, "all", !acted, null],
  ["a failed check", { status: "error", failure: "check" }, null, acted, null],
  ["a failed download", { status: "error", failure: "download" }, "downloading", acted, "failed"],
  ["a failed download that was started in the settings", { status: "error", failure: "download" }, null, !acted, null],
  ["nothing new", { status: "current" }, null, acted, null],
] as const)("The dialog at %s", (_, state, hidden, acted, panel) => {
  expect(updateDialogState({ failure: null, ...state }, hidden, acted)).toBe(panel);
});

test.each([
  [{ status: "idle" }, null],
  [{ status: "downloading", version: "1.2.0", percent: 37.8 }, "Đang tải bản 1.2.0: 37%"],
  [{ status: "error" }, "Không kiểm tra được bản mới. Kiểm tra kết nối mạng rồi thử lại."],
  [{ enabled: false }, "Bản chạy từ mã nguồn không tự cập nhật được. Cài bản phát hành để nhận bản mới."],
] as const)("An updater in the state %j reads %s", (state, text) => {
  expect(UpdateStatusText({ ...fakeUpdate, ...state })).toBe(text);
});
