// @vitest-environment jsdom
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import type { UpdateState } from "#core/app/update.ts";
import { SessionContext } from "../../shell/session.ts";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeSession } from "../../testing/fake-projects.ts";
import { fakeMachine } from "../../testing/fake-settings.ts";
import { UpdateDialog } from "./UpdateDialog.tsx";
import { UpdateSection } from "./UpdateSection.tsx";

afterEach(cleanup);

/**
 * Sets the machine's update state before anything renders, so the first reading already finds it.
 * `become` changes that same state and then emits "update", inside `act` so that the component has
 * caught up before the next expectation.
 */
function updater(state: Partial<UpdateState>) {
  const bridge = installFakeBridge();
  const { machine, handlers } = fakeMachine(bridge.emit);
  Object.assign(bridge.handlers, handlers);
  Object.assign(machine.update, state);
  const become = (change: Partial<UpdateState>) =>
    act(async () => {
      Object.assign(machine.update, change);
      bridge.emit("update");
    });
  return { bridge, become };
}

const available = { status: "available", version: "1.2.0" } as const;
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test("A new version is looked for once, offered after the tour, and followed beside the work to its end", async () => {
  const { bridge, become } = updater({ status: "idle" });
  const { rerender } = render(<UpdateDialog paused />);
  // The check runs in an effect, which `paused` does not hold back: it hides the dialog but leaves
  // it mounted.
  await waitFor(() => expect(bridge.inputsOf("checkForUpdate")).toHaveLength(1));
  await become(available);
  expect(screen.queryByRole("dialog")).toBeNull();

  rerender(<UpdateDialog />);
  const dialog = screen.getByRole("dialog", { name: "Lessora 1.2.0 đã sẵn sàng" });
  expect(document.activeElement?.textContent).toBe("Cập nhật ngay");
  await press("Cập nhật ngay");
  expect(bridge.inputsOf("downloadUpdate")).toHaveLength(1);
  await become({ status: "downloading", percent: 37.8 });
  // The percentage is cut, not rounded: 37.8 reads as 37.
  expect(screen.getByRole("progressbar", { name: "Tiến độ tải bản mới" }).ariaValueNow).toBe("37");
  // The footer is keyed by panel, so the pressed button is gone by now and focus has to land
  // elsewhere in the dialog.
  expect(dialog.contains(document.activeElement)).toBe(true);
  await press("Làm việc tiếp");
  expect(screen.queryByRole("dialog")).toBeNull();

  // "Làm việc tiếp" hid just the download, so its failure still comes up. The version is null
  // here, and the title takes 1.2.0 from what the dialog remembered.
  await become({ status: "error", version: null, percent: null, failure: "download" });
  expect(screen.getByRole("dialog", { name: /1\.2\.0/, description: /^Không tải được bản mới/ })).toBeTruthy();
  await press("Thử lại");
  // One check came from the start and the second from the retry, which also lifts the hiding.
  expect(bridge.inputsOf("checkForUpdate")).toHaveLength(2);
  await become({ ...available, failure: null });
  // Unlike the button during the download, this one hides what follows too, so the finished
  // download opens nothing.
  await press("Để sau");
  await become({ status: "downloaded" });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("An installation that failed at the end of the last run is told at the start", async () => {
  const { bridge } = updater({ status: "error", failure: "install" });
  render(<UpdateDialog />);
  // No version was ever told, so the title falls back to that of the running app.
  await screen.findByRole("dialog", { name: /^Lessora [\d.]+$/, description: /^Không cài được bản mới/ });
  // The check at the start needs the status "idle", and this run begins with "error".
  expect(bridge.inputsOf("checkForUpdate")).toEqual([]);
});

test("A new version waits until the teacher has left the field in which she writes", async () => {
  // Starting at "checking" keeps the dialog from asking for a check itself.
  const { become } = updater({ status: "checking" });
  render(
    <>
      <input aria-label="Tên" />
      <button type="button">Gửi</button>
      <UpdateDialog />
    </>,
  );
  const field = screen.getByRole("textbox");
  await userEvent.type(field, "Lớp");
  await become(available);
  // Typing goes on after the version has arrived: a dialog opening here would take the focus and
  // the rest of the text.
  await userEvent.keyboard(" 10");
  expect(document.activeElement).toBe(field);
  // The click moves focus out of the field, which lets the waiting dialog appear.
  await press("Gửi");
  expect(screen.getByRole("dialog")).toBeTruthy();
});

test("The settings show the version, and say when a step is refused", async () => {
  const { bridge, become } = updater(available);
  bridge.handlers.downloadUpdate = () => {
    throw refusal("UPDATE_UNAVAILABLE");
  };
  render(
    <SessionContext value={fakeSession}>
      <UpdateSection />
    </SessionContext>,
  );
  await userEvent.click(await screen.findByRole("button", { name: "Tải bản mới" }));
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Bản chạy từ mã nguồn/);
  // A refusal leaves the section usable, with its buttons still there.
  expect(screen.getByRole("button", { name: "Kiểm tra bản mới" })).toBeTruthy();

  bridge.handlers.downloadUpdate = () => ({});
  await press("Tải bản mới");
  await become({ status: "downloading", percent: 0 });
  // The pressed download button goes away once the download runs, and focus is expected on the
  // button beside it.
  expect(document.activeElement?.textContent).toBe("Kiểm tra bản mới");

  // With updates disabled the section keeps the version text and drops its buttons.
  await become({ enabled: false, status: "idle", version: null });
  expect(screen.getByText("Lessora 0.1.0")).toBeTruthy();
  expect(screen.queryByRole("button")).toBeNull();
});
