/*
 * Takes exams through the real application as a teacher would: from a new project to an approved
 * paper in Word, through a review of doubtful answers, and from a wish in the chat to written
 * questions. Each test has an application of its own, whose AI answers are scripted or held on the
 * development backend before the step that needs them. The save dialog is replaced, so the file
 * lands in the user-data folder, where the test unpacks it. The focus is checked between steps
 * because the next key goes to whatever holds it.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ExamItemsOutput } from "#core/exam/skills.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "./app.ts";
import { command, generateExam } from "./exam.ts";

let app: Awaited<ReturnType<typeof openApp>>;
beforeEach(async () => {
  app = await openApp();
  await app.page.setViewport({ width: 1280, height: 600 });
});
afterEach(() => app.close());

// The system's own dialog is the one thing that no page can answer.
vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  // `app` is read only when a dialog opens, by which time the setup of the running test has filled
  // it.
  showSaveDialog: async () => join(app.userData, "de.docx"),
}));

/**
 * A locator looks for its element anew at each use and waits until it can be acted on, so the
 * steps need no waits between them.
 */
const named = (role: string, name: string) => app.page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
const press = (name: string) => named("button", name).click();
const says = (text: string) => app.page.locator(`::-p-text(${text})`).wait();
const key = (name: "Enter" | "Escape" | "ArrowUp" | "j" | "e") => app.page.keyboard.press(name);

/** What holds the focus is called so, and can be seen. */
const expectFocus = (name: string) =>
  expect
    .poll(
      () =>
        app.page.evaluate(() => {
          const holder = document.activeElement as HTMLInputElement;
          const { x, y, width, height } = holder.getBoundingClientRect();
          const isSeen = holder.contains(document.elementFromPoint(x + width / 2, y + height / 2));
          // The name is the holder's own label, else its first `label` element, else its text. The
          // suffix makes a covered holder fail the comparison, and shows why.
          return `${holder.ariaLabel ?? (holder.labels?.[0] ?? holder).textContent}${isSeen ? "" : " (out of sight)"}`;
        }),
      { timeout: 15_000 },
    )
    .toBe(name);

/** The check of the answers finds these questions, counted from 1, wrong. */
const correctAnswersOf = (...numbers: number[]) =>
  app.backend.next("k12.exam.verify", {
    result(_, input) {
      const { questions } = input as { questions: { dapAn: number }[] };
      // `i` counts from 1 and the array from 0. The new answer differs from the old among four: 1
      // becomes 2, and 4 becomes 4 % 4 + 1 = 1.
      const changes = numbers.map((i) => ({
        i,
        lyDo: "Giải lại ra kết quả khác.",
        dapAn: (questions[i - 1]!.dapAn % 4) + 1,
      }));
      return { checked: questions.length, changes };
    },
  });

test("from a new project to an approved test and its Word file", { timeout: 120_000 }, async () => {
  const { page } = app;
  await press("Dự án");
  await press("Tạo dự án");
  await named("radio", "Phổ thông").click();
  await named("textbox", "Tên dự án").fill("Toán 10A1");
  await key("Enter");
  await press("Soạn đề");
  await expectFocus("Lớp");
  await press("Tạo và mở");

  await page.locator(".lx-chapters input[type=checkbox]").click();
  await press("15 phút · 10 câu · 50/30/20/0");
  await press("Rải nhanh");
  await press("Khung đầu đề");
  await named("textbox", "Trường").fill("THPT Chu Văn An");
  correctAnswersOf(2, 5);
  // Held so that the progress region can be seen; an answer at once could end the job before the
  // test looks.
  const writing = app.backend.hold("k12.exam.items");
  // No pause: the generation has to save the last change first.
  await page.keyboard.down("Control");
  await key("Enter");
  await page.keyboard.up("Control");
  await named("region", "Đang soạn đề").wait();
  writing.release();

  await says("2 câu cần kiểm đáp án.");
  await press("Sửa Câu 1");
  await expectFocus("Đề bài");
  await named("textbox", "Đề bài").fill("Mệnh đề nào đúng với $x^2$?");
  await press("Lưu");
  await expectFocus("Câu 1");

  await press("3. Xuất");
  await named("document", "Mã đề 101").wait();
  // The preview carries the mark until the version is approved; the end of the test looks for it
  // in the file.
  await says("VELMORA");
  await press("Kiểm tra và duyệt 2");
  await press("Xác nhận");
  await says("Đã xác nhận lúc");
  // Confirming the first of the two answers moves the focus to the button of the second, so Enter
  // alone confirms that one.
  await expectFocus("Xác nhận");
  await key("Enter");
  await press("Duyệt");
  await says("Duyệt phiên bản v1");
  // Found by its place, in the footer that follows the dialog's message, and not by name.
  await page.locator(".ui-dialog__message ~ footer .ui-btn--primary").click();
  await says("Đã duyệt. Bản xuất của phiên bản này không mang dấu VELMORA.");
  await press("Đóng");

  await press("Xuất");
  await press("Xuất DOCX");
  await says("Đã lưu de.docx.");
  // A DOCX file is a zip archive, with the text of the paper in `word/document.xml`.
  const files = unzipSync(await readFile(join(app.userData, "de.docx")));
  const paper = strFromU8(files["word/document.xml"]!);
  expect(paper).toContain("Mệnh đề nào đúng với");
  // Case is ignored, since the heading may set the school's name in capitals.
  expect(paper).toMatch(/THPT Chu Văn An/i);
  // Every part of the archive is searched, because headers and footers are files of their own
  // beside the document.
  expect(Object.keys(files).filter((name) => strFromU8(files[name]!).includes("VELMORA"))).toEqual([]);
});

