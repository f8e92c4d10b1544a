/**
 * What is asked of the AI skills that write the knowledge part and the practice part of a slide deck, and what they
 * answer, as data without markup. The desktop's own deck jobs ask for finished slides instead.
 */
import { z } from "zod";
import { SkillText } from "../ai/skill-text.ts";
import { MucDo } from "../base/subjects.ts";
import { OptionNumber } from "../exam/questions.ts";
import { QuizCounts } from "./setup.ts";
import { SkillTextList, SlideRange, TeachSkillBase, YccdRef, YccdRefs } from "./skill-base.ts";

/** The first line of the text sent to each skill. */
export const SLIDE_KNOWLEDGE_HEADER = "YÊU CẦU: SOẠN PHẦN KIẾN THỨC CỦA SLIDE";
export const SLIDE_PRACTICE_HEADER = "YÊU CẦU: SOẠN PHẦN LUYỆN TẬP CỦA SLIDE";

export const SLIDE_ITEM_KINDS = [
  "y", // an ordinary point
  "dinh_nghia", // definition, core concept
  "ghi_nho", // to remember: a tip, a key formula, a common mistake
  "lien_he", // a link to real life
  "de_bai", // a problem statement
  "buoc", // a solution step
  "ket_qua", // the result of an example
  "goi_y", // a hint
  "doc_truoc", // what to read before the next lesson
] as const;

export const SlideItem = z.strictObject({ kieu: z.enum(SLIDE_ITEM_KINDS), text: SkillText(1200) });
export type SlideItem = z.infer<typeof SlideItem>;

/** What the teacher and the students do while a slide is shown. */
const roleFields = { viecGiaoVien: SkillText(600), viecHocSinh: SkillText(600) };

const slidePartFields = {
  tieuDe: SkillText(120),
  items: z.array(SlideItem).min(1).max(8),
  ...roleFields,
  /** The learning outcomes that the slide teaches. */
  yccd: z.array(YccdRef).max(4),
};

/** One slide. A picture that the AI proposes is read loosely. */
export const SlidePart = z.strictObject({ ...slidePartFields, hinh: z.unknown().optional() });
export type SlidePart = z.infer<typeof SlidePart>;

/** The slide for callers of contract generations 1 and 2: no picture. */
export const SlidePartG1 = z.strictObject(slidePartFields);
export type SlidePartG1 = z.infer<typeof SlidePartG1>;

/** Asks "k12.slide.knowledge" for the slides that teach. */
export const SlideKnowledgeInput = z.strictObject({
  ...TeachSkillBase.shape,
  /** The number of knowledge groups. */
  soNhom: z.literal([3, 4]),
  /** The number of slides in all groups together. */
  soSlide: SlideRange,
});
export type SlideKnowledgeInput = z.infer<typeof SlideKnowledgeInput>;

export const SlideKnowledgeFrame = z.strictObject({ soNhom: z.literal([3, 4]), soSlide: SlideRange, yccd: YccdRefs });
export type SlideKnowledgeFrame = z.infer<typeof SlideKnowledgeFrame>;

const knowledgeOutput = <Part extends z.ZodType>(part: Part) =>
  z.strictObject({
    /** The lesson's objectives. */
    mucTieu: z.strictObject({ items: SkillTextList(2, 6, 300), ...roleFields }),
    /** The warm-up. */
    khoiDong: part,
    nhom: z
      .array(z.strictObject({ ten: SkillText(120), slides: z.array(part).min(1).max(6) }))
      .min(3)
      .max(4),
    /** Worked examples. */
    viDu: z.array(part).min(1).max(2),
  });

export const SlideKnowledgeOutput = knowledgeOutput(SlidePart);
export type SlideKnowledgeOutput = z.infer<typeof SlideKnowledgeOutput>;
export const SlideKnowledgeOutputG1 = knowledgeOutput(SlidePartG1);
export type SlideKnowledgeOutputG1 = z.infer<typeof SlideKnowledgeOutputG1>;

/** Asks "k12.slide.practice" for the slides that practise and sum up. */
export const SlidePracticeInput = z.strictObject({ ...TeachSkillBase.shape, quiz: QuizCounts });
export type SlidePracticeInput = z.infer<typeof SlidePracticeInput>;

export const SlidePracticeFrame = z.strictObject({ quiz: QuizCounts, yccd: YccdRefs });
export type SlidePracticeFrame = z.infer<typeof SlidePracticeFrame>;

export const PracticeQuestion = z.strictObject({
  mucDo: MucDo,
  deBai: SkillText(2000),
  phuongAn: z.tuple([SkillText(500), SkillText(500), SkillText(500), SkillText(500)]),
  dapAn: OptionNumber,
  /** Why it is right. */
  giaiThich: SkillText(600),
  yccd: YccdRef.nullable(),
});
export type PracticeQuestion = z.infer<typeof PracticeQuestion>;

export const SummaryTable = z.strictObject({
  tieuDe: SkillText(120),
  /** Column heads and rows. That each row fills the columns is checked with the rest of the answer. */
  bang: z.strictObject({
    cot: SkillTextList(2, 4, 120),
    hang: z
      .array(SkillTextList(2, 4, 300))
      .min(1)
      .max(8),
  }),
  ...roleFields,
});
export type SummaryTable = z.infer<typeof SummaryTable>;

const practiceOutput = <Part extends z.ZodType>(part: Part) =>
  z.strictObject({
    quiz: z.array(PracticeQuestion).min(3).max(10),
    /** Practice in class, and homework. */
    luyenTap: part,
    btvn: part,
    tomTat: z.array(SummaryTable).min(1).max(2),
    /** The wrap-up. */
    tongKet: z.strictObject({ tieuDe: SkillText(120), items: SkillTextList(2, 6, 300), ...roleFields }),
  });

export const SlidePracticeOutput = practiceOutput(SlidePart);
export type SlidePracticeOutput = z.infer<typeof SlidePracticeOutput>;
export const SlidePracticeOutputG1 = practiceOutput(SlidePartG1);
export type SlidePracticeOutputG1 = z.infer<typeof SlidePracticeOutputG1>;
