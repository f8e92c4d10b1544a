/*
 * Tests lesson plans and slide decks in the running app, from making them to export and
 * presentation. Work starts from a generated plan or deck, or in the first test from a topic typed
 * into the page; the page is then driven like a user would, and commands read back what is stored.
 * Slides live in iframes that are replaced when their page changes, so a frame must be fetched
 * anew after a change. The helpers all use the app that was opened for the current test.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { PDFDocument } from "@cantoo/pdf-lib";
import { strFromU8, unzipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";
import { generateTeach } from "./teach.ts";

let app: Awaited<ReturnType<typeof openApp>>;
beforeEach(async () => {
  app = await openApp();
  await app.page.setViewport({ width: 1280, height: 600 });
});
afterEach(() => app.close());

let fileName: string;
// The system's own dialog is the one thing that no page can answer.
vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  // Both names are read when the dialog is asked for, so exportAs has to set the file name before
  // it presses anything.
  showSaveDialog: async () => join(app.userData, fileName),
}));

const PATIENCE = { timeout: 60_000 };
const named = (role: string, name: string) => app.page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
const press = (name: string) => named("button", name).click();
const says = (text: string) => app.page.locator(`::-p-text(${text})`).setTimeout(PATIENCE.timeout).wait();
/**
 * Takes the last button in the footer beside the dialog's message, whatever that button is called.
 */
const confirm = () => app.page.locator(".ui-dialog__message ~ footer button:last-child").click();
const open = (hash: string) => app.page.evaluate((hash) => location.assign(hash), hash);

async function exportAs(button: string, name: string) {
  fileName = name;
  await press("Xuất");
  await press(button);
  // The file is read only after the page reports it as saved; before that it could be absent or
  // incomplete.
  await says(`Đã lưu ${name}.`);
  return readFile(join(app.userData, name));
}

/** As an input method for Vietnamese does: it takes letters back, and sends them again with their marks. */
async function typeViet() {
  // " Vie" loses its e, then gets "ệ" and "t", so " Việt" is added at the caret. Whoever calls
  // this must have put the caret where the word belongs.
  const { keyboard } = app.page;
  await keyboard.type(" Vie");
  await keyboard.press("Backspace");
  await keyboard.sendCharacter("ệ");
  await keyboard.type("t");
}

/** Not waited for: the key ends the frame that gets it, which may then never confirm it. */
const leaveShow = () => void app.page.keyboard.press("Escape").catch(() => {});

test("from a topic to an approved lesson plan and its PDF", { timeout: 180_000 }, async () => {
  const { page } = app;
  const { id } = await command(page, "createProject", { level: "k12", name: "Toán 10A1" });
  await open(`#/projects/${id}`);
  await press("Soạn bài dạy");
  await named("textbox", "Tên bài dạy").fill("Mệnh đề kéo theo");
  await press("Tạo");

  await press("Sửa thiết lập");
  await press("Header");
  await named("textbox", "Trường").fill("THPT Chu Văn An");
  // No pause: the generation has to save the last change first.
  await press("Xong");
  await press("Soạn giáo án ngay");

  await named("textbox", "Về kiến thức").fill("Hiểu tiếng");
  await typeViet();
  // Leaving with unsaved words brings up a question. Staying must keep them, so that the save
  // which follows still has them.
  await press("3. Xuất");
  await press("Ở lại");
  await press("Lưu");
  await says("Đã lưu, phép kiểm đã chạy lại.");
  await says("Giáo án đã sửa sau lần thẩm định này.");

  await press("3. Xuất");
  await says("Trường: THPT Chu Văn An");
  await says("- Hiểu tiếng Việt");
  await press("Kiểm tra và duyệt");
  await press("Duyệt");
  await confirm();
  await says("Đã duyệt. Bản xuất của phiên bản này không mang dấu VELMORA.");
  await press("Đóng");
  const pdf = await PDFDocument.load(await exportAs("Xuất PDF", "giao-an.pdf"));
  expect(pdf.getPageCount()).toBeGreaterThan(2);
});

