/*
 * Drives the assistant's panel in the real application by keyboard, input method and scrolling.
 * Before each test a fresh application generates a small exam, opens it and puts the focus in the
 * composer, so a test can type at once. What the page shows is polled, since it settles after a
 * key at its own pace; what was asked of the AI is read from the development backend's record.
 * Answers that matter to a test are scripted or held on that backend before the message that
 * fetches them is sent.
 */
import type { KeyInput } from "puppeteer-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ChatInput } from "#core/assistant/input.ts";
import { range } from "#core/base/lists.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "./app.ts";
import { generateExam } from "./exam.ts";

const COMPOSER = "Hỏi hoặc giao việc cho trợ lý";
/**
 * Serves whole as the options of a test, and by its number as the limit of the setup hook and of
 * the page's waits, which Puppeteer would otherwise end after 30 seconds.
 */
const SLOW = { timeout: 120_000 };

let app: Awaited<ReturnType<typeof openApp>>;
beforeEach(async () => {
  app = await openApp();
  app.page.setDefaultTimeout(SLOW.timeout);
  await app.page.setViewport({ width: 1280, height: 600 });
  const { hash } = await generateExam(app.page, { matrix: matrixOf([2, 0, 0, 0]) });
  // Only the hash changes, so the loaded page moves to the exam without a reload. The hash is
  // passed as an argument because the function runs in the page and sees no variable of the test.
  await app.page.evaluate((hash) => location.assign(hash), hash);
  await app.page.waitForSelector("article");
  await app.page.locator(".lx-as-box textarea").click();
}, SLOW.timeout);
afterEach(() => app.close());

const press = (name: string) => app.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const says = (text: string) => app.page.locator(`::-p-text(${text})`).wait();
/**
 * `read` runs in the page, so it must not use anything from around it. The matcher that follows
 * has to be awaited, or nothing is checked.
 */
const soon = <Value>(read: () => Value) => expect.poll(() => app.page.evaluate(read), { timeout: 15_000 });
/**
 * A field answers with its label, a menu entry or button without one with its text.
 */
const focus = () => soon(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
const draft = () => soon(() => document.querySelector<HTMLTextAreaElement>(".lx-as-box textarea")?.value);
const questions = () => app.backend.received("assistant.chat").map(({ body }) => body as ChatInput);

async function keys(...names: KeyInput[]) {
  for (const name of names) await app.page.keyboard.press(name);
}

/**
 * The held key is let go again, or it would change the meaning of the keys pressed after it.
 */
async function withKey(held: KeyInput, name: KeyInput) {
  await app.page.keyboard.down(held);
  await keys(name);
  await app.page.keyboard.up(held);
}

test("a teacher picks a skill, asks and moves through the panel by keyboard alone", SLOW, async () => {
  // Two presses down reach the second skill and two up lead back to the composer, where the slash
  // still stands, so that "giai" completes it.
  await keys("/", "ArrowDown", "ArrowDown");
  await focus().toBe("/slides Slide");
  await keys("ArrowUp", "ArrowUp");
  await focus().toBe(COMPOSER);
  await app.page.keyboard.type("giai");
  await keys("Enter");
  await draft().toBe("");

  await keys("Tab", "Tab", "Tab");
  await focus().toBe("Kiểu trả lời: Giải bài");
  await keys("Enter", "ArrowDown", "Enter");
  await focus().toBe("Kiểu trả lời: Câu hỏi");

  await withKey("Control", "j");
  await focus().toBe("Mở trợ lý");
  await keys("Enter");
  await focus().toBe(COMPOSER);
  await app.page.keyboard.type("Ra 2 câu");
  await withKey("Shift", "Enter");
  await app.page.keyboard.type("về tập hợp");
  // The second Enter must send nothing: the comparison below asks for a list of exactly one
  // question, with the line break from Shift and Enter inside its message.
  await keys("Enter", "Enter");
  await says("Thêm 3 câu mức vận dụng");
  expect(questions()).toMatchObject([{ message: "Ra 2 câu\nvề tập hợp", kieu: "cau_hoi", screen: "exam" }]);

  // Each Escape closes one thing: the dialog, the menu, and only then the wide panel.
  await press("Mở rộng toàn màn");
  await focus().toBe("Thu về panel");
  for (const opener of ["Báo lỗi hiển thị", "Kiểu trả lời: Câu hỏi"]) {
    await press(opener);
    await keys("Escape");
    await focus().toBe(opener);
  }
  await keys("Escape");
  await focus().toBe("Mở rộng toàn màn");

  // Closing the history gives the focus back to its button, so Enter opens it again; choosing the
  // current conversation leads to the composer instead.
  await press("Lịch sử trò chuyện");
  await press("Đóng lịch sử trò chuyện");
  await focus().toBe("Lịch sử trò chuyện");
  await keys("Enter");
  await app.page.locator(".lx-as-history [aria-current]").click();
  await focus().toBe(COMPOSER);
});

test("keys that belong to an input method send nothing, answer nothing and close nothing", SLOW, async () => {
  // Puppeteer's keyboard has no way to leave a word half composed, so these events go to the
  // browser directly.
  const session = await app.page.createCDPSession();
  const compose = (text: string) =>
    session.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  // Browsers report key code 229 for a key that an input method is handling, whatever the key is.
  const composingKey = (key: string) =>
    session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key, windowsVirtualKeyCode: 229 });

  const asksBack = `::hoi ${JSON.stringify({ cau: "Lớp nào?", chon: ["Lớp 10", "Lớp 11"] })}`;
  app.backend.next("assistant.chat", { result: () => asksBack });
  await compose("soạn đê");
  // The word is still being composed. Were this Enter to send, the first message recorded would be
  // "soạn đê", not "soạn đề".
  await composingKey("Enter");
  await session.send("Input.insertText", { text: "soạn đề" });
  await keys("Enter");
  await app.page.waitForSelector(".lx-as-ask");

  // One way of typing Vietnamese writes its marks with digits.
  for (const key of ["1", "Escape"]) await composingKey(key);
  // A plain 2 picks the second choice. Had the composed 1 or Escape counted, the card would have
  // been answered with "Lớp 10" or closed.
  await keys("2", "Enter");
  await expect
    .poll(() => questions().map(({ message }) => message), { timeout: 15_000 })
    .toEqual(["soạn đề", "Lớp 11"]);
});

