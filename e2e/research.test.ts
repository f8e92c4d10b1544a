/*
 * Drives the project page with a document that is only a picture of text, so each quoted line has
 * to come from recognition. The setup before each test opens a fresh app, makes a project by
 * command and goes to its page; the mocked file dialog then hands over whatever PDF the test wrote
 * to that app's folder. The tests act through the page and check either what it shows or what the
 * backend received as chat requests. Reading a scan takes time, so results are polled for with
 * long limits.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatInput } from "#core/assistant/input.ts";
import { printedPage } from "#worker/testing/printed-page.ts";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

const SLOW = { timeout: 240_000 };
const NOTICE = [
  "Nhà trường thông báo tới các thầy cô giáo",
  "kế hoạch kiểm tra giữa học kỳ của năm học.",
  "Các tổ chuyên môn gửi đề kiểm tra và đáp án",
  "về văn phòng trước ngày hai mươi tháng mười.",
  "Học sinh có mặt tại phòng thi lúc bảy giờ sáng",
  "và mang theo thẻ học sinh cùng đồ dùng học tập.",
];

let app: Awaited<ReturnType<typeof openApp>>;
let projectId: string;
beforeEach(async () => {
  app = await openApp();
  // Half of a test's limit, 120 seconds, so that a stuck step fails under its own name before the
  // whole test runs out.
  app.page.setDefaultTimeout(SLOW.timeout / 2);
  projectId = (await command(app.page, "createProject", { level: "k12", name: "Tổ Toán" })).id;
  await app.page.evaluate((id) => location.assign(`#/projects/${id}`), projectId);
}, SLOW.timeout);
afterEach(() => app.close());

vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  // Vitest lifts this mock above the imports, but app is read only when a dialog is asked for, so
  // each test gets the folder of its own app.
  showOpenDialog: async () => join(app.userData, "thông báo.pdf"),
}));

const press = (name: string, within = "", role = "button") =>
  app.page.locator(`${within} ::-p-aria([name="${name}"][role="${role}"])`.trim()).click();
const row = (label: string) => `fieldset[aria-label="${label}"]`;
/**
 * Looks at the first match of the selector only, and reads its joined text, so words split over
 * several elements are found too. A missing element counts as not yet.
 */
const says = (text: string, within = "body") =>
  app.page.waitForFunction(
    (text, within) => document.querySelector(within)?.textContent.includes(text),
    {},
    text,
    within,
  );
const requests = () => app.backend.received("assistant.chat").map(({ body }) => body as ChatInput);

