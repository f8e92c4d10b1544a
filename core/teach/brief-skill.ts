/**
 * Reading a teacher's sentence into the subject, grade and topic of new work, and writing it again more clearly: what
 * the main process asks of "k12.teach.brief", and what it answers.
 */
import { z } from "zod";
import { Subject } from "../base/subjects.ts";
import { TrimmedText } from "../base/utf16-text.ts";
import { Grade } from "../exam/setup.ts";
import { SUBJECT_NAME_MAX, TEN_BAI_MAX } from "./setup.ts";

/** The first line of the text sent to the skill. */
export const TEACH_BRIEF_HEADER = "YÊU CẦU: ĐỌC LỜI GIÁO VIÊN THÀNH ĐỀ BÀI SOẠN";

/**
 * What the sentence is for: new work (a lesson plan, a deck, both), or a wish about the lesson or deck in preparation, a
 * note for an exam, a question for the assistant. Of the last three, only the rewriting is of use.
 */
export const TeachBriefKind = z.enum(["lesson", "deck", "bundle", "wish", "exam", "chat"]);
export type TeachBriefKind = z.infer<typeof TeachBriefKind>;

/** A sentence of the teacher, once trimmed. */
export const TeachWish = TrimmedText(1000, 3);

export const TeachBriefInput = z.strictObject({
  loai: TeachBriefKind,
  /** May hold tabs and line feeds. Its characters are checked before it is trimmed. */
  cau: z
    .string()
    .refine((text) => !/[\u0000-\u0008\u000b-\u001f\u007f]/.test(text), "câu không chứa ký tự điều khiển")
    .pipe(TeachWish),
});
export type TeachBriefInput = z.infer<typeof TeachBriefInput>;

export const TeachBriefFrame = z.strictObject({ loai: TeachBriefKind });
export type TeachBriefFrame = z.infer<typeof TeachBriefFrame>;

/** What the sentence may leave out: the subject, the grade, what to teach. */
export const BriefMissingField = z.enum(["mon", "lop", "noi_dung"]);
export type BriefMissingField = z.infer<typeof BriefMissingField>;

export const TeachBrief = z.strictObject({
  /** The request written again, clear and complete. */
  vietLai: TrimmedText(1000, 0),
  mon: Subject,
  monTen: TrimmedText(SUBJECT_NAME_MAX),
  lop: Grade,
  chuDe: TrimmedText(200, 0),
  tenBai: TrimmedText(TEN_BAI_MAX, 0),
  thieu: z.array(BriefMissingField).max(3),
});
export type TeachBrief = z.infer<typeof TeachBrief>;