test("a long question card scrolls, and leaves the send button in the window", SLOW, async () => {
  // The phrase has 26 characters, so nine of them give 234: enough for the 200 asked for at most.
  const words = (length: number) => "phương án nào hợp với lớp ".repeat(9).slice(0, length);
  const asked = `::hoi ${JSON.stringify({ cau: `${words(150)}?`, chon: range(4).map((n) => `${words(75)}${n}`) })}`;
  // Two cards that differ only in their first question mark, so skipping the first one leads to
  // "2/2".
  app.backend.next("assistant.chat", { result: () => `${asked}\n${asked.replace("?", "!")}` });
  await app.page.keyboard.type("Soạn đề\n");
  await app.page.waitForSelector(".lx-as-ask");
  await app.page.keyboard.sendCharacter(words(200).repeat(3));
  // 600 is the height that the setup gave the window.
  await soon(() => document.querySelector(".lx-as-box__send")!.getBoundingClientRect().bottom).toBeLessThan(600);
  await press("Bỏ qua");
  await says("2/2");
});

test(
  "the log follows a long answer until the teacher scrolls up; one that ends unseen leaves a dot",
  SLOW,
  async () => {
    const fromEnd = () =>
      soon(() => {
        const { scrollHeight, scrollTop, clientHeight } = document.querySelector('[role="log"]')!;
        return scrollHeight - scrollTop - clientHeight;
      });
    const result = () =>
      range(60)
        .map((n) => `::proposal Việc thứ ${n}.`)
        .join("\n");
    // The answer stops part of the way, so the scrolling below happens while more is still to
    // come.
    const longAnswer = app.backend.hold("assistant.chat", { result, afterEvents: 30 });
    await app.page.keyboard.type("Giải chi tiết\n");
    await says("Việc thứ 29.");
    await fromEnd().toBeLessThan(2);

    // The rest is released only after the scroll has ended, or it could arrive before the log has
    // noticed the teacher's move. The event comes only if the log really moved, which the check
    // above ensures.
    await app.page.$eval('[role="log"]', (log) => {
      log.scrollTop = 0;
      return new Promise((resolve) => log.addEventListener("scrollend", resolve));
    });
    longAnswer.release();
    await app.page.waitForSelector(".lx-as-answer__foot");
    await soon(() => document.querySelector('[role="log"]')!.scrollTop).toBe(0);

    const unseen = app.backend.hold("assistant.chat");
    await app.page.keyboard.type("Cảm ơn\n");
    // The request has reached the backend before the panel closes, so the answer is under way then
    // and ends unseen. The new question has also brought the log back to its end.
    await unseen.arrived;
    await fromEnd().toBeLessThan(2);
    await press("Thu gọn panel");
    unseen.release();
    await says("Có câu trả lời mới");
  },
);
