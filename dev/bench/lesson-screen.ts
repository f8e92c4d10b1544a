/** The editor of a lesson plan with the longest text that it can hold, in the real window. */
import { range } from "#core/base/lists.ts";
import { LESSON_LIST_LIMITS, LESSON_TEXT_LIMITS, type LessonBody, STEP_PRODUCT_MAX } from "#core/teach/lesson-model.ts";
import { planListFields, setLessonListField } from "#renderer/teach/lesson/plan-fields.ts";
import { command } from "../../e2e/exam.ts";
import { generateTeach } from "../../e2e/teach.ts";
import { EditorWindow, KEYS } from "./editor-window.ts";
import type { Row, Run } from "./row.ts";

const SENTENCE = "Học sinh giải $x^2 - 5x + 6 = 0$ rồi trình bày trước lớp, các nhóm khác nhận xét. ";

/** `share` is how much of every limit is used, from 0 to 1. Each text keeps room for the keys. */
function filled(body: LessonBody, share: number) {
  // Whole sentences only, so the text stays at least KEYS characters below a full limit. If a
  // sentence had 90 characters and KEYS were 100, a limit of 1,000 would give floor(900 / 90) = 10
  // sentences. A share of 0 gives an empty text.
  const text = (limit: number) => SENTENCE.repeat(Math.floor((share * (limit - KEYS)) / SENTENCE.length)).trim();
  const { line, mucTieu, noiDung, sanPham, gvHs } = LESSON_TEXT_LIMITS;
  // The activities and their steps keep their number. Only their texts change, so the long and the
  // short plan have activities of the same shape.
  const hoatDong = body.hoatDong.map((activity) => ({
    ...activity,
    mucTieu: text(mucTieu),
    noiDung: text(noiDung),
    sanPham: text(sanPham),
    toChuc: activity.toChuc.map(() => ({ gvHs: text(gvHs), sanPham: text(STEP_PRODUCT_MAX) })),
  }));
  // Each turn passes on the body that the last one returned, starting from the one with the new
  // activities. A share of 1 fills a list to its limit, and 0 empties it.
  return planListFields.reduce(
    (body, { key }) =>
      setLessonListField(
        body,
        key,
        range(share * LESSON_LIST_LIMITS[key]).map(() => text(line)),
      ),
    { ...body, hoatDong } as LessonBody,
  );
}

const editor = EditorWindow();
/**
 * Written by open and read when a run starts, not when the rows are built.
 */
const hashes = { longest: "", shortest: "" };

async function open() {
  const page = await editor.open();
  for (const [plan, share] of [
    ["longest", 1],
    ["shortest", 0],
  ] as const) {
    const { artifactId, hash } = await generateTeach(page, "lesson");
    const { version, model } = await command(page, "getLesson", { artifactId });
    // A save names the version and the revision that it builds on, so they are fetched after the
    // plan was generated.
    const base = { artifactId, versionId: version.id, revision: version.revision };
    await command(page, "saveLessonBody", { ...base, body: filled(model.body!, share) });
    hashes[plan] = hash;
  }
}

const typeInPlan =
  (plan: keyof typeof hashes): Run =>
  async (clock) => {
    // Each run leaves the editor, clears what the page stored and opens the plan again, so the
    // keys of one run do not carry over to the next through either.
    await editor.leave();
    await editor.page().evaluate(() => localStorage.clear());
    await editor.show(hashes[plan], ".lx-doc");
    await editor.page().focus('[data-activity="2"] textarea');
    // What is left of opening the plan is no part of a key.
    await editor.page().evaluate(async () => {
      await document.fonts.ready;
      // Two frames pass and then the page must be idle before the clock starts.
      for (const _ of ["scrolled", "followed"]) await new Promise(requestAnimationFrame);
      await new Promise((resolve) => requestIdleCallback(resolve));
    });
    clock.start();
    // The clock is never stopped here, so the time runs until this call is done.
    await editor.typeKeys();
  };

export const lessonScreenRows: Row[] = [
  {
    name: `${KEYS} keys typed in the longest lesson plan, against the same in the shortest`,
    aim: 1.5,
    setup: open,
    teardown: editor.close,
    ours: typeInPlan("longest"),
    baseline: typeInPlan("shortest"),
  },
];
