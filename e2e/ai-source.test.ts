/*
 * Drives the application's page by clicks and by commands, to see what a teacher is told when her
 * AI source is a tool on her machine, is cut off, or is absent. Each test opens an application of
 * its own and closes it in `finally`, so that a failed expectation leaves none open. The steps
 * find elements by the Vietnamese text they show, and waiting for that text keeps them in order.
 */
import { delimiter } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { standInTool } from "#main/testing/stand-in-tools.ts";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

test("A teacher without an account is led to the tool on her machine, and no server hears of her", async () => {
  const codex = standInTool("codex", { script: "" });
  vi.stubEnv("PATH", codex.folder + delimiter + process.env.PATH);
  vi.stubEnv("SHELL", "/nonexistent");
  onTestFinished(() => void vi.unstubAllEnvs());
  const { page, backend, close } = await openApp({ account: false });
  try {
    await page.locator(".lx-banners ::-p-text(Chọn Nguồn AI)").click();
    await page.waitForSelector("::-p-text(Chưa có tài khoản)");
    await page.locator("::-p-text(Codex trên máy)").click();
    await page.waitForSelector("::-p-text(Chưa thiết lập nguồn AI)", { hidden: true });
    await page.locator("nav ::-p-text(Sử dụng)").click();
    await page.waitForSelector("::-p-text(AI đang chạy bằng công cụ trên máy này)");
    expect(await page.$(".lx-banners")).toBeNull();
    expect(await page.evaluate("lessora.invoke('detectLocalAi', {})")).toMatchObject({ data: { codex: true } });
    expect([backend.received(), codex.runs()]).toEqual([[], []]);
  } finally {
    await close();
  }
});

test("When the network goes, the teacher reads since when, and still has her last figures", async () => {
  const { page, backend, close } = await openApp();
  try {
    await page.locator("button[aria-label='Cài đặt']").click();
    await page.locator("nav ::-p-text(Sử dụng)").click();
    await page.waitForSelector("::-p-text(Token theo loại)");
    // Closed only once the figures are on the page, so that there are some to keep. The refresh
    // that follows makes the application notice the loss.
    await backend.close();
    await page.evaluate("lessora.invoke('refreshServerState', {})");
    await page.waitForSelector(".lx-banners ::-p-text(Mất mạng từ)");
    await page.waitForSelector("::-p-text(Chưa kết nối được máy chủ để làm mới)");

    await backend.reopen();
    await page.locator("nav ::-p-text(Tài khoản)").click();
    await page.locator("::-p-text(Kiểm tra lại)").click();
    await page.waitForSelector(".lx-banners", { hidden: true });
  } finally {
    await close();
  }
});

test("Without an AI source, all that needs one says so, and nothing blames the network", async () => {
  const { page, close } = await openApp({ account: false });
  try {
    const prefill = { mon: "toan", lop: 10 } as const;
    const { projectId: id } = await command(page, "createExam", { projectId: null, prefill, from: "dialog" });
    // Functions, not promises: each command starts in its turn, with `expect` already waiting for
    // its rejection.
    for (const ask of [
      () => command(page, "suggestProjectText", { id, kind: "instructions", text: "" }),
      () => command(page, "briefTeachWish", { kind: "lesson", text: "Giáo án bài Quang hợp, KHTN 7" }),
      () => command(page, "refreshProjectMemory", { id }),
    ]) {
      // Matches a part of the message, so a failure that speaks only of the network would not
      // pass.
      await expect(ask()).rejects.toThrow("AI_SOURCE_MISSING");
    }
  } finally {
    await close();
  }
});
