/**
 * The model of a lesson plan's version, after the official template for a plan of one period: the lesson job and the
 * plan editor write it, the store keeps it, the exports print it. Headings and the names of activities and steps are
 * not stored, they follow from the position.
 */
import { z } from "zod";
import { Figure } from "../artifact/figure.ts";
import { YCCD_CODE_PATTERN } from "../base/subjects.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Hex8, Sha256Hex, Timestamp } from "../base/values.ts";
import { LESSON_MINUTES, PrefilledFields, TeachSetup } from "./setup.ts";

/** The most figures of a plan, and of one activity. */
export const LESSON_FIGURES_MAX = 6;
export const ACTIVITY_FIGURES_MAX = 2;
/** The most learning outcomes that one activity serves. */
export const ACTIVITY_OUTCOMES_MAX = 6;
export const FIGURE_CAPTION_MAX = 120;
export const STEP_PRODUCT_MAX = 4000;
/** The longest item of a list, texts of an activity and of a step, and note of a review. */
export const LESSON_TEXT_LIMITS = {
  line: 600,
  mucTieu: 2000,
  noiDung: 4000,
  sanPham: 2000,
  gvHs: 3000,
  reviewNote: 400,
};
/** The most items of each list of a plan. */
export const LESSON_LIST_LIMITS = { kienThuc: 10, chung: 6, dacThu: 8, so: 4, phamChat: 6, giaoVien: 10, hocSinh: 10 };
/** A generated body of fewer characters is generated once more. */
export const SHORT_BODY_CHARS = 4500;

/** One row of how an activity is organised. */
export const ActivityStep = z.strictObject({
  /** What the teacher and the students do. */
  gvHs: Utf16Text(0, LESSON_TEXT_LIMITS.gvHs),
  /** What comes of it. */
  sanPham: Utf16Text(0, STEP_PRODUCT_MAX),
});
export type ActivityStep = z.infer<typeof ActivityStep>;

/** A figure stands with the activity's content or with its product. */
export const FIGURE_PLACES = ["noiDung", "sanPham"] as const;

export const ActivityFigure = z.strictObject({
  o: z.enum(FIGURE_PLACES),
  chuThich: Utf16Text(0, FIGURE_CAPTION_MAX),
  hinh: Figure,
});
export type ActivityFigure = z.infer<typeof ActivityFigure>;

export const LessonActivity = z.strictObject({
  /** Planned minutes. */
  phut: z.int().min(0).max(LESSON_MINUTES),
  /** The learning outcomes of the topic that the activity serves. */
  yccd: z.array(z.string().regex(YCCD_CODE_PATTERN)).max(ACTIVITY_OUTCOMES_MAX),
  mucTieu: Utf16Text(0, LESSON_TEXT_LIMITS.mucTieu),
  noiDung: Utf16Text(0, LESSON_TEXT_LIMITS.noiDung),
  sanPham: Utf16Text(0, LESSON_TEXT_LIMITS.sanPham),
  /** Assigning the task; carrying it out; report and discussion; conclusion and assessment. */
  toChuc: z.tuple([ActivityStep, ActivityStep, ActivityStep, ActivityStep]),
  /** Absent in an activity without figures. */
  hinh: z.array(ActivityFigure).min(1).max(ACTIVITY_FIGURES_MAX).optional(),
});
export type LessonActivity = z.infer<typeof LessonActivity>;

const list = (key: keyof typeof LESSON_LIST_LIMITS) =>
  z.array(Utf16Text(0, LESSON_TEXT_LIMITS.line)).max(LESSON_LIST_LIMITS[key]);

/** Parts may be empty while the plan is being written: the quality gates report them. */
export const LessonBody = z.strictObject({
  /** Objectives: knowledge; general, subject and digital competences; personal qualities. */
  mucTieu: z.strictObject({
    kienThuc: list("kienThuc"),
    nangLuc: z.strictObject({ chung: list("chung"), dacThu: list("dacThu"), so: list("so") }),
    phamChat: list("phamChat"),
  }),
  /** Equipment and materials of the teacher and of the students. */
  thietBi: z.strictObject({ giaoVien: list("giaoVien"), hocSinh: list("hocSinh") }),
  /** Opening; forming new knowledge; practice; application. */
  hoatDong: z.tuple([LessonActivity, LessonActivity, LessonActivity, LessonActivity]),
});
export type LessonBody = z.infer<typeof LessonBody>;

const ACTIVITIES = ["hd1", "hd2", "hd3", "hd4"] as const;
const ACTIVITY_PARTS = ["muc_tieu", "noi_dung", "san_pham", "buoc1", "buoc2", "buoc3", "buoc4"] as const;

