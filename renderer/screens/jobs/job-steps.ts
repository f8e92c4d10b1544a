/** A job tells only of its calls to the AI. These functions read from them the steps that a teacher follows. */

import type { JobView } from "#core/artifact/view.ts";
import { needsVerification } from "#core/exam/matrix.ts";
import { splitExamParts } from "#core/exam/parts.ts";
import type { ExamSetup } from "#core/exam/setup.ts";
import type { Slide } from "#core/teach/slide.ts";
import type { DeckView } from "#core/teach/view.ts";

/**
 * What the cards draw. A step without `progress` has no bar, and the compact card shows a note
 * only where there is a progress too.
 */
export type WorkStep = {
  /** Unique within its card. */
  label: string;
  state: "done" | "on" | "todo";
  note?: string;
  progress?: { value: number; max: number };
};

/**
 * "missed" is a slide that was tried and has no content; "waiting" is one not yet begun.
 */
export type SlideTileState = "written" | "writing" | "waiting" | "missed";
type SlideTile = { n: number; title: string; state: SlideTileState };
export type DeckWork = { outlined: boolean; tiles: SlideTile[]; steps: WorkStep[] };

type JobCalls = Pick<JobView, "steps" | "verifyOnly">;

/**
 * Keeps the order of the job's steps, on which `examJobSteps` relies when a later attempt
 * overrides an earlier one.
 */
const callsOf = (job: JobCalls, ...skills: string[]) => job.steps.filter(({ skillId }) => skills.includes(skillId));
export const slideCalls = (job: JobCalls) => callsOf(job, "k12.deck.slide", "k12.deck2.slide");
export const isReviewing = (job: JobCalls) => callsOf(job, "k12.lesson.review").length > 0;

/**
 * At least one, even when the split gives nothing; with zero parts, 0 of 0 written would count as
 * finished at once.
 */
export const examPartCount = (setup: ExamSetup) => Math.max(1, splitExamParts(setup).length);

/**
 * Reads up to three steps from the calls. The first check call closes writing and joining,
 * whatever the parts say; a job that only checks has the check as its single step.
 */
export function examJobSteps(setup: ExamSetup, job: JobCalls): WorkStep[] {
  const verifying = job.verifyOnly || callsOf(job, "k12.exam.verify").length > 0;
  const verify: WorkStep = {
    label: "Kiểm chứng đáp án",
    state: verifying ? "on" : "todo",
    note: "Giải lại từng câu, đối chiếu đáp án",
  };
  if (job.verifyOnly) return [verify];

  const parts = examPartCount(setup);
  // A part's later attempt replaces its earlier one.
  const statusOfPart = new Map(callsOf(job, "k12.exam.items").map(({ seq, status }) => [seq, status]));
  // Counts parts, not calls: with part 1 failed, part 2 done and part 1 done again, the result is
  // 2. The cap keeps the count from passing the total.
  const written = Math.min(parts, [...statusOfPart.values()].filter((status) => status === "done").length);
  // An exam in several parts gets a count and a bar, such as 1/3 with value 1 and max 3; a single
  // part has nothing to count and gets a fixed note.
  const write: WorkStep = {
    label: "Viết câu hỏi theo ma trận",
    state: verifying || written === parts ? "done" : "on",
    ...(parts > 1
      ? { note: `${written}/${parts} phần đã viết, các phần viết cùng lúc`, progress: { value: written, max: parts } }
      : { note: "Câu hỏi, đáp án và lời giải" }),
  };
  const join: WorkStep = {
    label: "Ghép đề theo ma trận",
    state: verifying ? "done" : written === parts ? "on" : "todo",
  };
  // The check is listed ahead of time if the matrix calls for one, and also if it is already
  // running.
  return verifying || needsVerification(setup.matrix) ? [write, join, verify] : [write, join];
}

/** Until a regeneration has stored its outline, the version still shows the slides that it will replace. */
const versionCoversJob = (view: { version: { createdAt: string } }, job: Pick<JobView, "createdAt">) =>
  Date.parse(view.version.createdAt) >= Date.parse(job.createdAt);

/**
 * Content decides first: a slide with `html` is written, even if the AI is at it again. An empty
 * one is missed as soon as its state is no longer "chua_viet".
 */