test("words typed into a plan outlive a slow save, a job and the window", { timeout: 180_000 }, async () => {
  const { page } = app;
  const { artifactId, hash } = await generateTeach(page, "lesson");
  const { version } = await command(page, "getLesson", { artifactId });
  // The save below thus starts from an approved version; it asks to be confirmed and leads to
  // version 2.
  await command(page, "approveLesson", { artifactId, versionId: version.id, revision: version.revision });
  await open(hash);
  const field = named("textbox", "Giáo viên");
  const text = () => field.map((element) => (element as HTMLTextAreaElement).value).wait();

  await field.fill("Bản đồ");
  await press("Lưu");
  // The next words come in the very task that sends the save, before any answer can.
  await page.waitForSelector(".ui-dialog__message");
  await (await field.waitHandle()).evaluate(async (element) => {
    document.querySelector<HTMLElement>(".ui-dialog__message ~ footer button:last-child")!.click();
    // Gives way for one microtask only: promises that the click settled may go on, but no answer
    // from outside can come in between.
    await Promise.resolve();
    (element as HTMLTextAreaElement).focus();
    document.execCommand("insertText", false, " nước");
  });
  await says("v2 · Sửa tay");
  await typeViet();
  // Only "Bản đồ" was in the save. " nước" came while it ran and " Việt" after it, and neither may
  // be lost when the new version arrives.
  expect(await text()).toBe("Bản đồ nước Việt");

  const draft = (await command(page, "getLesson", { artifactId })).version;
  // Holding the review keeps the job running for as long as the test needs to see the field
  // disabled. Releasing it lets the job end while the field still has unsaved words.
  const review = app.backend.hold("k12.lesson.review");
  const base = { artifactId, versionId: draft.id, revision: draft.revision };
  await command(page, "startLessonJob", { ...base, regenerate: false, reviewOnly: true });
  await page.waitForSelector("textarea:disabled");
  review.release();
  await says("Lưu giáo án trước khi thẩm định lại.");
  expect(await text()).toBe("Bản đồ nước Việt");

  await field.fill("Bản đồ nước Việt Nam");
  await page.reload();
  // These words were never saved as a version, so they have to come back from what the page kept
  // of the draft. Once the changes are dropped, the text is again that of version 2.
  expect(await text()).toBe("Bản đồ nước Việt Nam");
  await press("1. Thiết lập");
  await press("Bỏ thay đổi");
  await press("2. Giáo án");
  expect(await text()).toBe("Bản đồ");
});

/** Waits until a new page has replaced the one before it. */
async function shownFrame(within: string) {
  // During a change the old and the new iframe stand side by side, and neither is an only child.
  // The slide inside is waited for as well, since the frame exists before its content.
  const element = await app.page.waitForSelector(`${within} .lx-deck-frame > iframe:only-child`, PATIENCE);
  const frame = await element!.contentFrame();
  await frame.waitForSelector(".lx-slide.lx-on", PATIENCE);
  return frame;
}
/**
 * Counts slides from 1, and gives 0 while none is shown.
 */
const shownSlide = (within: string) =>
  shownFrame(within).then((frame) =>
    frame.$$eval(".lx-slide", (all) => all.findIndex((each) => each.matches(".lx-on")) + 1),
  );

