// @vitest-environment jsdom

import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import type { Session } from "#core/app/session.ts";
import type { Level } from "#core/base/vocabularies.ts";
import { type Onboarding, OnboardingContext } from "../../shell/onboarding.ts";
import { SessionContext } from "../../shell/session.ts";
import { unsentQuestion } from "../../shell/unsaved-work.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { type FakeHandlers, installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeMachine } from "../../testing/fake-settings.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { avatarMaxBytes } from "./choices.ts";
import { SettingsScreen } from "./SettingsScreen.tsx";
import { TeachingProfilesRows } from "./TeachingProfilesRows.tsx";

afterEach(cleanup);

/** Reads the session as the frame does. */
function Frame() {
  const { data } = useCommandQuery("getSession", {}, { domains: ["session"] });
  return data ? (
    <SessionContext value={data}>
      <SettingsScreen />
    </SessionContext>
  ) : null;
}

async function openSettings(tab: string, changes: FakeHandlers = {}, session: Partial<Session> = {}) {
  const bridge = installFakeBridge();
  const { machine, handlers } = fakeMachine(bridge.emit);
  Object.assign(bridge.handlers, handlers, changes);
  Object.assign(machine.session, session);
  render(<Frame />, { wrapper: WithAssistant });
  const user = userEvent.setup();
  await user.click(await screen.findByRole("button", { name: tab }));
  return { bridge, machine, user };
}

const refuse = (...details: Parameters<typeof refusal>) => {
  throw refusal(...details);
};
const alert = async () => (await screen.findByRole("alert")).textContent;

test("A choice shows at once, and goes back when it could not be stored", async () => {
  const { bridge, machine, user } = await openSettings("Chung");
  const panel = screen.getByRole("switch", { name: "Mở sẵn trợ lý trong dự án" });
  const noLimit = screen.getByRole<HTMLInputElement>("radio", { name: "Không giới hạn" });
  await user.click(panel);
  await waitFor(() => expect(machine.settings.assistantPanelOpen).toBe(false));

  let fail = () => {};
  bridge.handlers.saveSettings = () =>
    new Promise((_, reject) => {
      fail = () => reject(refusal("STORE_FAILED"));
    });
  await user.click(noLimit);
  expect(noLimit.checked).toBe(true);
  fail();
  expect(await alert()).toBe("Không mở hoặc ghi được kho dữ liệu trên máy này.");
  await waitFor(() => expect(noLimit.checked).toBe(false));
  expect(panel.ariaChecked).toBe("false");
  expect(bridge.inputsOf("saveSettings")).toEqual([{ assistantPanelOpen: false }, { chatRetentionDays: null }]);
});

test("The history is deleted once, after a question", async () => {
  const { bridge, user } = await openSettings("Chung");
  await screen.findByText("46 cuộc trò chuyện trên máy này");
  const open = screen.getByRole("button", { name: "Xoá lịch sử" });
  await user.click(open);
  bridge.delay = 30;
  await user.dblClick(within(screen.getByRole("dialog")).getByRole("button", { name: "Xoá lịch sử" }));
  await screen.findByText("0 cuộc trò chuyện trên máy này");
  expect(bridge.inputsOf("deleteAllConversations")).toHaveLength(1);
  expect(document.activeElement).toBe(open);
});

test("Without an account nothing tells the teacher to check the network", async () => {
  const noUsage = () => ({ usage: null, fetchedAt: null, stale: false, perMessage: null });
  const { user } = await openSettings("Tài khoản", { getUsage: noUsage }, { hasAccount: false, online: false });
  expect(screen.queryByRole("button", { name: "Kiểm tra lại" })).toBeNull();
  await user.click(screen.getByRole("button", { name: "Sử dụng" }));
  await screen.findByText("Chưa thiết lập nguồn AI. Chọn ở mục Nguồn AI trong Cài đặt.");
});

test("A tool counts as installed until the machine was searched", async () => {
  let answer = (_: { claude: boolean; codex: boolean }) => {};
  const { bridge, user } = await openSettings("Nguồn AI", {
    detectLocalAi: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  });
  expect(screen.getAllByText("Đã cài trên máy")).toHaveLength(2);
  await act(async () => answer({ claude: false, codex: true }));
  const claude = await screen.findByRole("radio", { name: /^Claude Code trên máy.*Chưa cài$/ });
  await user.click(claude);
  expect(bridge.inputsOf("saveSettings")).toEqual([{ aiSource: "claude" }]);
});

