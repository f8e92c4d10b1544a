/** What only a real browser does to an editor: copying, pasting, double clicks, and a low window. */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ExamItemsOutput } from "#core/exam/skills.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "./app.ts";
import { command, generateExam } from "./exam.ts";
import { generateTeach } from "./teach.ts";

/**
 * One application serves every test here, so window size, projects and scripted answers carry over
 * from one to the next. The test that narrows the window stands last.
 */
let app: Awaited<ReturnType<typeof openApp>>;
beforeAll(async () => {
  app = await openApp();
  app.page.setDefaultTimeout(60_000);
  await app.page.setViewport({ width: 1280, height: 600 });
});
afterAll(() => app.close());

const named = (role: string, name: string) => app.page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
const open = (hash: string) => app.page.evaluate((hash) => location.assign(hash), hash);
const says = (text: string) => app.page.waitForFunction((text) => document.body.textContent.includes(text), {}, text);
const focusedText = () => app.page.evaluate(() => (document.activeElement as HTMLTextAreaElement).value);

/**
 * The old text is selected first, so that the new one takes its place. It arrives as a single
 * input, like a paste, and not key by key.
 */
async function replaceText(label: string, text: string) {
  await named("textbox", label).click();
  await app.page.evaluate(() => (document.activeElement as HTMLTextAreaElement).select());
  await app.page.keyboard.sendCharacter(text);
}

/** Nothing lies over its first line. */
const isInSight = (selector: string) =>
  app.page.$eval(selector, (element) => {
    // The topmost element at a point 20 pixels in from the corner must be the element or lie
    // within it. Outside the window there is none, which counts as out of sight.
    const { left, top } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + 20, top + 20));
  });

/** Every field on the way takes the focus in sight. */
async function tabUntil(last: string) {
  // Ends only when something that matches `last` has the focus; if nothing ever does, the test's
  // time limit ends it. The sight of a field is polled because scrolling to it may take a moment.
  while (!(await app.page.$(`${last}:focus`))) {
    if (await app.page.$(":is(.ui-input, .ui-textarea, .ui-select):focus"))
      await expect.poll(() => isInSight(":focus")).toBe(true);
    await app.page.keyboard.press("Tab");
  }
}

test("formulas are copied as they were typed, a line each, from questions out of sight too", async () => {
  const reaction = String.raw`$\ce{Fe + H2SO4 -> FeSO4 + H2 ^}$`;
  const [half, ...others] = [String.raw`$\frac{1}{2}$`, "$x^2$ m", reaction, "4"] as const;
  app.backend.next("k12.exam.items", {
    // Keeps the questions that the backend made and changes only their four choices, so each
    // question holds every formula once.
    result: (made) => ({
      questions: (made as ExamItemsOutput).questions.map((question) => ({ ...question, phuongAn: [half, ...others] })),
    }),
  });
  await open((await generateExam(app.page, { matrix: matrixOf([9, 0, 0, 0]) })).hash);
  await app.page.waitForSelector("article li .mfrac");
  await app.page.evaluate(() => {
    // As if she had begun within the first formula.
    getSelection()!.selectAllChildren(document.body);
    // The copy must still hold the first formula whole, though the selection starts inside it: the
    // first line below is compared with `half`.
    getSelection()!.getRangeAt(0).setStart(document.querySelector("article li .mfrac")!, 0);
  });
  await app.page.keyboard.down("Control");
  // A key sent by the driver does not by itself run the browser's copy or paste; the command given
  // with it does.
  await app.page.keyboard.press("c", { commands: ["copy"] });
  await app.page.focus(".lx-as-box textarea");
  await app.page.keyboard.press("v", { commands: ["paste"] });
  await app.page.keyboard.up("Control");
  const text = await focusedText();
  // No formula is left unrendered, those far down the page included.
  expect(await app.page.$$("[data-tex]:not(:has(.katex))")).toEqual([]);
  const lines = text.split("\n");
  // Nine questions with one such choice each give nine lines, the partly selected first one among
  // them.
  expect(lines.filter((line) => line === half)).toHaveLength(9);
  expect([lines[0], lines.includes("$x^2$ m"), lines.includes(reaction)]).toEqual([half, true, true]);
});