test("words typed into a slide outlive the page's change and a request to the assistant", {
  timeout: 300_000,
}, async () => {
  const { page } = app;
  const { artifactId, hash } = await generateTeach(page, "deck");
  const read = () => command(page, "getDeck", { artifactId });
  await open(hash);
  const frame = await shownFrame(".lx-slides");
  // Measured before the save, because the frame that holds this paragraph is about to be replaced.
  const next = (await (await frame.waitForSelector(".lx-dang-sua .lx-on h1 + p"))!.boundingBox())!;
  await frame.click(".lx-on h1");
  await page.keyboard.type("A");
  await page.keyboard.press("Enter");

  // The next click comes while the page of that save loads.
  await page.waitForSelector(".lx-slides iframe + iframe", PATIENCE);
  // Two pixels from the right edge, at half the height, puts the caret at the end of the line. The
  // click goes to a place on the page, so it needs no frame to be ready.
  await page.mouse.click(next.x + next.width - 2, next.y + next.height / 2);
  await typeViet();
  await page.click("textarea");
  await page.keyboard.sendCharacter("Rút gọn slide này");
  await page.keyboard.press("Enter");
  await says("Bản đề xuất");
  // The word was typed while the page changed and was followed at once by a request to the
  // assistant, yet it has to be in the stored slide.
  expect((await read()).model.slides[0]!.html).toContain(" Việt");

  const { slides } = (await read()).model;
  // List items count from 1 in the selector, so a solution on the slide at index 4 means the fifth
  // item.
  await page.click(
    `.lx-preview__places li:nth-child(${slides.findIndex(({ html }) => /data-lx-giai/.test(html)) + 1}) button`,
  );
  const hiddenParts = async () =>
    (await shownFrame(".lx-slides")).$$eval(
      "[data-buoc], .lx-on [data-lx-giai]",
      (parts) =>
        parts
          .map((part) => getComputedStyle(part))
          .filter(({ opacity, display }) => opacity === "0" || display === "none").length,
    );
  // In the editor, the parts that appear step by step and the solutions must all be visible, or
  // they could not be edited.
  await expect.poll(hiddenParts, PATIENCE).toBe(0);
});

test("a slide that runs away is ended, and the show goes on without its script", { timeout: 300_000 }, async () => {
  const { page } = app;
  const { artifactId, hash } = await generateTeach(page, "deck");
  {
    // The block ends the life of this second connection to the store, so it is closed before the
    // deck is opened.
    using db = new DatabaseSync(join(app.userData, "store/lessora.db"));
    db.prepare(
      "UPDATE artifact_version SET model_json = json_set(model_json, '$.slides[1].js', ?) WHERE artifact_id = ?",
    ).run("return { enter() { for (;;); } }", artifactId);
  }
  await open(hash);
  await shownFrame(".lx-slides");
  await press("Trình chiếu");
  // LX.go counts from 0, so this enters the second slide, the one whose script was made endless.
  await (await shownFrame(".lx-presenter")).evaluate("LX.go(1)");
  await says("Slide 2 bị treo");
  // The show has to come back on the slide that hung, not at the start, and Home must then work
  // from there.
  await expect.poll(() => shownSlide(".lx-presenter"), PATIENCE).toBe(2);
  // A key goes to whatever has the focus, so Home waits until the presenter itself no longer holds
  // it. The same wait stands before End in the last test.
  await page.waitForSelector(".lx-presenter iframe:focus, .lx-presenter:not(:focus)");
  await page.keyboard.press("Home");
  await expect.poll(() => shownSlide(".lx-presenter"), PATIENCE).toBe(1);
  leaveShow();
  await page.waitForSelector(".lx-presenter", { hidden: true });

  // The editor's frame dies at once, as when the system takes its memory back.
  const frame = await shownFrame(".lx-slides");
  const target = await page.browser().waitForTarget((one) => one.url() === frame.url());
  // Not waited for, since a crashed page may never answer; the catch keeps that from failing the
  // test.
  (await target.createCDPSession()).send("Page.crash").catch(() => {});
  await says("Có slide bị treo");
  await press("Slide sau");
  await expect.poll(() => shownSlide(".lx-slides"), PATIENCE).toBe(2);
});