test("A cleared name is stored as none, and the account's is shown again", async () => {
  const { bridge, machine, user } = await openSettings(
    "Tài khoản",
    {},
    {
      profile: { name: "Cô Thảo", honorific: "co", avatar: null },
    },
  );
  const save = screen.getByRole("button", { name: "Lưu hồ sơ" });
  expect(save.ariaDisabled).toBe("true");
  await user.clear(screen.getByRole("textbox", { name: "Tên hiển thị" }));
  await user.click(screen.getByRole("radio", { name: "Không chọn" }));
  await user.click(save);
  await screen.findByText("Đã lưu hồ sơ.");
  expect(bridge.inputsOf("saveProfile")).toEqual([{ name: "", honorific: null, avatar: null }]);
  expect(machine.session.profile?.name).toBeNull();
  expect([save.ariaDisabled, document.activeElement]).toEqual(["true", save]);
});

test("A profile that is opened again during its save has what was saved", async () => {
  const late = Promise.withResolvers<never>();
  const { bridge, user } = await openSettings("Tài khoản", { saveProfile: () => late.promise });
  const name = () => screen.getByRole<HTMLInputElement>("textbox", { name: "Tên hiển thị" });
  await user.clear(name());
  await user.type(name(), "Cô Hoa");
  await user.click(screen.getByRole("button", { name: "Lưu hồ sơ" }));
  for (const tab of ["Chung", "Tài khoản"]) await user.click(screen.getByRole("button", { name: tab }));
  await user.click(screen.getByRole("radio", { name: "Thầy" }));
  await user.click(screen.getByRole("button", { name: "Lưu hồ sơ" }));
  expect(bridge.inputsOf("saveProfile")).toMatchObject([{ name: "Cô Hoa" }, { name: "Cô Hoa", honorific: "thay" }]);
  late.reject(refusal("STORE_FAILED"));
  expect(await alert()).toBe(appTexts.storeFailed);
});

test.each([
  ["a text", { type: "text/plain", size: 10 }, "Chọn một tệp ảnh (JPG, PNG) dưới 15 MB."],
  ["one byte too many", { type: "image/png", size: avatarMaxBytes + 1 }, "Chọn một tệp ảnh (JPG, PNG) dưới 15 MB."],
  // The test has no decoder: that it gets so far shows that the size is accepted.
  [
    "a damaged picture",
    { type: "image/png", size: avatarMaxBytes },
    "Không đọc được ảnh này. Thử một ảnh JPG hoặc PNG khác.",
  ],
])("A picture file refused: %s", async (_, file, message) => {
  await openSettings("Tài khoản");
  fireEvent.change(document.querySelector('input[type="file"]')!, { target: { files: [file] } });
  expect(await alert()).toBe(message);
});

test("Signing out needs the phrase, tells what failed, and once done drops her unsaved work and takes no second click", async () => {
  const { bridge, user } = await openSettings("Tài khoản");
  const phrase = screen.getByRole<HTMLInputElement>("textbox", { name: "Chuỗi xác nhận" });
  const button = screen.getByRole("button", { name: "Đăng xuất và xoá" });
  await screen.findByText(/12 dự án, 38 hiện vật, 0 gói, 21 tệp kết xuất.*Gõ XOÁ KHO để xác nhận/);
  for (const [text, blocked] of [
    ["xoá kho", "true"],
    ["XOÁ KHO ", "true"],
    ["XOÁ KHO".normalize("NFD"), null],
  ] as const) {
    fireEvent.change(phrase, { target: { value: text } });
    expect([text, button.ariaDisabled]).toEqual([text, blocked]);
  }

  unsentQuestion.write("Còn em Bình?");
  bridge.handlers.signOut = () => refuse("SIGN_OUT_INCOMPLETE");
  await user.click(button);
  expect(await alert()).toMatch(/^Không xoá hết được dữ liệu/);

  bridge.handlers.signOut = () => ({ done: true });
  await user.click(button);
  await waitFor(() => expect(unsentQuestion.read()).toBeNull());
  await user.click(button);
  expect([bridge.inputsOf("signOut").length, screen.queryByRole("alert")]).toEqual([2, null]);
});

test("The levels are stored in their own order, never none, and fall back when they could not be stored", async () => {
  const saveProfiles = vi.fn(async (_: Level[]) => false);
  const onboarding = { profiles: ["course"], saveProfiles } as Partial<Onboarding> as Onboarding;
  render(
    <OnboardingContext value={onboarding}>
      <TeachingProfilesRows />
    </OnboardingContext>,
  );
  const box = (name: string) => screen.getByRole<HTMLInputElement>("checkbox", { name });
  await userEvent.click(box("Giảng viên đại học"));
  expect([box("Giảng viên đại học").checked, saveProfiles.mock.calls]).toEqual([true, []]);
  expect(screen.getByRole("status").textContent).toBe("Chọn ít nhất một cấp.");
  await userEvent.click(box("Giáo viên phổ thông"));
  expect(saveProfiles.mock.calls).toEqual([[["k12", "course"]]]);
  expect([box("Giáo viên phổ thông").checked, screen.getByRole("status").textContent]).toEqual([
    false,
    "Không mở hoặc ghi được kho dữ liệu trên máy này.",
  ]);
});
