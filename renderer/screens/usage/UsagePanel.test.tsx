// @vitest-environment jsdom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { UsageView } from "#core/app/session.ts";
import { SessionContext } from "../../shell/session.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { installFakeBridge } from "../../testing/fake-bridge.ts";
import { fakeSession } from "../../testing/fake-projects.ts";
import { fakeMachine, fakeMonth } from "../../testing/fake-settings.ts";
import { UsagePanel } from "./UsagePanel.tsx";

afterEach(cleanup);

async function show(view: Partial<UsageView>, refreshed: boolean | Promise<boolean> = true) {
  const bridge = installFakeBridge();
  const { machine, handlers } = fakeMachine(bridge.emit);
  Object.assign(bridge.handlers, handlers, { refreshServerState: async () => ({ refreshed: await refreshed }) });
  Object.assign(machine.usage, view);
  const { container } = render(
    <SessionContext value={fakeSession}>
      <UsagePanel />
    </SessionContext>,
    { wrapper: WithAssistant },
  );
  return { bridge, container };
}

test("A month is told in whole đồng, by kind, by work and by machine", async () => {
  const { bridge, container } = await show({ stale: true });
  await screen.findByRole("heading", { level: 3, name: "Tổng tiền tháng 9/2026" });
  expect(bridge.inputsOf("refreshServerState")).toHaveLength(1);
  expect(container.textContent).toContain("đã dùng 87,50% của 1.500.000 ₫ · còn 187.520 ₫");
  expect(screen.getByRole("status").textContent).toMatch(/^Số liệu cập nhật lúc 09:15 18\/09\/2026\./);
  const rows = (name: string) =>
    [...screen.getByRole("table", { name }).querySelectorAll('[role="row"]')].map((row) =>
      [...row.children].map((cell) => cell.textContent),
    );
  expect(rows("Theo việc").slice(-2)).toEqual([
    ["k12.figure.sketch", "18", "604.962", "127.125 ₫"],
    ["Tổng", "214", "7.192.326", "1.312.481 ₫"],
  ]);
  expect(rows("Theo thiết bị").at(-1)).toEqual(["Phòng Tin học 2", "34", "222.271 ₫"]);
});

test("A budget without a ratio or a rest leaves both out", async () => {
  const { container } = await show({ usage: { ...fakeMonth, level: "over", ratio: null, remaining: null } });
  await screen.findByText("Vượt ngân sách");
  expect(container.querySelector(".lx-usage__state")?.textContent).not.toMatch(/%|còn/);
  expect(container.querySelector<HTMLElement>(".ui-progress__fill")?.style.width).toBe("100%");
});

test("Without figures it waits for the server, then says that there is none", async () => {
  let answer = (_: boolean) => {};
  const { container } = await show(
    { usage: null, fetchedAt: null },
    new Promise<boolean>((resolve) => {
      answer = resolve;
    }),
  );
  await screen.findByText("Đang tải…");
  answer(false);
  await screen.findByText("Không kết nối được máy chủ. Kiểm tra mạng rồi thử lại.");
  expect(container.querySelector("section")).toBeNull();
});
