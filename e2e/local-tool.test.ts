/**
 * The road of a teacher without an account, whole: a tool of the command line writes her test and answers her question.
 * The tool is a stand-in. What it says, a real model wrote from our prompts; it lies in `model-answers/`.
 */
import { readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { EXAM_ITEMS_HEADER, EXAM_VERIFY_HEADER } from "#core/exam/skills.ts";
import { matrixOf, withEssays } from "#core/testing/exam.ts";
import type { LocalTool } from "#main/ai/local/find-tool.ts";
import { standInTool } from "#main/testing/stand-in-tools.ts";
import { openApp } from "./app.ts";
import { command, generateExam } from "./exam.ts";

const SLOW = { timeout: 120_000 };

const modelAnswer = (file: string) => readFileSync(join(import.meta.dirname, "model-answers", file), "utf8");

/** By the first line of the turn; what has none of these is a question to the assistant. */
const ANSWERS = {
  [EXAM_ITEMS_HEADER]: modelAnswer("exam-items.txt"),
  [EXAM_VERIFY_HEADER]: '{"checked": 10, "changes": []}',
  "": modelAnswer("solution.txt"),
};
const CHOOSE_TEXT = `const text = ${JSON.stringify(Object.entries(ANSWERS))}.find(([header]) =>
  input.split("\\n---\\n\\n").at(-1).startsWith(header))[1];`;

const TOOLS = [
  {
    tool: "claude",
    // Pieces that end anywhere, also inside a formula or a directive.
    script: `
      for (const piece of args.includes("stream-json") ? text.match(/.{1,7}/gs) : []) {
        print({ type: "stream_event", event: { type: "content_block_delta", delta: { type: "text_delta", text: piece } } });
      }
      print({ type: "result", subtype: "success", is_error: false, result: text });`,
  },
  { tool: "codex", script: `console.error(input); answer(text);` },
] as const;

const outcomes = (topic: string) => [1, 2, 3].map((n) => ({ ma: `toan.10.${topic}.${n}`, text: `Yêu cầu ${n}` }));
const matrix = matrixOf([2, 1, 1, 0], [2, 2, 1, 1]).map((row, at) => ({ ...row, yccd: outcomes(["4.2", "3.2"][at]!) }));

const LABELS = { claude: "Claude Code trên máy", codex: "Codex trên máy" };

/** The stand-in comes first on the search path, and no login shell puts a real tool before it. */
async function openWithTool(tool: LocalTool, script: string) {
  const standIn = standInTool(tool, { script });
  vi.stubEnv("PATH", standIn.folder + delimiter + process.env.PATH);
  vi.stubEnv("SHELL", "/nonexistent");
  onTestFinished(() => void vi.unstubAllEnvs());
  const app = await openApp({ account: false });
  onTestFinished(app.close);
  app.page.setDefaultTimeout(SLOW.timeout);
  await app.page.setViewport({ width: 1280, height: 800 });
  await app.page.locator(".lx-banners ::-p-text(Chọn Nguồn AI)").click();
  await app.page.locator(`::-p-text(${LABELS[tool]})`).click();
  await app.page.waitForSelector(".lx-banners", { hidden: true });
  return { ...app, standIn };
}

describe.skipIf(process.platform === "win32")("on this machine", () => {
  test.each(TOOLS)(
    "$tool writes a test and solves a problem, and no server hears of it",
    SLOW,
    async ({ tool, script }) => {
      const { page, backend, standIn } = await openWithTool(tool, CHOOSE_TEXT + script);

      const { artifactId, hash } = await generateExam(page, { lop: 10, matrix, ...withEssays(2) });
      const { model, job } = await command(page, "getExam", { artifactId });
      expect(job).toMatchObject({ issue: null, amount: null, steps: [{ status: "done" }, { status: "done" }] });
      expect(model.verify).toMatchObject({ state: "verified" });
      expect(model.questions.flatMap(({ hinh }) => hinh?.kieu ?? [])).toEqual(["do_thi", "svg"]);
      await page.evaluate((hash) => location.assign(hash), hash);
      await page.waitForSelector("article .katex");

      await page.locator(".lx-as-box textarea").click();
      await page.keyboard.type("/giai\nHoà tan 5,4 g nhôm trong HCl dư. Tính thể tích khí và khối lượng muối.\n");
      await page.waitForSelector(".lx-as-answer__foot");
      const answer = await page.$eval('[role="log"]', (log) => log.textContent);
      expect(answer).toMatch(/Tính số mol nhôm.*Tính khối lượng muối.*Vậy phản ứng thu được/s);
      expect(await page.$(".katex-error")).toBeNull();
      // On a slow machine the project's memory has been rewritten by now, in a fourth run.
      expect(standIn.runs().length).toBeOneOf([3, 4]);
      expect(backend.received()).toEqual([]);
    },
  );
});