async function scanOf(lines: string[]) {
  const { width, height, data } = await printedPage(lines);
  const picture = await sharp(data, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer();
  const scan = await PDFDocument.create();
  // PDF places are measured from the bottom left. The picture is drawn at half its pixel size, two
  // pixels to a point, and nothing is written as text.
  scan
    .addPage([width / 2, 800])
    .drawImage(await scan.embedPng(picture), { y: 300, width: width / 2, height: height / 2 });
  return scan.save();
}

test(
  "a scan is added, asked about and quoted; the answer becomes a report, and the report a source",
  SLOW,
  async () => {
    const { page } = app;
    const documents = async () => (await command(page, "listDocuments", { projectId })).rows;
    await writeFile(join(app.userData, "thông báo.pdf"), await scanOf(NOTICE));
    await press("Thêm", row("Ngữ cảnh"));
    await says("1 tệp", row("Ngữ cảnh"));
    await expect.poll(documents, SLOW).toMatchObject([{ pagesRead: 1 }]);

    await page.locator(".lx-as-box textarea").click();
    await page.keyboard.type("Nhận xét văn bản về đề kiểm tra");
    // The scan was attached by itself. Taking its chip away before sending must leave the request
    // without any documents, which is checked below.
    await press("Bỏ thông báo.pdf khỏi ngữ cảnh");
    await page.keyboard.press("Enter");
    await page.waitForSelector(".lx-as-answer__foot");
    expect(requests().findLast(({ message }) => message.startsWith("Nhận xét"))).not.toHaveProperty("documents");

    const question = "Các tổ chuyên môn gửi đề kiểm tra khi nào?";
    await page.locator(".lx-as-box textarea").click();
    // The command is entered first and the question follows; the chips have to be there before
    // Enter sends it.
    await page.keyboard.type("/nghiencuu");
    await page.keyboard.press("Enter");
    await page.keyboard.type(question);
    await page.waitForSelector(".lx-as-chips");
    await page.keyboard.press("Enter");
    await page.locator(".lx-as-cite").click();
    // The third line of the notice answers the question, so the viewer opened from the citation
    // must show it, and later the report's list of sources too.
    await says(NOTICE[2]!, ".lx-viewer");
    await page.keyboard.press("Escape");

    await press("Lưu vào dự án");
    await press("Mở báo cáo");
    await says(question, "h1");
    await says("[1]", ".lx-report__sheet");
    await says("thông báo.pdf", ".lx-report__sources");
    await says(NOTICE[2]!, ".lx-report__sources");

    await press("Đổi tên");
    await page.locator("dialog input, [role=dialog] input").fill("Lịch nộp đề");
    await page.keyboard.press("Enter");
    await says("Lịch nộp đề", "h1");

    await press("Tạo slide từ báo cáo");
    // Making slides turns the report into a document of the project, under its new name and ahead
    // of the scan.
    await expect.poll(documents, SLOW).toMatchObject([{ name: "Lịch nộp đề.docx" }, { name: "thông báo.pdf" }]);
  },
);

test("with attaching off, a scan added in the composer is the one reviewed, once it is read", SLOW, async () => {
  const { page } = app;
  await command(page, "saveSettings", { assistantAutoContext: false });
  await writeFile(join(app.userData, "thông báo.pdf"), await scanOf(NOTICE));
  await press("Thêm tệp");
  await says("Đã nạp tệp");
  async function review(answers: number) {
    await page.locator(".lx-as-box textarea").click();
    await page.keyboard.sendCharacter("Nhận xét tệp tôi vừa gửi");
    await page.keyboard.press("Enter");
    // Counts the finished answers exactly, so the second call cannot be satisfied by the first
    // answer.
    await page.waitForFunction((n) => document.querySelectorAll(".lx-as-answer__foot").length === n, {}, answers);
    return requests().findLast(({ message }) => message.startsWith("Nhận xét"));
  }
  // Sent without waiting for the scan to be read, so nothing is claimed about its documents. The
  // second review comes only after a search finds passages, and must then carry the file although
  // attaching is off.
  await review(1);
  const found = async () => (await command(page, "previewDocumentContext", { projectId, query: "học sinh" })).passages;
  await expect.poll(found, SLOW).not.toEqual([]);
  expect((await review(2))?.documents).toMatchObject([{ name: "thông báo.pdf", toanVan: "du" }]);
});

test("a schedule runs with what the teacher wrote into the memory, and the memory is written anew", SLOW, async () => {
  const { page } = app;
  await press("Xem", row("Bộ nhớ"));
  await press("Sửa");
  await page.locator('::-p-aria([name="Nội dung bộ nhớ"])').fill("Lớp 10A yếu hình học");
  await press("Lưu");
  await says("Lớp 10A yếu hình học", ".lx-side__memory");
  await press("Đóng");

  await press("Thêm", row("Lịch hẹn"));
  await page.locator('::-p-aria([name="Tên"][role="textbox"])').fill("Khởi động");
  await page.locator('::-p-aria([name="Yêu cầu gửi cho trợ lý"])').fill("Soạn một câu đố");
  await page.locator('::-p-aria([name="Giờ"][role="combobox"])').fill("19");
  await press("Lưu");
  await says("Hằng ngày lúc 19:00");
  await press("Thao tác với lịch hẹn Khởi động");
  await press("Chạy ngay", "", "menuitem");
  await page.waitForSelector(".lx-as-answer__foot");
  const run = requests().find(({ message }) => message === "Soạn một câu đố");
  // The memory written by hand has to travel in the last entry of the scheduled request's context.
  expect(run?.context.at(-1)?.facts).toMatchObject([{ text: "Lớp 10A yếu hình học" }]);

  await press("Về trang dự án");
  await press("Xem", row("Bộ nhớ"));
  // The answer is put in place before the press, since the request that uses it goes out at once.
  app.backend.next("assistant.chat", { result: () => "**Đang làm**\n- Câu đố khởi động" });
  await press("Cập nhật từ đoạn chat");
  await says("Câu đố khởi động", ".lx-side__memory");
});