test("doubtful answers of a long test are reviewed from the keyboard alone", { timeout: 120_000 }, async () => {
  const { page } = app;
  correctAnswersOf(2, 30, 58);
  // Two rows of 30 make 60 questions, so those in doubt lie near the start, the middle and the
  // end, far out of each other's sight.
  const { hash } = await generateExam(page, { matrix: matrixOf([10, 10, 10, 0], [10, 10, 10, 0]) });
  await page.evaluate((hash) => location.assign(hash), hash);
  // The button is given the focus and not clicked, so that the keyboard does all the rest.
  await (await named("button", "Kiểm từng câu").waitHandle()).focus();
  await key("Enter");
  await expectFocus("Câu 2");
  await key("ArrowUp");
  await key("j");
  await expectFocus("Câu 30");

  await key("e");
  await expectFocus("Đề bài");
  // Inside a field the same key is a letter and must not move on to another question.
  await key("j");
  await expectFocus("Đề bài");
  await (await named("button", "Lưu").waitHandle()).focus();
  await key("Enter");
  // The letter typed stands at the start or the end of the saved text, depending on where the
  // caret was.
  await page.waitForFunction(() => document.querySelector("article[aria-current] > p")?.textContent?.match(/^j|j$/));
  await expectFocus("Câu 30");

  // Each Enter confirms a question and goes to the next in doubt: from 30 to 58, then round to 2,
  // which was passed over.
  for (const next of ["Câu 58", "Câu 2"]) {
    await key("Enter");
    await expectFocus(next);
  }
  await key("Enter");
  await says("0 đáp án cần xác nhận");
  await expectFocus("Câu 2");
});

test("a wish in the chat reaches the question writer, whose graphs are kept", { timeout: 120_000 }, async () => {
  const wish = "Soạn đề 45 phút Vật lí 11 chương Dao động, có đồ thị";
  const prefill = { mon: "vatly", lop: 11, chuongTen: "chương Dao động", thoiGian: 45 };
  const card = { command: "prefill_setup", label: "Soạn đề", kind: "exam", prefill };
  // The formula of this graph is looked for in the checking request at the end, to show that the
  // figure was kept.
  const hinh = { kieu: "do_thi", ham: [{ f: "3*sin(pi*x)" }], x: [0, 4], y: [-4, 4] };
  app.backend.next("assistant.chat", { result: () => `::card ${JSON.stringify(card)}\n` });
  app.backend.next("k12.exam.items", {
    result: (made) => ({ questions: (made as ExamItemsOutput).questions.map((question) => ({ ...question, hinh })) }),
  });
  // A question that leaves before the page has read the curriculum, as it does at its start, gets no card for a test.
  await app.page.locator("textarea").wait();
  await command(app.page, "listExamSubjects", {});
  await app.page.locator("textarea").fill(wish);
  await key("Enter");
  await press("Soạn đề ngay");

  // Checking follows the writing, so once its request is in, the requests for questions can be
  // read.
  await expect.poll(() => app.backend.received("k12.exam.verify"), { timeout: 60_000 }).toHaveLength(1);
  const parts = app.backend.received("k12.exam.items").map(({ body }) => JSON.stringify(body));
  // Lists the requests that lack the teacher's own words, so a failure shows which they are.
  expect(parts.filter((part) => !part.includes(wish))).toEqual([]);
  expect(JSON.stringify(app.backend.received("k12.exam.verify"))).toContain("3*sin(pi*x)");
});