function slideTileState(slide: Pick<Slide, "html" | "kiemTra">, writing: boolean): SlideTileState {
  if (slide.html !== "") return "written";
  if (slide.kiemTra.trangThai !== "chua_viet") return "missed";
  return writing ? "writing" : "waiting";
}

/** `writing` holds the numbers of the slides that the AI is at. */
export const slideTiles = (view: DeckView, writing: number[] = []): SlideTile[] =>
  view.model.slides.map((slide, index) => ({
    n: index + 1,
    title: slide.tieuDe,
    state: slideTileState(slide, writing.includes(index + 1)),
  }));

/**
 * Finds out whether the slides in the view belong to this job, then counts them. Until they do, no
 * tiles are given, so slides about to be replaced are not taken for progress.
 */
export function DeckJobSteps(view: DeckView, job: JobView): DeckWork {
  const calls = slideCalls(job);
  const outlineDone = callsOf(job, "k12.deck.outline", "k12.deck2.outline").some(({ status }) => status === "done");
  // Slides are asked for once the outline is stored, which a first run does in a version that is older than itself.
  const isFilling = calls.length > 0 && view.version.current;
  // During a regeneration begun at 10:00, a version from 9:00 does not count on the strength of a
  // finished outline; one stored at 10:02 does. Once slide calls exist, the current version counts
  // whatever its age.
  const outlined = isFilling || ((calls.length > 0 || outlineDone) && versionCoversJob(view, job));
  // The outline is call 1, so slide n is call n + 1.
  const writing = calls.filter(({ status }) => status === "running").map(({ seq }) => seq - 1);
  const tiles = outlined ? slideTiles(view, writing) : [];
  const total = tiles.length;
  const written = tiles.filter(({ state }) => state === "written").length;
  // A missed slide is settled too, so it does not hold up the last step: with 8 written and 2
  // missed of 10, writing is done at "8/10" and saving is on.
  const settled = tiles.every(({ state }) => state === "written" || state === "missed");

  const outline: WorkStep = { label: "Dựng dàn ý và giao diện", state: "on" };
  const write: WorkStep = { label: "Viết từng slide", state: "todo" };
  const save: WorkStep = { label: "Kiểm tra và lưu", state: outlined && settled ? "on" : "todo" };
  if (!outlined) return { outlined, tiles, steps: [outline, write, save] };
  const progress = { value: written, max: total };
  const steps: WorkStep[] = [
    { ...outline, state: "done", note: `${total} slide` },
    { ...write, state: settled ? "done" : "on", note: `${written}/${total} slide đã viết`, progress },
    save,
  ];
  return { outlined, tiles, steps };
}

const reviewStepNote = "Soát mục tiêu, hoạt động và thời lượng";

/**
 * A review without any body call is a job of its own with one step. Otherwise the draft comes
 * first, the lengthening appears only once its call exists, and the review stands last.
 */
export function lessonJobSteps(job: JobCalls): WorkStep[] {
  const body = callsOf(job, "k12.lesson.body");
  const reviewing = isReviewing(job);
  if (reviewing && body.length === 0) return [{ label: "Thẩm định giáo án", state: "on", note: reviewStepNote }];

  const lengthening = body.some(({ seq }) => seq === 2);
  const drafted = lengthening || reviewing;
  // Only attempts at the first call count. The 1 covers a job without calls, where the maximum of
  // nothing would be minus infinity. With attempts 1 and 2, the note reads "Lượt viết thứ 2" until
  // the draft is done.
  const tries = Math.max(1, ...body.filter(({ seq }) => seq === 1).map(({ attempt }) => attempt));
  const draft: WorkStep = {
    label: "Viết giáo án theo mẫu CV 5512",
    state: drafted ? "done" : "on",
    note: tries > 1 && !drafted ? `Lượt viết thứ ${tries}` : "Mục tiêu, thiết bị, bốn hoạt động, 45 phút",
  };
  const lengthen: WorkStep = {
    label: "Viết thêm cho đủ ý",
    state: reviewing ? "done" : "on",
    note: "Bản đầu còn ngắn",
  };
  const review: WorkStep = { label: "Thẩm định", state: reviewing ? "on" : "todo", note: reviewStepNote };
  return lengthening ? [draft, lengthen, review] : [draft, review];
}
