/**
 * One slide of a deck, as the deck jobs write it, the editor changes it, and the deck pages and exports show it. It
 * travels inside the deck model.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";

export const SLIDE_KINDS = [
  "bia", // cover
  "muc_tieu", // objectives
  "khoi_dong", // warm-up
  "kien_thuc", // knowledge
  "vi_du", // worked example
  "quiz", // quick quiz
  "luyen_tap", // practice in class
  "btvn", // homework
  "tom_tat", // summary
  "tong_ket", // wrap-up
] as const;
export const SlideKind = z.enum(SLIDE_KINDS);
export type SlideKind = z.infer<typeof SlideKind>;

/** The layouts of the application's own kit. */
export const SLIDE_LAYOUTS = [
  "bia", // cover: lesson name, subject and grade, one introductory sentence, a picture
  "phat_bieu", // one sentence standing alone
  "chu_hinh", // short text on the left, a picture or small model on the right
  "hang_the", // two to four parallel ideas, one card each
  "so_lon", // one number or result as the highlight
  "bang", // rows and columns
  "cac_buoc", // a problem or procedure in three steps under its statement
  "hinh_lon", // a picture or model as the main subject, driven by sliders or buttons
  "trac_nghiem", // one four-choice question with its explanation
  "cam_on", // closing thanks
] as const;
export const SlideLayout = z.enum(SLIDE_LAYOUTS);
export type SlideLayout = z.infer<typeof SlideLayout>;

/** Which colour of the deck's palette lies behind the slide: its `nen`, `nen2`, `dam` or `nhan`. */
export const SLIDE_BACKGROUNDS = ["sang", "sang2", "dam", "nhan"] as const;
export const SlideBackground = z.enum(SLIDE_BACKGROUNDS);
export type SlideBackground = z.infer<typeof SlideBackground>;

export const SlideId = z.string().regex(/^s[0-9a-z]{4,12}$/);
export type SlideId = z.infer<typeof SlideId>;

const QuizTally = z.int().min(0).max(10);

/** What the automatic check found when it showed the slide. */
export const SlideCheck = z.strictObject({
  /** Not yet written or checked; passed; needs the teacher's look. */
  trangThai: z.enum(["chua_viet", "dat", "can_xem"]),
  /** The problems found, in words. */
  loi: z.array(Utf16Text(0, 200)).max(10),
  /** How far the content runs over the slide frame, in px. */
  tranPx: z.int().min(0).max(5000),
  /** How many steps reveal the slide. */
  buoc: z.int().min(0).max(20),
  /** Quick-quiz questions on the slide, by cognitive level. */
  cau: z.tuple([QuizTally, QuizTally, QuizTally, QuizTally]),
  /** The slide's script hung. */
  treo: z.boolean(),
  /** Font families that the slide asks for and the page does not have. */
  phongThieu: z.array(Utf16Text(0, 60)).max(4),
});
export type SlideCheck = z.infer<typeof SlideCheck>;

/** The check of a slide that has not been checked. */
export const DEFAULT_SLIDE_CHECK: SlideCheck = {
  trangThai: "chua_viet",
  loi: [],
  tranPx: 0,
  buoc: 0,
  cau: [0, 0, 0, 0],
  treo: false,
  phongThieu: [],
};

/** The longest markup and the longest script of a slide. */
export const SLIDE_CODE_MAX = 40_000;

export const Slide = z.strictObject({
  id: SlideId,
  loai: SlideKind,
  tieuDe: Utf16Text(0, 120),
  html: Utf16Text(0, SLIDE_CODE_MAX),
  /** Empty for a slide without interaction. */
  js: Utf16Text(0, SLIDE_CODE_MAX),
  /** Speaker notes. */
  ghiChu: Utf16Text(0, 2000),
  kiemTra: SlideCheck,
  // Only slides on the layout kit have the following three.
  boCuc: SlideLayout.optional(),
  nen: SlideBackground.optional(),
  /** The slide morphs from the one before: an element they share moves or changes its size. */
  noi: z.boolean().optional(),
});
export type Slide = z.infer<typeof Slide>;
