/** A long answer of the assistant as it arrives, in the real window. */
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "../../e2e/app.ts";
import { generateExam } from "../../e2e/exam.ts";
import { buildPages } from "../prepare.ts";
import { bundle } from "./bundle.ts";
import type { Row, Run } from "./row.ts";

declare const answers: typeof import("./draw-answer.tsx");

/** Each of 200 characters, with one formula. */
const PARAGRAPHS = 100;

let app: Awaited<ReturnType<typeof openApp>>;

async function open() {
  buildPages();
  app = await openApp();
  // The panel beside an exam brings the stylesheets of an answer into the page.
  const { hash } = await generateExam(app.page, { matrix: matrixOf([1, 0, 0, 0]) });
  await app.page.evaluate((hash) => location.assign(hash), hash);
  await app.page.waitForSelector(".lx-shell__dock > aside");
  await app.page.evaluate(await bundle("draw-answer.tsx", "answers"));
}

const drawTenth =
  (tenth: number): Run =>
  async (clock) =>
    clock.report((await app.page.evaluate((paragraphs) => answers.drawAnswer(paragraphs), PARAGRAPHS)).at(tenth)!);

export const answerViewRows: Row[] = [
  {
    name: "drawing the last tenth of a streamed answer of 20,000 characters with 100 formulas, against its first tenth",
    aim: 2,
    setup: open,
    teardown: () => app.close(),
    ours: drawTenth(-1),
    baseline: drawTenth(0),
  },
];
