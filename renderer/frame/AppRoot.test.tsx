// @vitest-environment jsdom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { installFakeBridge, refusal } from "../testing/fake-bridge.ts";
import { fakeProject, fakeSession, projectHandlers } from "../testing/fake-projects.ts";
import { fakeMachine } from "../testing/fake-settings.ts";
import { AppRoot } from "./AppRoot.tsx";

afterEach(cleanup);

const fail = () => {
  throw refusal("STORE_FAILED");
};

test("the interface says why it cannot open, and opens as soon as it can", async () => {
  history.replaceState(null, "", "#/home");
  const { handlers } = fakeMachine(() => {});
  const bridge = installFakeBridge({ ...handlers, ...projectHandlers([fakeProject(0)], () => {}), getSession: fail });
  render(<AppRoot />);
  expect(screen.getByRole("status").textContent).toBe("Đang mở Lessora…");
  await screen.findByRole("heading", { name: "Lessora không mở được dữ liệu trên máy này." });
  expect(screen.getByRole("alert").textContent).toBe("Không mở hoặc ghi được kho dữ liệu trên máy này.");

  // Neither the settings nor the usage are needed for work.
  Object.assign(bridge.handlers, { getSession: () => fakeSession, getSettings: fail, getUsage: fail });
  await act(async () => bridge.emit("session"));
  await screen.findByRole("heading", { name: /cô Thảo/i });
  expect(document.documentElement.dataset).toMatchObject({ platform: "linux", glass: "false", fullscreen: "false" });

  bridge.handlers.getSession = () => ({ ...fakeSession, fullScreen: true });
  await act(async () => bridge.emit("window"));
  expect(document.documentElement.dataset.fullscreen).toBe("true");
  bridge.handlers.getSession = fail;
  await act(async () => bridge.emit("session"));
  expect(screen.getByRole("heading", { name: /cô Thảo/i })).toBeDefined();
});