test("a slide cannot take the keys, nor keep Escape where the full screen is refused", {
  timeout: 300_000,
}, async () => {
  const { page } = app;
  await open((await generateTeach(page, "deck")).hash);
  await (await shownFrame(".lx-slides")).evaluate(async () => {
    // What a driver runs counts as a press, which lets the frame take the focus for five seconds.
    await new Promise((done) => setTimeout(done, 6000));
    document.body.tabIndex = 0;
    document.body.focus();
  });
  // The wait inside the frame outlasts the five seconds, so a focus taken now would be the slide's
  // own doing.
  expect(await page.evaluate("document.activeElement.tagName")).not.toBe("IFRAME");
  // Replaced in the page itself, so that every request for full screen fails and the show has to
  // run without it.
  await page.evaluate("Element.prototype.requestFullscreen = () => Promise.reject(new Error())");
  await press("Trình chiếu");
  const frame = await shownFrame(".lx-presenter");
  await page.waitForFunction("document.activeElement.matches('iframe')", { polling: 50 });
  // Keeps the frame too busy to handle any key. The call never returns, so it is not waited for.
  frame.evaluate("for (;;);").catch(() => {});
  // Once the frame is ended, the presenter itself has the focus.
  await page.waitForFunction("!document.activeElement.matches('iframe')", { polling: 50 });
  expect(await page.evaluate("document.activeElement.tagName")).toBe("BODY");
  leaveShow();
  await page.waitForSelector(".lx-presenter", { hidden: true });
});

test("a deck is edited in place, presented, and saved as PowerPoint", { timeout: 300_000 }, async () => {
  const { page } = app;
  const { artifactId, hash } = await generateTeach(page, "deck");
  const stored = async () => (await command(page, "getDeck", { artifactId })).model.slides[0]!.html;
  const before = await stored();
  await open(hash);

  async function retitle(title: string) {
    const frame = await shownFrame(".lx-slides");
    await frame.locator(".lx-dang-sua .lx-on h1").click();
    await frame.waitForSelector("[contenteditable=true]");
    // Selects the whole title, so that typing replaces it rather than adding to it.
    await frame.evaluate(() => getSelection()!.selectAllChildren(document.activeElement!));
    await page.keyboard.type(title);
    await typeViet();
    await page.keyboard.press("Enter");
    await expect.poll(stored, PATIENCE).toContain(`${title} Việt`);
    // The save brings a new page. Only after the old frame is gone does shownFrame surely give the
    // one with the new title, which is returned for the caller to watch.
    await expect.poll(() => frame.detached, PATIENCE).toBe(true);
    return shownFrame(".lx-slides");
  }
  const edited = await retitle("Đất");
  await press("Hoàn tác");
  await expect.poll(stored, PATIENCE).toBe(before);
  // Undoing replaces the page too. Without this wait, the next title could be typed into a frame
  // that is about to go.
  await expect.poll(() => edited.detached, PATIENCE).toBe(true);
  await retitle("Toán học");

  await press("Slide sau");
  await press("Trình chiếu");
  // The show starts on the slide that was open in the editor, not on the first.
  await expect.poll(() => shownSlide(".lx-presenter"), PATIENCE).toBe(2);
  await page.waitForSelector(".lx-presenter iframe:focus, .lx-presenter:not(:focus)");
  await page.keyboard.press("End");
  const last = (await command(page, "getDeck", { artifactId })).model.slides.length;
  await expect.poll(() => shownSlide(".lx-presenter"), PATIENCE).toBe(last);

  const lost = await shownFrame(".lx-presenter");
  // A slide that leads its frame elsewhere must lose that frame, and the show goes on in a new one
  // at the same slide.
  await lost.evaluate(() => location.assign("https://example.invalid/"));
  await expect.poll(() => lost.detached, PATIENCE).toBe(true);
  await expect.poll(() => shownSlide(".lx-presenter"), PATIENCE).toBe(last);
  leaveShow();
  await page.waitForSelector(".lx-presenter", { hidden: true });
  await says(`${last} / ${last}`);
  // Back in the editor, the slide last presented is the one that is open.
  await expect.poll(() => shownSlide(".lx-slides"), PATIENCE).toBe(last);

  await press("3. Xuất");
  const files = unzipSync(await exportAs("Xuất PPTX", "slide.pptx"));
  // A PPTX file is a zip archive with one XML file for each slide. The pattern passes over the
  // relationship files, which lie in a folder below.
  expect(Object.keys(files).filter((name) => /^ppt\/slides\/slide\d+\.xml$/.test(name))).toHaveLength(last);
  expect(strFromU8(files["ppt/slides/slide1.xml"]!)).toContain("Toán học Việt");
});
