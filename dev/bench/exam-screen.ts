/** The exam editor with the largest bank of questions, in the real window. */
import { splitTextMath } from "#core/artifact/math-spans.ts";
import { range } from "#core/base/lists.ts";
import { type CellCounts, MAX_MATRIX_ROWS, MAX_QUESTIONS } from "#core/exam/setup.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { command, generateExam } from "../../e2e/exam.ts";
import { bundle } from "./bundle.ts";
import { EditorWindow, KEYS } from "./editor-window.ts";
import type { Row, Run } from "./row.ts";

/**
 * Prepares a large and a small exam in one window, then measures opening the large one and typing
 * in both. `open` fills `hashes` and `formulas`, which the runs read later, and loads the
 * typesetting script into the page for the baseline. Each run first leaves for the project list:
 * `show` would settle at once if an exam were still on the screen.
 */
declare const typesetter: typeof import("./typeset.ts");

const editor = EditorWindow();
const { show, leave, close } = editor;
const hashes = { largest: "", small: "" };
let formulas: string[];

async function open() {
  const page = await editor.open();
  // Five questions a row, so two rows make the 10 of the small exam.
  const matrix = (rows: number) => matrixOf(...range(rows).map((): CellCounts => [3, 2, 0, 0]));
  const largest = await generateExam(page, { matrix: matrix(MAX_MATRIX_ROWS) });
  hashes.largest = largest.hash;
  hashes.small = (await generateExam(page, { matrix: matrix(2) })).hash;

  const { model } = await command(page, "getExam", { artifactId: largest.artifactId });
  // Only questions whose `loai` is `tn` give texts, their `deBai` and each `phuongAn`; others add
  // no formulas to the baseline.
  const texts = model.questions.flatMap((question) =>
    question.loai === "tn" ? [question.deBai, ...question.phuongAn] : [],
  );
  formulas = texts.flatMap(splitTextMath).flatMap((run) => (run.kind === "math" ? [run.tex] : []));
  await page.evaluate(await bundle("typeset.ts", "typesetter"));
}

const typeInEditor =
  (exam: keyof typeof hashes): Run =>
  async (clock) => {
    await leave();
    await show(hashes[exam], "article");
    await editor.page().locator("article button").click();
    await editor.page().waitForSelector("textarea:focus");
    // Starts once the textarea has the focus, because `typeKeys` inserts where the focus is;
    // opening the exam isn't counted.
    clock.start();
    await editor.typeKeys();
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
      await editor.page().evaluate((formulas) => typesetter.typesetAll(formulas), formulas);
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
