/*
 * Types into the running application without saving, ends it, starts it again on the same
 * user-data folder and checks that the text is still there. The tests share the variable `app`,
 * which a restart replaces, so the helpers read it at each call and a locator made earlier belongs
 * to the closed page. Some checks read the field on the screen, others ask the application for the
 * lesson or deck it has stored.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { matrixOf } from "#core/testing/exam.ts";
import { testFolder } from "#data/testing/store.ts";
import { openApp } from "./app.ts";
import { command, generateExam } from "./exam.ts";
import { generateTeach } from "./teach.ts";

let app: Awaited<ReturnType<typeof openApp>>;
beforeEach(async () => {
  app = await openApp({ userData: testFolder() });
});
afterEach(() => app.close());

const PATIENCE = { timeout: 60_000 };
const named = (role: string, name: string) =>
  app.page.locator(`::-p-aria([name="${name}"][role="${role}"])`).setTimeout(PATIENCE.timeout);
const open = (hash: string) => app.page.evaluate((hash) => location.assign(hash), hash);

/** The program ends itself, as it does for an update, and gives its page no notice. */
async function restartOn(hash: string) {
  await app.close();
  // Passing on the old folder is what lets the second start find the work of the first.
  app = await openApp({ userData: app.userData });
  await open(hash);
}

test("the last key in a plan and in its setup outlives the program", { timeout: 240_000 }, async () => {
  const { artifactId, hash } = await generateTeach(app.page, "lesson");
  await open(hash);
  await named("textbox", "Giáo viên").fill("Bản đồ");
  await restartOn(hash);
  const field = await named("textbox", "Giáo viên").waitHandle();
  expect(await field.evaluate((element) => (element as HTMLTextAreaElement).value)).toBe("Bản đồ");

  await named("button", "1. Thiết lập").click();
  await named("button", "Bỏ thay đổi").click();
  await named("button", "Sửa thiết lập").click();
  await named("textbox", "Mong muốn của thầy cô").fill("Có trò chơi");
  await restartOn(`${hash}?step=setup`);
  // Reads the stored lesson and not the field, so the text must have got from the page into the
  // plan. It is polled because that may happen only after the page has opened.
  const wish = async () => (await command(app.page, "getLesson", { artifactId })).model.setup.ghiChu;
  await expect.poll(wish, PATIENCE).toBe("Có trò chơi");
});

test("a slide's text that is still being edited outlives the program", { timeout: 300_000 }, async () => {
  const { artifactId, hash } = await generateTeach(app.page, "deck");
  await open(hash);
  const frame = await (await app.page.waitForSelector(".lx-slides iframe", PATIENCE))!.contentFrame();
  await frame.locator(".lx-dang-sua .lx-on h1").setTimeout(PATIENCE.timeout).click();
  await frame.waitForSelector("[contenteditable=true]");
  await app.page.keyboard.sendCharacter("Việt");
  // Without this wait the program could end before the text has reached localStorage, and the test
  // would fail by chance.
  await app.page.waitForFunction(() => JSON.stringify(localStorage).includes("Việt"));
  await restartOn(hash);
  const stored = async () => (await command(app.page, "getDeck", { artifactId })).model.slides[0]!.html;
  await expect.poll(stored, PATIENCE).toContain("Việt");
});

test("a question and a message that are being written outlive the program", { timeout: 240_000 }, async () => {
  const { hash } = await generateExam(app.page, { matrix: matrixOf([4, 0, 0, 0]) });
  await open(hash);
  await named("button", "Sửa Câu 2").click();
  await named("textbox", "Phương án B").fill("Bốn");
  await app.page.locator(".lx-as-box textarea").fill("Câu này khó");
  await restartOn(hash);
  await named("textbox", "Phương án B").wait();
  const texts = () => app.page.$$eval("textarea", (fields) => fields.map(({ value }) => value));
  // The screen may hold other textareas, so only these two values are looked for, in whatever
  // order.
  await expect.poll(texts, PATIENCE).toEqual(expect.arrayContaining(["Bốn", "Câu này khó"]));

  await open("#/home");
  await app.page.waitForSelector(".lx-as-composer--hero textarea:focus");
  await app.page.keyboard.type("!");
  // The list is exact: one textarea, where "!" lands behind the restored "Câu này khó" because the
  // caret stood at its end.
  await expect.poll(texts, PATIENCE).toEqual(["Câu này khó!"]);
});
