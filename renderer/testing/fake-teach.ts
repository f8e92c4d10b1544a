/** Lesson plans and decks as the main process would tell of them, judged by the real gates. */
import type { DeckModel } from "#core/teach/deck-model.ts";
import { deckGates, lessonGates } from "#core/teach/gate-rules.ts";
import type { LessonModel } from "#core/teach/lesson-model.ts";
import { withQuizPreset } from "#core/teach/setup-rules.ts";
import { DEFAULT_SLIDE_CHECK, type Slide } from "#core/teach/slide.ts";
import type { DeckView, LessonView } from "#core/teach/view.ts";
import { lessonBody, teachSetup } from "#core/testing/teach.ts";
import { fakeExam } from "./fake-exam.ts";

function common() {
  const { artifact, project, versions, version, stamp, standards, export: state } = fakeExam();
  return {
    artifact: { ...artifact, title: "Hàm số", bundleId: null },
    project,
    versions: versions.map(({ questions: _, ...summary }) => summary),
    version,
    stamp,
    readOnly: false,
    job: null,
    standards,
    export: state,
    sibling: null,
  };
}

const judged = <Model>(model: Model, { stamp } = common()) => ({
  model,
  stamp,
  installed: stamp[0]!,
  approved: false,
  acks: new Map(),
});

export function fakeLesson(change: Partial<LessonModel> = {}, more: Partial<LessonView> = {}): LessonView {
  const usual = { setup: teachSetup(), body: lessonBody(), review: null, guard: null, edited: [], prefilled: [] };
  const model: LessonModel = { format: 1, ...usual, ...change };
  return { kind: "lesson", ...common(), model, gates: lessonGates(judged(model)), ...more };
}

export const fakeSlide = (n: number, change: Partial<Slide> = {}): Slide => ({
  id: `s000${n}`,
  loai: "kien_thuc",
  tieuDe: `Ý ${n}`,
  html: `<h2 data-lx-t="0">Ý ${n}</h2>`,
  js: "",
  ghiChu: "",
  kiemTra: { ...DEFAULT_SLIDE_CHECK, trangThai: "dat" },
  ...change,
});

export function fakeDeck(change: Partial<DeckModel> = {}, more: Partial<DeckView> = {}): DeckView {
  const usual = { setup: withQuizPreset(teachSetup()), giaoDien: null, edited: [], prefilled: [] };
  const model: DeckModel = { format: 2, ...usual, slides: [1, 2, 3].map((n) => fakeSlide(n)), ...change };
  return { kind: "deck", ...common(), deXuat: null, model, gates: deckGates(judged(model)), ...more };
}

/** The view after one more save. */
export const revised = <View extends LessonView | DeckView>(view: View, change: Partial<View["model"]> = {}): View => ({
  ...view,
  version: { ...view.version, revision: view.version.revision + 1 },
  model: { ...view.model, ...change },
});
