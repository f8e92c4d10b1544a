/*
 * Follows a document from the file dialog into a project's sources, through a trial search and
 * into the viewer, where one of its articles is locked. The trial is the measure: the same passage
 * that could be sent before the lock is still found after it, but its send button is disabled.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { docxFile } from "#worker/testing/office-files.ts";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

/**
 * Read when the dialog is asked for, so it has to be set before the button that loads a document
 * is pressed.
 */
let chosenFile: string;
// The system's own dialog is the one thing that no page can answer.
vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  showOpenDialog: async () => chosenFile,
}));

const RULES = [
  "Điều 1. Giờ học",
  "Buổi sáng vào lớp lúc bảy giờ.",
  "Điều 2. Đáp án",
  "Đáp án của bài kiểm tra được giữ kín trong tủ của tổ trưởng.",
];

test("a document is added and searched, and an article that is locked in the viewer is no longer sent", {
  timeout: 120_000,
}, async () => {
  const app = await openApp();
  onTestFinished(app.close);
  const { page } = app;
  const named = (role: string, name: string) => page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
  const shown = (selector: string, text: string) => page.locator(`${selector} ::-p-text(${text})`).wait();
  chosenFile = join(app.userData, "nội quy.docx");
  // Each line becomes a plain paragraph without a heading style, so only the wording sets the
  // articles apart.
  writeFileSync(chosenFile, docxFile(RULES.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join("")));

  await command(page, "createProject", { level: "k12", name: "Chủ nhiệm 10A1" });
  await named("button", "Dự án").click();
  await page.locator(`::-p-aria([name="Mở Chủ nhiệm 10A1"])`).click();
  await page.locator("button::-p-text(Ngữ cảnh)").click();
  // The dialog grows when its list arrives, and the button moves from under a click.
  await shown(".lx-source-card", "Dự án chưa có tài liệu nguồn nào.");
  await named("button", "Nạp tài liệu").click();
  // The question has no marks, while the passage it must find has them.
  await named("textbox", "Câu hỏi để thử tìm").fill("dap an giu o dau");
  await page.keyboard.press("Enter");
  // The search runs again by itself when the document has been read.
  await shown(".lx-trial__hits", "tủ của tổ trưởng");
  expect(await page.$(".lx-trial__send button:enabled")).not.toBeNull();

  await named("button", "Xem nội quy.docx").click();
  await page.locator(".lx-viewer .ui-segmented button:last-child").click();
  // The switch is named after the article's heading, and the passage found above belongs to that
  // article. Its state has to reach the trial without a new search being typed.
  await named("switch", "Không gửi cho AI: Điều 2. Đáp án").click();
  await shown(".lx-passages", "Không gửi cho AI");
  await page.locator(".lx-viewer__foot button").click();
  await shown(".lx-trial__hits", "Không gửi cho AI");
  expect(await page.$(".lx-trial__send button:disabled")).not.toBeNull();
});
