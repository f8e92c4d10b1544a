// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import type { ProjectRow } from "#core/app/project.ts";
import type { ProjectSchedule, ProjectSpaceView } from "#core/assistant/project-space.ts";
import { WithAssistant } from "../../../testing/assistant.tsx";
import { type FakeHandlers, installFakeBridge, refusal } from "../../../testing/fake-bridge.ts";
import { fakeProject } from "../../../testing/fake-projects.ts";
import { appTexts } from "../../../texts/app-texts.ts";
import { ProjectSidePanel } from "./ProjectSidePanel.tsx";

beforeAll(() => import("./MemoryDialog.tsx"));
afterEach(cleanup);

const weekly = {
  id: fakeProject(9).id,
  name: "Khởi động",
  prompt: "Soạn 5 câu",
  every: "weekly",
  time: "07:00",
  weekday: 0,
  enabled: true,
} as const;
const schedule: ProjectSchedule = { ...weekly, lastRunAt: null, nextRunAt: null, lastConversationId: null };
const space: ProjectSpaceView = {
  instructions: "Lớp 10A",
  memory: { text: "Lớp yếu **hình học**", updatedAt: null, refreshing: false },
  pinned: [],
  schedules: [schedule],
};

function openPanel(handlers: FakeHandlers, project: Partial<ProjectRow> = {}) {
  const bridge = installFakeBridge(handlers);
  const [onOpenChat, onSpace] = [vi.fn(), vi.fn()];
  render(
    <ProjectSidePanel
      project={fakeProject(1, project)}
      space={space}
      onSpace={onSpace}
      documents={2}
      onOpenChat={onOpenChat}
    />,
    { wrapper: WithAssistant },
  );
  return { bridge, onOpenChat, onSpace };
}
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole("button", { name }));
const dialog = () => within(screen.getByRole("dialog"));
const box = () => screen.getByRole<HTMLTextAreaElement>("textbox");
async function choose(name: string) {
  await press("Thao tác với lịch hẹn Khởi động");
  await userEvent.click(screen.getByRole("menuitem", { name }));
}

test("undo goes back behind all suggestions, and one for a text that has changed is dropped", async () => {
  const { bridge } = openPanel({ suggestProjectText: ({ text }) => ({ text: `${text}+` }) });
  await press("Hướng dẫn");
  await press("AI gợi ý");
  await press("AI gợi ý");
  expect(box().value).toBe("Lớp 10A++");
  await press("Dùng lại bản của tôi");
  expect(box().value).toBe("Lớp 10A");

  const late = Promise.withResolvers<{ text: string }>();
  bridge.handlers.suggestProjectText = () => late.promise;
  await press("AI gợi ý");
  fireEvent.change(box(), { target: { value: "Lớp 10B" } });
  await act(async () => late.resolve({ text: "Muộn" }));
  expect(box().value).toBe("Lớp 10B");
});

test("a new schedule is saved trimmed; refused, its dialog stays and says why", async () => {
  const { bridge } = openPanel({
    saveProjectSchedule() {
      throw refusal("PROJECT_ARCHIVED");
    },
  });
  await press("Lịch hẹn");
  await userEvent.keyboard(" Mỗi tiết ");
  expect(dialog().getByRole<HTMLButtonElement>("button", { name: "Lưu" }).disabled).toBe(true);
  await userEvent.type(screen.getByLabelText("Yêu cầu gửi cho trợ lý"), "Một câu đố ");
  await userEvent.selectOptions(screen.getByLabelText("Giờ"), "09");
  await userEvent.selectOptions(screen.getByLabelText("Tần suất"), "Mỗi giờ");
  await userEvent.selectOptions(screen.getByLabelText("Phút"), "30");
  await press("Lưu");
  expect(bridge.inputsOf("saveProjectSchedule")[0]!.schedule).toEqual({
    name: "Mỗi tiết",
    prompt: "Một câu đố",
    every: "hourly",
    time: "09:30",
    weekday: 1,
    enabled: true,
  });
  dialog().getByText(appTexts.archivedReadOnly);
  expect(screen.getByRole("alert").textContent).toBe(appTexts.archivedReadOnly);
});

test("words that are typed during a save keep their dialog open, and their schedule one", async () => {
  const saves: (() => void)[] = [];
  const saved = { ...space, schedules: [schedule, { ...schedule, id: fakeProject(8).id }] };
  const { bridge, onSpace } = openPanel({
    saveProjectSchedule: () => new Promise((resolve) => saves.push(() => resolve(saved))),
  });
  await press("Lịch hẹn");
  await userEvent.keyboard("Một");
  await userEvent.type(screen.getByLabelText("Yêu cầu gửi cho trợ lý"), "Hai");
  await press("Lưu");
  await press("Huỷ");
  await userEvent.type(screen.getByLabelText("Yêu cầu gửi cho trợ lý"), " ba{Escape}");
  await act(async () => saves[0]!());
  expect(onSpace).toHaveBeenCalledWith(saved);
  await press("Lưu");
  await act(async () => saves[1]!());
  expect(bridge.inputsOf("saveProjectSchedule")).toMatchObject([
    { schedule: { prompt: "Hai" } },
    { schedule: { prompt: "Hai ba", id: fakeProject(8).id } },
  ]);
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a schedule is turned off as it is, before it can be edited, and its run opens the conversation", async () => {
  const off = Promise.withResolvers<ProjectSpaceView>();
  const { bridge, onOpenChat } = openPanel({
    saveProjectSchedule: () => off.promise,
    runProjectSchedule: () => ({ conversationId: 7 }),
  });
  screen.getByText("Chủ nhật hằng tuần lúc 07:00");
  await choose("Tắt");
  expect(bridge.inputsOf("saveProjectSchedule")[0]!.schedule).toEqual({ ...weekly, enabled: false });
  await press(/Khởi động Chủ nhật/);
  expect(screen.queryByRole("dialog")).toBeNull();
  await act(async () => off.resolve(space));
  await choose("Chạy ngay");
  expect(onOpenChat).toHaveBeenCalledWith(7);
});

test("an archived project is only read, but its schedules can be deleted", async () => {
  const { bridge } = openPanel({ deleteProjectSchedule: () => space }, { status: "archived" });
  const buttons = () =>
    dialog()
      .getAllByRole("button")
      .map((button) => button.textContent);
  await press("Hướng dẫn");
  expect([box().readOnly, buttons()]).toEqual([true, ["Huỷ"]]);
  await press("Huỷ");
  await press("Bộ nhớ");
  await screen.findByText("hình học");
  expect(buttons()).toEqual(["Đóng"]);
  await press("Đóng");
  await choose("Xoá");
  expect(bridge.inputsOf("deleteProjectSchedule")).toHaveLength(1);
});
