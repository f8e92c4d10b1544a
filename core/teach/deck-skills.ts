/**
 * What the main process asks of the AI skills that design a slide deck, write its slides and edit them, and what they
 * answer. There are two sets of skills: "k12.deck.*" for looks of the first kind, "k12.deck2.*" for the second kind.
 * Slides are counted from 1.
 */
import { z } from "zod";
import { Figure } from "../artifact/figure.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { HexColour, Kieu1Look, Kieu2Look, SizeClass } from "./deck-look.ts";
import { DeckTemplateLook } from "./deck-template.ts";
import { LESSON_TEXT_MAX } from "./lesson-skills.ts";
import { QuizCounts } from "./setup.ts";
import { SlideRange, TeachSkillBase } from "./skill-base.ts";
import { SLIDE_CODE_MAX, SlideBackground, SlideKind, SlideLayout } from "./slide.ts";

/** The first line of the text sent to the skills of either kind. */
export const DECK_OUTLINE_HEADER = "YÊU CẦU: LẬP DÀN BÀI VÀ GIAO DIỆN CỦA BỘ SLIDE";
export const DECK_SLIDE_HEADER = "YÊU CẦU: VIẾT MỘT SLIDE HTML";
export const DECK_EDIT_HEADER = "YÊU CẦU: SỬA SLIDE THEO LỜI GIÁO VIÊN";

/** The knowledge and example slides that a deck generation asks an outline for. */
export const DECK_KNOWLEDGE_SLIDES = { min: 7, max: 9 } as const;
/** The slides that an outline may have besides those: one of each other kind. */
export const DECK_OTHER_SLIDES = 8;
/** The most slides of an outline, and so the most calls that write one slide each. */
export const OUTLINE_SLIDES_MAX = 40;

const OutlinePosition = z.int().min(1).max(OUTLINE_SLIDES_MAX);

/** The teacher's PowerPoint template, as far as a skill needs to know it. */
export const TemplateHint = z.strictObject({
  mau: DeckTemplateLook.shape.mau,
  phong: DeckTemplateLook.shape.phong,
  /** The application places the logo at the top right of every slide … */
  coLogo: z.boolean(),
  /** … and the background behind it. */
  coNen: z.boolean(),
  /** The background's colour, and whether it is dark. Older callers leave it out. */
  nen: z.strictObject({ mau: HexColour.nullable(), toi: z.boolean() }).optional(),
});
export type TemplateHint = z.infer<typeof TemplateHint>;

/** A line of a deck's outline. */
export const OutlineSlide = z.strictObject({
  loai: SlideKind,
  tieuDe: Utf16Text(0, 120),
  /** The main idea. */
  y: Utf16Text(0, 600),
  /** The picture or interaction planned. */
  hinh: Utf16Text(0, 300),
  tuongTac: z.boolean(),
  /** For the teacher. */
  ghiChu: Utf16Text(0, 2000),
});
export type OutlineSlide = z.infer<typeof OutlineSlide>;

export const Kieu2OutlineSlide = z.strictObject({
  ...OutlineSlide.shape,
  boCuc: SlideLayout,
  nen: SlideBackground,
  /** The slide morphs from the one before. */
  noi: z.boolean(),
});
export type Kieu2OutlineSlide = z.infer<typeof Kieu2OutlineSlide>;

/** Problems that the application found in the previous answer. */
const Problems = z.array(Utf16Text(0, 200)).max(10).nullable();

export const DeckOutlineInput = z.strictObject({
  ...TeachSkillBase.shape,
  /** Counts knowledge and example slides. */
  soSlide: SlideRange,
  quiz: QuizCounts,
  /** The text of the project's latest approved lesson plan on the same topic. */
  giaoAn: Utf16Text(0, LESSON_TEXT_MAX).nullable(),
  mau: TemplateHint.nullable(),
});
export type DeckOutlineInput = z.infer<typeof DeckOutlineInput>;

export const Kieu2OutlineInput = z.strictObject({ ...DeckOutlineInput.shape, loi: Problems });
export type Kieu2OutlineInput = z.infer<typeof Kieu2OutlineInput>;

export const DeckOutlineFrame = z.strictObject({
  soSlide: SlideRange,
  /** The most slides of the whole outline: `soSlide.max` and `DECK_OTHER_SLIDES`. */
  toiDa: OutlinePosition,
  quiz: QuizCounts,
});
export type DeckOutlineFrame = z.infer<typeof DeckOutlineFrame>;

export const DeckOutlineOutput = z.strictObject({
  giaoDien: Kieu1Look,
  slides: z.array(OutlineSlide).min(3).max(OUTLINE_SLIDES_MAX),
});
export type DeckOutlineOutput = z.infer<typeof DeckOutlineOutput>;

export const Kieu2OutlineOutput = z.strictObject({
  giaoDien: Kieu2Look,
  slides: z.array(Kieu2OutlineSlide).min(3).max(OUTLINE_SLIDES_MAX),
});
export type Kieu2OutlineOutput = z.infer<typeof Kieu2OutlineOutput>;

const code = { html: Utf16Text(0, SLIDE_CODE_MAX), js: Utf16Text(0, SLIDE_CODE_MAX) };

