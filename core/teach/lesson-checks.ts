/** What the lesson job asks of the AI, and how it cleans and judges the body and the review that come back. */
import { normalizeFigure } from "../artifact/figures/normalize.ts";
import { normalizeText, normalizeWithin, truncateText } from "../base/plain-text.ts";
import { lessonMinutesTotal } from "./lesson-body.ts";
import {
  ACTIVITY_FIGURES_MAX,
  type ActivityFigure,
  FIGURE_CAPTION_MAX,
  FIGURE_PLACES,
  LESSON_FIGURES_MAX,
  LESSON_TEXT_LIMITS,
  type LessonActivity,
  type LessonBody,
  REVIEW_CRITERIA,
  type ReviewItem,
  SHORT_BODY_CHARS,
  STEP_PRODUCT_MAX,
} from "./lesson-model.ts";
import {
  type AiActivity,
  LESSON_TEXT_MAX,
  type LessonBodyInput,
  type LessonBodyOutput,
  type LessonReviewInput,
} from "./lesson-skills.ts";
import { lessonPlanText } from "./lesson-text.ts";
import { LESSON_MINUTES, type TeachSetup } from "./setup.ts";
import { teachAiInput, yccdCodeOf } from "./setup-rules.ts";

/** What a review judges; its answer has an item for each, in this order. */
export const LESSON_REVIEW_CRITERIA = [
  "Mục tiêu kiến thức bám đúng chủ đề/bài, không chung chung",
  "Mục tiêu năng lực đầy đủ (chung, đặc thù, năng lực số) có nội dung thật",
  "Mục tiêu phẩm chất phù hợp bài học",
  "Thiết bị dạy học và học liệu nêu cụ thể",
  "Đủ 4 hoạt động đúng trình tự (Mở đầu, Hình thành kiến thức, Luyện tập, Vận dụng)",
  "Mỗi hoạt động đủ 4 mục thực chất (Mục tiêu, Nội dung, Sản phẩm, Tổ chức thực hiện)",
  "Tích hợp năng lực số tự nhiên, nêu rõ công cụ và thao tác của học sinh",
  "Nội dung cụ thể, khả thi trên lớp, không sáo rỗng",
] as const;

const MAX_NOTE_WORDS = 18;

export const lessonBodyInput = (setup: TeachSetup): LessonBodyInput => ({
  ...teachAiInput(setup),
  soTiet: 1,
  phut: LESSON_MINUTES,
});

/** Everything else can be mended; only minutes that do not fill the period are worth asking again for. */
export function checkLessonBody(setup: TeachSetup, { mucTieu, thietBi, hoatDong }: LessonBodyOutput) {
  const lines = (items: string[]) => items.map((item) => normalizeWithin(item, LESSON_TEXT_LIMITS.line));
  const { chung, dacThu, so } = mucTieu.nangLuc;
  let figuresLeft = LESSON_FIGURES_MAX;
  const body: LessonBody = {
    mucTieu: {
      kienThuc: lines(mucTieu.kienThuc),
      nangLuc: { chung: lines(chung), dacThu: lines(dacThu), so: lines(so) },
      phamChat: lines(mucTieu.phamChat),
    },
    thietBi: { giaoVien: lines(thietBi.giaoVien), hocSinh: lines(thietBi.hocSinh) },
    hoatDong: hoatDong.map((activity) => {
      const hinh = normalizeLessonFigures(activity.hinh).slice(0, Math.min(ACTIVITY_FIGURES_MAX, figuresLeft));
      figuresLeft -= hinh.length;
      return { ...cleanActivity(setup, activity), ...(hinh.length > 0 && { hinh }) };
    }) as LessonBody["hoatDong"],
  };
  return lessonMinutesTotal(body) === LESSON_MINUTES
    ? ({ ok: true, body } as const)
    : ({ ok: false, reason: "minutes" } as const);
}

const cleanActivity = (setup: TeachSetup, activity: AiActivity): LessonActivity => ({
  phut: activity.phut,
  yccd: [...new Set(activity.yccd.flatMap((reference) => yccdCodeOf(setup, reference) ?? []))],
  mucTieu: normalizeWithin(activity.mucTieu, LESSON_TEXT_LIMITS.mucTieu),
  noiDung: normalizeWithin(activity.noiDung, LESSON_TEXT_LIMITS.noiDung),
  sanPham: normalizeWithin(activity.sanPham, LESSON_TEXT_LIMITS.sanPham),
  toChuc: activity.toChuc.map((step) => ({
    gvHs: normalizeWithin(step.gvHs, LESSON_TEXT_LIMITS.gvHs),
    sanPham: normalizeWithin(step.sanPham, STEP_PRODUCT_MAX),
  })) as LessonActivity["toChuc"],
});

/** The figures that can be drawn and have a place, out of whatever the AI wrote. */
function normalizeLessonFigures(raw: unknown): ActivityFigure[] {
  if (!Array.isArray(raw)) return [];
  return raw.flatMap((entry: Partial<Record<keyof ActivityFigure, unknown>> | null) => {
    const o = FIGURE_PLACES.find((place) => place === entry?.o);
    const hinh = o && normalizeFigure(entry?.hinh);
    return hinh ? [{ o, chuThich: cleanCaption(entry?.chuThich), hinh }] : [];
  });
}

/** One line, without a number of its own: the plan numbers its figures. */
function cleanCaption(raw: unknown) {
  if (typeof raw !== "string") return "";
  const line = normalizeText(raw.replace(/[\x00-\x1f\x7f]+/g, " "));
  return truncateText(line.replace(/^Hình\s*\d+\s*[.:]\s*/iu, ""), FIGURE_CAPTION_MAX);
}

type MeasuredBody = { body: LessonBody; chars: number };

/** A second body is written when the first was too short, and wins when it is long enough or at least longer. */
export function pickLessonBody(first: MeasuredBody, second: MeasuredBody | null) {
  const better = second && (second.chars >= SHORT_BODY_CHARS || second.chars > first.chars) ? second : first;
  return { body: better.body, chars: better.chars, regenerated: second !== null };
}

export function lessonReviewInput(setup: TeachSetup, body: LessonBody): LessonReviewInput {
  const { monTen, lop, chuDe, tenBai } = teachAiInput(setup);
  return { monTen, lop, chuDe, tenBai, giaoAn: truncateText(lessonPlanText(setup, body), LESSON_TEXT_MAX) };
}

/** Only a criterion that is not met keeps a note, and a short one. */
export function checkLessonReview(answer: { items: readonly ReviewItem[] }) {
  if (answer.items.length !== REVIEW_CRITERIA) return { ok: false } as const;
  const shortened = (note: string) =>
    normalizeWithin(note, LESSON_TEXT_LIMITS.reviewNote).split(/\s+/).slice(0, MAX_NOTE_WORDS).join(" ");
  const items = answer.items.map(({ dat, ghiChu }) => ({ dat, ghiChu: dat ? "" : shortened(ghiChu) }));
  return { ok: true, items } as const;
}