test("a plan is saved whole or not at all, whatever was pasted into it", async () => {
  const { artifactId, hash } = await generateTeach(app.page, "lesson");
  await open(hash);
  // The vertical tab becomes a line break and the control character a space, which makes five
  // lines: "a", "b c", "d", "e", "f". The field takes four.
  await replaceText("Năng lực số", "a\vb\x01c\nd\ne\nf");
  await replaceText("a) Mục tiêu", "x".repeat(2001));
  await says("Ô này chứa tối đa 2.000 ký tự");
  await replaceText("a) Mục tiêu", "x".repeat(1998));
  // The notice has to go first, or the wait for its return below would be met by the old one.
  await app.page.waitForSelector("::-p-text(Ô này chứa tối đa)", { hidden: true });
  const inputMethod = await app.page.createCDPSession();
  // Six letters on top of 1998 would make 2004, so the notice must come back for a word from an
  // input method too.
  await inputMethod.send("Input.imeSetComposition", { text: "trường", selectionStart: 6, selectionEnd: 6 });
  await app.page.keyboard.sendCharacter("trường");
  await says("Ô này chứa tối đa 2.000 ký tự");
  await named("button", "Lưu").click();
  await says('Chưa lưu được mục "Năng lực số". Tối đa 4 dòng, hiện có 5 dòng.');
  expect([await focusedText(), await isInSight(":focus")]).toEqual(["a\nb c\nd\ne\nf", true]);

  // The refusal left the caret at the end of the field at fault, so this deletes the "f". The
  // empty last line that remains is not saved.
  await app.page.keyboard.press("Backspace");
  await named("button", "Lưu").click();
  await says("Đã lưu");
  const { model } = await command(app.page, "getLesson", { artifactId });
  expect(model.body!.mucTieu.nangLuc.so).toEqual(["a", "b c", "d", "e"]);
});

test("a review that was refused is tried again as a review", async () => {
  const { artifactId, hash } = await generateTeach(app.page, "lesson");
  const read = () => command(app.page, "getLesson", { artifactId });
  await open(hash);
  await replaceText("Giáo viên", "Bản đồ");
  await named("button", "Lưu").click();
  // The edit came after the review, which is what makes the offer to review again appear.
  await says("Giáo án đã sửa sau lần thẩm định này.");
  app.backend.next("k12.lesson.review", { refuse: "AI_REFUSED" });
  await named("button", "Thẩm định lại").click();
  await says("Chưa thẩm định lại được");
  await named("button", "Thử lại").click({ count: 2, delay: 0 });
  await expect.poll(async () => (await read()).job!.status).toBe("done");
  // Trying again must repeat the review alone: a new generation would have written over the
  // teacher's "Bản đồ".
  expect(await read()).toMatchObject({
    job: { reviewOnly: true },
    model: { body: { thietBi: { giaoVien: ["Bản đồ"] } } },
  });
});

test("a double click opens a dialog and leaves it open, and turns a pager twice", async () => {
  const { hash } = await generateExam(app.page, { matrix: matrixOf([4, 0, 0, 0]) });
  await open(hash);
  await named("button", "Sinh lại").click({ count: 2 });
  // The second click falls when the dialog may already be open, and must neither close it nor
  // start the job.
  await named("button", "Chạy").wait();
  await app.page.keyboard.press("Escape");

  await open((await generateTeach(app.page, "deck")).hash);
  await named("button", "Slide sau").click({ count: 2 });
  // Two steps on from the first slide is the third.
  await app.page.waitForFunction(() => location.hash.includes("=3"));
});

test("in a low window every field of a question takes the focus in sight, and so does a refusal", async () => {
  const { hash } = await generateExam(app.page, { matrix: matrixOf([4, 0, 0, 0]) });
  await open(hash);
  await named("button", "Sửa Câu 1").click();
  await replaceText("Đề bài", "Dòng\n".repeat(5));
  // Stops at the first button after the field, having checked the fields in between.
  await tabUntil("button");
  await replaceText("Đề bài", "Dòng\n".repeat(6));
  // Archiving behind the page's back makes the next save fail. The hash "#/projects/ID/exams/ID"
  // splits at its slashes into "#", "projects" and then the project's id, at index 2.
  await command(app.page, "setProjectArchived", { id: hash.split("/")[2]!, archived: true });
  await named("button", "Lưu").click();
  await app.page.waitForSelector(".lx-question-editor [role=alert]");
  expect(await isInSight(".lx-question-editor [role=alert]")).toBe(true);
});

test("in a narrow setup no field takes the focus under the button", async () => {
  await app.page.setViewport({ width: 1000, height: 600 });
  const { hash } = await generateExam(app.page, { matrix: matrixOf([1, 0, 0, 0], [1, 0, 0, 0], [1, 0, 0, 0]) });
  await open(`${hash}?step=setup`);
  await named("textbox", "Đổi tên chủ đề tự do").click();
  // The walk ends on the button itself, so every field before it has been checked for being
  // covered.
  await tabUntil(".lx-setup__go button");
});