/** One slide, as the skills of both kinds write it. */
export const SlideCode = z.strictObject({
  ...code,
  /** For the teacher. */
  ghiChu: Utf16Text(0, 2000),
});
export type SlideCode = z.infer<typeof SlideCode>;

export const DeckSlideInput = z.strictObject({
  ...TeachSkillBase.shape,
  giaoDien: Kieu1Look,
  mau: TemplateHint.nullable(),
  danBai: z.array(OutlineSlide).max(OUTLINE_SLIDES_MAX),
  /** The slide of the outline to write. */
  viTri: OutlinePosition,
  /** What the teacher asks of this slide. */
  yeuCau: Utf16Text(0, 1000).nullable(),
  /** The previous version of the slide and its problems, when it is written again. */
  truoc: z.strictObject(code).nullable(),
  loi: Problems,
});
export type DeckSlideInput = z.infer<typeof DeckSlideInput>;

export const Kieu2SlideInput = z.strictObject({
  ...DeckSlideInput.shape,
  giaoDien: Kieu2Look,
  danBai: z.array(Kieu2OutlineSlide).max(OUTLINE_SLIDES_MAX),
  coChu: SizeClass,
});
export type Kieu2SlideInput = z.infer<typeof Kieu2SlideInput>;

export const DeckSlideFrame = z.strictObject({
  viTri: OutlinePosition,
  loai: SlideKind,
  tuongTac: z.boolean(),
  /** The slide is written again. */
  sua: z.boolean(),
});
export type DeckSlideFrame = z.infer<typeof DeckSlideFrame>;

const deckLine = { loai: SlideKind, tieuDe: Utf16Text(0, 120) };

export const DeckEditInput = z.strictObject({
  ...TeachSkillBase.shape,
  giaoDien: Kieu1Look,
  /** The deck's slides. */
  danBai: z.array(z.strictObject(deckLine)).max(OUTLINE_SLIDES_MAX),
  /** The slide that is open on the screen, and its present state. */
  viTri: OutlinePosition,
  slide: SlideCode,
  /** The teacher's words. */
  yeuCau: Utf16Text(1, 2000),
  /** What teacher and assistant said before. */
  lichSu: z.array(z.strictObject({ vai: z.enum(["gv", "ai"]), text: Utf16Text(0, 2000) })).max(6),
  /** Older callers leave it out. */
  mau: TemplateHint.nullable().optional(),
  /** A figure of the assistant's to place in the slide. */
  hinh: Figure.optional(),
});
export type DeckEditInput = z.infer<typeof DeckEditInput>;

export const Kieu2EditInput = z.strictObject({
  ...DeckEditInput.shape,
  giaoDien: Kieu2Look,
  danBai: z.array(z.strictObject({ ...deckLine, boCuc: SlideLayout, nen: SlideBackground })).max(OUTLINE_SLIDES_MAX),
  coChu: SizeClass,
});
export type Kieu2EditInput = z.infer<typeof Kieu2EditInput>;

export const DeckEditFrame = z.strictObject({
  viTri: z.int(),
  /** How many slides the deck has. */
  soSlide: z.int().min(0).max(OUTLINE_SLIDES_MAX),
});
export type DeckEditFrame = z.infer<typeof DeckEditFrame>;

const editAnswer = <Look extends z.ZodType>(look: Look) =>
  z.strictObject({
    /** The reply shown to the teacher. */
    traLoi: Utf16Text(0, 2000),
    /** What changes: nothing, the open slide, or the whole deck. */
    phamVi: z.enum(["khong", "slide", "bo"]),
    /** The open slide, written anew. */
    slide: SlideCode.nullable(),
    /** The new look of the whole deck. */
    giaoDien: look.nullable(),
    /** The slides to write again, and what to ask for them. */
    lamLai: z
      .strictObject({ viTri: z.array(OutlinePosition).min(1).max(OUTLINE_SLIDES_MAX), yeuCau: Utf16Text(0, 1000) })
      .nullable(),
  });

type EditScope = { phamVi: "khong" | "slide" | "bo"; slide: unknown; giaoDien: unknown; lamLai: unknown };

/** Refuses an answer whose changes do not fit the scope that it names. */
export function checkDeckEditScope({ phamVi, slide, giaoDien, lamLai }: EditScope, context: z.RefinementCtx) {
  const refuse = (message: string) => context.addIssue({ code: "custom", message });
  if (phamVi === "khong" && (slide !== null || giaoDien !== null || lamLai !== null))
    refuse("khong: slide, giaoDien and lamLai must be null");
  if (phamVi === "slide" && (slide === null || giaoDien !== null || lamLai !== null))
    refuse("slide: slide is required, giaoDien and lamLai must be null");
  // A slide may come along; it is not used.
  if (phamVi === "bo" && giaoDien === null && lamLai === null) refuse("bo: giaoDien or lamLai is required");
}

export const DeckEditOutput = editAnswer(Kieu1Look).superRefine(checkDeckEditScope);
export type DeckEditOutput = z.infer<typeof DeckEditOutput>;

export const Kieu2EditOutput = editAnswer(Kieu2Look).superRefine(checkDeckEditScope);
export type Kieu2EditOutput = z.infer<typeof Kieu2EditOutput>;