/**
 * The 35 parts of a lesson plan: objectives, equipment, and for each activity its three texts and four steps. None may be
 * empty in a clean export: one more would put the draft mark on every plan that is stored without it, approved or not.
 */
export const LESSON_UNIT_KEYS = [
  "muc_tieu.kien_thuc",
  "muc_tieu.nang_luc_chung",
  "muc_tieu.nang_luc_dac_thu",
  "muc_tieu.nang_luc_so",
  "muc_tieu.pham_chat",
  "thiet_bi.giao_vien",
  "thiet_bi.hoc_sinh",
  ...ACTIVITIES.flatMap((activity) => ACTIVITY_PARTS.map((part) => `${activity}.${part}` as const)),
] as const;
export const LessonUnitKey = z.enum(LESSON_UNIT_KEYS);
export type LessonUnitKey = z.infer<typeof LessonUnitKey>;

/** What a teacher can change by hand: those parts, and the minutes and learning outcomes of each activity. */
export const LESSON_EDIT_KEYS = [
  ...LESSON_UNIT_KEYS,
  ...ACTIVITIES.map((activity) => `${activity}.phut` as const),
  ...ACTIVITIES.map((activity) => `${activity}.yccd` as const),
] as const;
export const LessonEditKey = z.enum(LESSON_EDIT_KEYS);
export type LessonEditKey = z.infer<typeof LessonEditKey>;

export const REVIEW_STATES = ["done", "failed"] as const;
/** The AI call failed; its answer was not in the agreed form; AI is turned off for the project. */
export const REVIEW_FAIL_REASONS = ["call_failed", "contract", "ai_off"] as const;

/**
 * What a review judges, in this order: knowledge objectives, competence objectives, quality objectives, equipment, four
 * activities in order, four parts in each, digital competence, workable content.
 */
export const REVIEW_CRITERIA = 8;

export const ReviewItem = z.strictObject({
  /** The criterion is met. */
  dat: z.boolean(),
  /** What is missing. */
  ghiChu: Utf16Text(0, LESSON_TEXT_LIMITS.reviewNote),
});
export type ReviewItem = z.infer<typeof ReviewItem>;

/** The AI's review of a lesson body. */
export const LessonReview = z
  .strictObject({
    state: z.enum(REVIEW_STATES),
    reason: z.enum(REVIEW_FAIL_REASONS).nullable(),
    items: z.array(ReviewItem).max(REVIEW_CRITERIA),
    at: Timestamp,
    /** Null when the review failed or came from the AI cache. */
    promptVersion: Sha256Hex.nullable(),
    /** Of the body that was reviewed; the present body may be another. */
    fingerprint: Hex8,
  })
  .refine(
    ({ state, reason, items }) =>
      state === "done" ? items.length === REVIEW_CRITERIA && reason === null : items.length === 0 && reason !== null,
    { path: ["items"], error: "thẩm định không khớp trạng thái" },
  );
export type LessonReview = z.infer<typeof LessonReview>;

/** How the body was generated. */
export const LessonGuard = z.strictObject({
  chars: z.int().min(0).max(1_000_000),
  /** The first body was shorter than `SHORT_BODY_CHARS`, so there was a second. */
  regenerated: z.boolean(),
});
export type LessonGuard = z.infer<typeof LessonGuard>;

export const LESSON_FORMAT = 1;

export const LessonModel = z
  .strictObject({
    format: z.literal(LESSON_FORMAT),
    setup: TeachSetup,
    /** Null until the first generation. */
    body: LessonBody.nullable(),
    review: LessonReview.nullable(),
    guard: LessonGuard.nullable(),
    /** The parts that the teacher changed by hand. */
    edited: z.array(LessonEditKey).max(LESSON_EDIT_KEYS.length),
    prefilled: PrefilledFields,
  })
  .superRefine(({ setup, body }, context) => {
    if (!body) return;
    const figures = body.hoatDong.flatMap((activity) => activity.hinh ?? []);
    if (figures.length > LESSON_FIGURES_MAX)
      context.addIssue({ code: "custom", path: ["body", "hoatDong"], message: "quá 6 hình" });
    const topicCodes = new Set(setup.chuDe.yccd.map((outcome) => outcome.ma));
    for (const [index, { yccd }] of body.hoatDong.entries()) {
      if (new Set(yccd).size === yccd.length && yccd.every((code) => topicCodes.has(code))) continue;
      const path = ["body", "hoatDong", index, "yccd"];
      context.addIssue({ code: "custom", path, message: "mã YCCĐ không thuộc chủ đề" });
    }
  });
export type LessonModel = z.infer<typeof LessonModel>;
