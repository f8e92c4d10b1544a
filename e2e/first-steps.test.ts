/*
 * Follows a teacher's first steps through whole screens: the welcome with its guided tour, and the
 * road from a question on the home screen to a project, a research report and a source made from
 * it. Both tests open the same small window through one helper, which also sees to closing the
 * application. They act through roles and names, as someone without a mouse would find them, and
 * read from the application's commands what the screen does not show.
 */
import type { Page } from "puppeteer-core";
import { expect, onTestFinished, test } from "vitest";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

/** Each passes through half a dozen screens, which a busy machine takes its time to load. */
const LONG_ROAD = { timeout: 120_000 };

async function openSmallWindow(given?: Parameters<typeof openApp>[0]) {
  const { page, close } = await openApp(given);
  // Registered before anything else can fail, so the application is closed after a failed test
  // too.
  onTestFinished(close);
  await page.setViewport({ width: 1280, height: 600 });
  const find = (role: string, name: string) => page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
  return { page, find, press: (name: string) => find("button", name).click() };
}

/** Whether the tour's dialog lies inside the window, and clear of what it points at. */
const tourDialogFits = (page: Page) =>
  page.evaluate(() => {
    // Both rectangles are measured in one call, so that they belong to the same layout.
    const [box, ring] = [".lx-tour", ".lx-tour__ring"].map((part) =>
      document.querySelector(part)!.getBoundingClientRect(),
    ) as [DOMRect, DOMRect];
    // An edge in common counts as fitting: a dialog that starts at 240 is clear of a ring that
    // ends at 240.
    const inside = box.left >= 0 && box.top >= 0 && box.right <= innerWidth && box.bottom <= innerHeight;
    return (
      inside && (box.left >= ring.right || box.right <= ring.left || box.top >= ring.bottom || box.bottom <= ring.top)
    );
  });

test("a new teacher is welcomed, and shown round the sample project by keyboard", LONG_ROAD, async () => {
  const { page, find, press } = await openSmallWindow({ welcome: true });
  await press("Bắt đầu tham quan");
  const titles = [
    "Thanh bên",
    "Trợ lý Lessora",
    "Soạn đề, soạn bài dạy",
    "Dự án mẫu",
    "Kiểm tra và xuất",
    "Cài đặt",
    "Trợ giúp",
  ];
  for (const title of titles) {
    await find("dialog", title).wait();
    // Each step must move the focus to its title. Comparing it together with the fit names the
    // step when only the fit fails.
    expect([await page.evaluate(() => document.activeElement?.textContent), await tourDialogFits(page)]).toEqual([
      title,
      true,
    ]);
    // On the last title this key ends the tour, which the stored status below confirms.
    await page.keyboard.press("ArrowRight");
  }
  await expect.poll(async () => (await command(page, "getOnboarding", {})).state.status).toBe("done");

  // Only the part after the hash changes, so the running page goes to the home screen without
  // loading again.
  await page.goto(`${page.url().split("#")[0]}#/home`);
  await find("status", "Đã xong 1 trên 5 việc").wait();
});

test(
  "a question on the home screen becomes a chat, and one in a project becomes a report and then a source",
  LONG_ROAD,
  async () => {
    const { page, find, press } = await openSmallWindow();
    async function ask(question: string) {
      await find("textbox", "Hỏi hoặc giao việc cho trợ lý").fill(question);
      await page.keyboard.press("Enter");
      // The wide panel is the sign that the question was taken, on the home screen as in a
      // project.
      await find("region", "Trợ lý Lessora, mở rộng toàn màn").wait();
    }

    await ask("Parabol là gì?");
    await page.locator(".lx-as-log .lx-md").wait();
    await press("Cuộc trò chuyện mới");
    await press("Tạo dự án đầu tiên");
    await find("radio", "Phổ thông").click();
    await find("textbox", "Tên dự án").fill("Sinh 11");
    await page.keyboard.press("Enter");
    await find("heading", "Sinh 11").wait();

    // The kind of answer is chosen before asking, because it decides whether the question brings a
    // chat or a report.
    await press("Kiểu trả lời: Trò chuyện");
    await find("menuitemradio", "Nghiên cứu sâu").click();
    await ask("Quang hợp ở thực vật");
    await press("Lưu vào dự án");
    await press("Về trang dự án");
    await page.locator(".lx-items__row--research .lx-items__open").click();
    await find("navigation", "Mục lục").wait();
    await press("Tạo slide từ báo cáo");
    await page.locator("[role=dialog]").wait();

    // Read through the commands, as the dialog does not show it: asking for slides has stored the
    // report as a document, named after the question.
    const [project] = (await command(page, "listProjects", {})).rows;
    const { rows } = await command(page, "listDocuments", { projectId: project!.id });
    expect(rows.map(({ name }) => name)).toEqual(["Quang hợp ở thực vật.docx"]);
  },
);
