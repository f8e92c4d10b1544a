/** What the editors of lesson plans and decks tell the assistant: the stored version, never unsaved edits. */
import { describeFigure } from "#core/artifact/figures/render.ts";
import { MUC_DO_LEVELS, MUC_DO_SHORT } from "#core/base/subjects.ts";
import type { TeachKind } from "#core/teach/kinds.ts";
import { ACTIVITY_NAMES, lessonFigureNumbers, lessonMinutesTotal } from "#core/teach/lesson-body.ts";
import { LESSON_REVIEW_CRITERIA } from "#core/teach/lesson-checks.ts";
import type { LessonBody, LessonReview } from "#core/teach/lesson-model.ts";
import { lessonSubjectName, type TeachSetup } from "#core/teach/setup.ts";
import { lessonNameOf, quizTotal } from "#core/teach/setup-rules.ts";
import type { Slide } from "#core/teach/slide.ts";
import type { DeckView, LessonView } from "#core/teach/view.ts";
import { clipText, projectLoadingScreenContext, spreadFact } from "../assistant/screen-contexts.ts";
import type { ScreenContext } from "../assistant/store.ts";
import { isJobRunning } from "../screens/jobs/job-status.ts";
import { artifactTexts } from "../texts/artifact-texts.ts";
import { versionStatusLabels } from "../texts/exam-labels.ts";
import { reviewFailureText, slideKindLabels, teachGateNames, teachGateResultLabel } from "../texts/teach-labels.ts";
import { isSample, selectedSlideNumber, type TeachView } from "./view.ts";

/**
 * Lengths for clipText. `fact` holds for every fact but "activity", whose three parts are each
 * clipped to `activityPart` instead.
 */
const MAX = { fact: 500, label: 120, activityPart: 1200 };

/** By the second half of their ids; one that does not apply has no text. */
type Facts = Record<string, string | false | null | undefined>;

/**
 * `screen` comes after the spread, so it wins over whatever screen the shared loading context may
 * name.
 */
export const teachLoadingScreenContext = (screen: TeachKind, projectId: string): ScreenContext => ({
  ...projectLoadingScreenContext(projectId),
  screen,
});

/**
 * Turns named texts into the context of one project item. Each fact gets the id `kind.name`, so a
 * name must stay unique within its screen.
 */
function contextOf({ kind, artifact, project, version }: TeachView, texts: Facts, place = ""): ScreenContext {
  const screen = { screen: kind, projectId: project.id, project };
  // With the AI turned off for the project, neither facts nor commands are handed over, only which
  // screen and project are open.
  if (project.aiOff) return { ...screen, items: [], commands: [] };
  const label = clipText(`${artifact.title} · v${version.seq}${place}`, MAX.label);
  // A text that is false, null, undefined or empty leaves no fact behind, so callers can write
  // `condition && text`. The activity text skips the clip here because activityFacts has already
  // clipped its parts; cutting the whole to 500 would lose most of what the teacher is looking at.
  const facts = Object.entries(texts).flatMap(([name, text]) =>
    text ? spreadFact(`${kind}.${name}`, name === "activity" ? text : clipText(text, MAX.fact)) : [],
  );
  return { ...screen, items: [{ id: `project.${project.id}`, label, facts }], commands: ["open_screen"] };
}

const setupText = (setup: TeachSetup) =>
  `môn ${lessonSubjectName(setup)} lớp ${setup.lop}, ${setup.chuong.name}, chủ đề ${setup.chuDe.name}, Tên bài dạy: ${lessonNameOf(setup)}`;

function gatesText({ gates }: TeachView) {
  const rows = gates.rows.map(
    ({ code, result }) => `${code} ${teachGateNames[code]}: ${teachGateResultLabel(code, result)}`,
  );
  return `Cổng: ${rows.join("; ")}.`;
}

/** `activity` is the one that holds the focus, counted from 1. */
export function lessonScreenFacts(view: LessonView, step: string, activity: number | undefined) {
  const { setup, body, review } = view.model;
  const { seq, status } = view.version;
  const outcomes = setup.chuDe.yccd.map(({ ma, text }) => `${ma}: ${text}`);
  // Before a body has been generated, `minutes` is null and the spread of the activity adds no
  // keys, so only the setup, outcomes, status, gates and any review remain. Activity facts also
  // need the "plan" step and a focused activity.
  return contextOf(view, {
    setup: `Giáo án ${setupText(setup)}, 1 tiết 45 phút.`,
    yccd: outcomes.length > 0 ? `YCCĐ của chủ đề: ${outcomes.join("; ")}.` : `${artifactTexts.topicNoYccd}.`,
    status: `Phiên bản v${seq}, ${versionStatusLabels[status]}, ${body ? "đã có thân giáo án" : "chưa sinh thân giáo án"}.`,
    gates: gatesText(view),
    minutes: body && minutesText(body),
    ...(body && step === "plan" && activity !== undefined && activityFacts(body, activity)),
    review: review && reviewText(review),
  });
}

