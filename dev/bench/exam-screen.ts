/** The exam editor with the largest bank of questions, in the real window. */
import { splitTextMath } from "#core/artifact/math-spans.ts";
import { range } from "#core/base/lists.ts";
import { type CellCounts, MAX_MATRIX_ROWS, MAX_QUESTIONS } from "#core/exam/setup.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "../../e2e/app.ts";
import { command, generateExam } from "../../e2e/exam.ts";
import { buildPages } from "../prepare.ts";
import { bundle } from "./bundle.ts";
import type { Row, Run } from "./row.ts";

declare const typesetter: typeof import("./typeset.ts");

const KEYS = 20;

let app: Awaited<ReturnType<typeof openApp>>;
const hashes = { largest: "", small: "" };
let formulas: string[];

async function open() {
  buildPages();
  app = await openApp();
  const { page } = app;
  await page.setViewport({ width: 1440, height: 900 });
  const matrix = (rows: number) => matrixOf(...range(rows).map((): CellCounts => [3, 2, 0, 0]));
  const largest = await generateExam(page, { matrix: matrix(MAX_MATRIX_ROWS) });
  hashes.largest = largest.hash;
  hashes.small = (await generateExam(page, { matrix: matrix(2) })).hash;

  const { model } = await command(page, "getExam", { artifactId: largest.artifactId });
  const texts = model.questions.flatMap((question) =>
    question.loai === "tn" ? [question.deBai, ...question.phuongAn] : [],
  );
  formulas = texts.flatMap(splitTextMath).flatMap((run) => (run.kind === "math" ? [run.tex] : []));
  await page.evaluate(await bundle("typeset.ts", "typesetter"));
}
const close = () => app.close();

/** Ends when something that the selector finds is on the screen. */
const show = (hash: string, selector: string) =>
  app.page.evaluate(
    async (hash, selector) => {
      location.hash = hash;
      while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    },
    hash,
    selector,
  );
const leave = () => show("#/projects", ".lx-projects__grid");

const typeInEditor =
  (exam: keyof typeof hashes): Run =>
  async (clock) => {
    await leave();
    await show(hashes[exam], "article");
    await app.page.locator("article button").click();
    await app.page.waitForSelector("textarea:focus");
    clock.start();
    // Each key with the layout that it causes; the wait for the next frame would hide the difference.
    await app.page.evaluate((keys) => {
      for (let typed = 0; typed < keys; typed += 1) {
        document.execCommand("insertText", false, "a");
        document.body.getBoundingClientRect();
      }
    }, KEYS);
    clock.stop();
  };

export const examScreenRows: Row[] = [
  {
    name: `opening the ${MAX_QUESTIONS} questions of the largest bank until those in sight are drawn, against typesetting its formulas alone`,
    aim: 2,
    setup: open,
    teardown: close,
    async ours(clock) {
      await leave();
      clock.start();
      await show(hashes.largest, "article");
    },
    async baseline(clock) {
      await leave();
      clock.start();
      await app.page.evaluate((formulas) => typesetter.typesetAll(formulas), formulas);
    },
  },
  {
    name: `${KEYS} keys typed in a question's editor with the largest bank, against the same with 10 questions`,
    aim: 1.5,
    setup: open,
    teardown: close,
    ours: typeInEditor("largest"),
    baseline: typeInEditor("small"),
  },
];
