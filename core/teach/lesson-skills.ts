/**
 * What the main process asks of the AI skills that write and review a lesson plan, and what they answer. The backend
 * service and the local AI tool hold to the same records.
 */
import { z } from "zod";
import { SkillText } from "../ai/skill-text.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Grade } from "../exam/setup.ts";
import {
  LESSON_LIST_LIMITS,
  LESSON_TEXT_LIMITS,
  REVIEW_CRITERIA,
  ReviewItem,
  STEP_PRODUCT_MAX,
} from "./lesson-model.ts";
import { LESSON_MINUTES, SUBJECT_NAME_MAX, TEN_BAI_MAX } from "./setup.ts";
import { SkillTextList, TeachSkillBase, YccdRef, YccdRefs } from "./skill-base.ts";

/** The first line of the text sent to each skill. */
export const LESSON_BODY_HEADER = "YÊU CẦU: SOẠN THÂN GIÁO ÁN";
export const LESSON_REVIEW_HEADER = "YÊU CẦU: THẨM ĐỊNH GIÁO ÁN";

/** Asks "k12.lesson.body" for the plan of one period. */
export const LessonBodyInput = z.strictObject({
  ...TeachSkillBase.shape,
  soTiet: z.literal(1),
  phut: z.literal(LESSON_MINUTES),
});
export type LessonBodyInput = z.infer<typeof LessonBodyInput>;

export const LessonBodyFrame = z.strictObject({ yccd: YccdRefs, phut: z.literal(LESSON_MINUTES) });
export type LessonBodyFrame = z.infer<typeof LessonBodyFrame>;

const activityFields = (stepProductMax: number) => {
  const Step = z.strictObject({ gvHs: SkillText(3000), sanPham: SkillText(stepProductMax) });
  return {
    phut: z.int().min(1).max(LESSON_MINUTES),
    yccd: z.array(YccdRef).max(6),
    mucTieu: SkillText(2000),
    noiDung: SkillText(4000),
    sanPham: SkillText(2000),
    toChuc: z.tuple([Step, Step, Step, Step]),
  };
};

const list = (key: keyof typeof LESSON_LIST_LIMITS) =>
  SkillTextList(1, LESSON_LIST_LIMITS[key], LESSON_TEXT_LIMITS.line);

/** The shape of `LessonBody` with nothing left empty. */
const bodyOutput = <Activity extends z.ZodType>(activity: Activity) =>
  z.strictObject({
    mucTieu: z.strictObject({
      kienThuc: list("kienThuc"),
      nangLuc: z.strictObject({ chung: list("chung"), dacThu: list("dacThu"), so: list("so") }),
      phamChat: list("phamChat"),
    }),
    thietBi: z.strictObject({ giaoVien: list("giaoVien"), hocSinh: list("hocSinh") }),
    hoatDong: z.tuple([activity, activity, activity, activity]),
  });

/** A figure is read loosely: one that cannot be drawn is dropped, and the activity stays. */
const hinh = z.unknown().optional();

export const AiActivity = z.strictObject({ ...activityFields(STEP_PRODUCT_MAX), hinh });
export type AiActivity = z.infer<typeof AiActivity>;

export const LessonBodyOutput = bodyOutput(AiActivity);
export type LessonBodyOutput = z.infer<typeof LessonBodyOutput>;

/** The answer for callers of contract generations 1 to 5: no figures, and shorter products of the steps. */
export const LessonBodyOutputG1 = bodyOutput(z.strictObject(activityFields(2000)));
export type LessonBodyOutputG1 = z.infer<typeof LessonBodyOutputG1>;

/** The answer for callers of contract generation 6: figures, but still shorter products. */
export const LessonBodyOutputG6 = bodyOutput(z.strictObject({ ...activityFields(2000), hinh }));
export type LessonBodyOutputG6 = z.infer<typeof LessonBodyOutputG6>;

/** The longest plain text of a lesson plan that is sent to a skill. */
export const LESSON_TEXT_MAX = 60_000;

/** Asks "k12.lesson.review" to judge a plan by the criteria of `LessonReview`. */
export const LessonReviewInput = z.strictObject({
  monTen: Utf16Text(1, SUBJECT_NAME_MAX),
  lop: Grade,
  chuDe: SkillText(200),
  tenBai: SkillText(TEN_BAI_MAX),
  /** The plan as plain text. */
  giaoAn: SkillText(LESSON_TEXT_MAX),
});
export type LessonReviewInput = z.infer<typeof LessonReviewInput>;

/** `n` criteria. */
export const LessonReviewFrame = z.strictObject({ n: z.literal(REVIEW_CRITERIA) });
export type LessonReviewFrame = z.infer<typeof LessonReviewFrame>;

export const LessonReviewOutput = z.strictObject({ items: z.array(ReviewItem).length(REVIEW_CRITERIA) });
export type LessonReviewOutput = z.infer<typeof LessonReviewOutput>;