function minutesText(body: LessonBody) {
  // Names are looked up by position, so the order of `hoatDong` must match ACTIVITY_NAMES. The
  // entry at place 0 is announced as "Hoạt động 1".
  const each = body.hoatDong.map(({ phut }, place) => `Hoạt động ${place + 1} ${ACTIVITY_NAMES[place]} ${phut} phút`);
  return `Tổng thời gian ${lessonMinutesTotal(body)} phút: ${each.join("; ")}.`;
}

/**
 * `k` counts from 1 and must not exceed the number of activities, since both lookups at `k - 1`
 * are asserted to exist.
 */
function activityFacts(body: LessonBody, k: number): Facts {
  const { phut, mucTieu, noiDung, sanPham, hinh = [] } = body.hoatDong[k - 1]!;
  // Holds the figure numbers of this activity in the same order as `hinh`. Each number is attached
  // to its figure before the sort, because afterwards the index would no longer match. With
  // numbers 3 and 2, the figure listed second is described first, as "Hình 2".
  const numbers = lessonFigureNumbers(body)[k - 1]!;
  const figures = hinh
    .map((figure, index) => ({ ...figure, n: numbers[index]! }))
    .sort((a, b) => a.n - b.n)
    .map(({ n, chuThich, hinh }) => `[Hình ${n}. ${chuThich}: ${describeFigure(hinh)}]`);
  const part = (text: string) => clipText(text, MAX.activityPart);
  return {
    activity: `Hoạt động ${k}: ${ACTIVITY_NAMES[k - 1]} (${phut} phút). a) Mục tiêu: ${part(mucTieu)} b) Nội dung: ${part(noiDung)} c) Sản phẩm: ${part(sanPham)}`,
    figures: figures.length > 0 && `Hình của hoạt động ${k}: ${figures.join(" ")}`,
  };
}

/**
 * A `reason` means that there is no verdict to report, so it is told alone and the items are not
 * looked at.
 */
function reviewText({ reason, items }: LessonReview) {
  if (reason) return `Chưa thẩm định ngữ nghĩa: ${reviewFailureText(reason)}.`;
  // An item's position picks its criterion, so items must keep the order of
  // LESSON_REVIEW_CRITERIA. An empty note adds no brackets.
  const failed = items.flatMap(({ dat, ghiChu }, index) =>
    dat ? [] : [`${LESSON_REVIEW_CRITERIA[index]}${ghiChu && ` (${ghiChu})`}`],
  );
  // The total is written out as 8 while the passes are counted from the items: eight items with
  // two failed give "đạt 6/8".
  const passed = `Thẩm định: đạt ${items.length - failed.length}/8 tiêu chí.`;
  return failed.length > 0 ? `${passed} Chưa đạt: ${failed.join("; ")}.` : passed;
}

/** `selected` is the route's slide, counted from 1. */
export function deckScreenFacts(view: DeckView, step: string, selected: number | undefined): ScreenContext {
  const { setup, slides } = view.model;
  const viTri = selectedSlideNumber(selected, slides.length);
  // Slide numbers count from 1 and the array from 0. On other steps, or when there is no such
  // slide, this is undefined, which drops the slide's fact and makes `deck` null.
  const slide = step === "slides" ? slides[viTri - 1] : undefined;
  // Levels count from 1, so level 1 reads `quiz[0]`.
  const quiz = MUC_DO_LEVELS.map((level) => `${MUC_DO_SHORT[level]} ${setup.quiz[level - 1]}`).join(", ");
  const facts = {
    setup: `Slide ${setupText(setup)}, ${slides.length} slide, phân bổ quiz ${quiz} (${quizTotal(setup.quiz)} câu).`,
    gates: gatesText(view),
    slide: slide && slideText(slide, viTri),
  };
  const mayEdit = slide && !view.project.aiOff && !view.readOnly && !isJobRunning(view) && !isSample(view);
  const { id: versionId, revision } = view.version;
  // Without a slide the third argument is undefined, so the default empty `place` applies and the
  // label ends at the version number.
  return {
    ...contextOf(view, facts, slide && ` · Slide ${viTri}`),
    deck: mayEdit ? { artifactId: view.artifact.id, versionId, revision, viTri } : null,
  };
}

function slideText({ loai, tieuDe, kiemTra }: Slide, n: number) {
  // All three texts are built before one is picked, so `kiemTra.loi` must be an array even for a
  // slide that has passed.
  const state = { dat: "", chua_viet: " Slide chưa viết.", can_xem: ` Cần xem lại: ${kiemTra.loi.join("; ")}.` };
  return `Slide ${n} (${slideKindLabels[loai]}): ${tieuDe}.${state[kiemTra.trangThai]}`;
}
