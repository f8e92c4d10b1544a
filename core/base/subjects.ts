/** School subjects, cognitive levels and the codes by which curriculum topics, outcomes and questions are named. */
import { z } from "zod";

export const SUBJECTS = [
  "toan",
  "vatly",
  "hoahoc",
  "sinhhoc",
  "tinhoc",
  "tienganh",
  "lichsu",
  "dialy",
  "lichsu-dialy",
  "khtn",
  "gdcd",
  "congnghe",
  "nguvan",
] as const;
export const Subject = z.enum(SUBJECTS);
export type Subject = z.infer<typeof Subject>;

/** Whatever is for one grade says `subjectName`. */
export const SUBJECT_NAMES: Record<Subject, string> = {
  toan: "Toán",
  vatly: "Vật lý",
  hoahoc: "Hóa học",
  sinhhoc: "Sinh học",
  tinhoc: "Tin học",
  tienganh: "Tiếng Anh",
  lichsu: "Lịch sử",
  dialy: "Địa lí",
  "lichsu-dialy": "Lịch sử và Địa lí",
  khtn: "Khoa học tự nhiên",
  gdcd: "Giáo dục công dân",
  congnghe: "Công nghệ",
  nguvan: "Ngữ văn",
};

/** A subject's name as the given grade calls it. */
export function subjectName(subject: Subject, grade: number) {
  if (subject === "nguvan" && grade <= 5) return "Tiếng Việt";
  if (subject === "gdcd" && grade >= 10) return "Giáo dục kinh tế và pháp luật";
  return SUBJECT_NAMES[subject];
}

/** Cognitive level. Every tuple of four counts is indexed by it, in this order. */
export const MucDo = z.literal([1, 2, 3, 4]);
export type MucDo = z.infer<typeof MucDo>;
export const MUC_DO_LEVELS = [1, 2, 3, 4] as const;
export const MUC_DO_NAMES: Record<MucDo, string> = {
  1: "Nhận biết",
  2: "Thông hiểu",
  3: "Vận dụng",
  4: "Vận dụng cao",
};
export const MUC_DO_SHORT: Record<MucDo, string> = { 1: "NB", 2: "TH", 3: "VD", 4: "VDC" };

/** The one curriculum package that the application knows. */
export const CURRICULUM_PACKAGE_CODE = "gdpt2018";

export const STANDARDS_CODE_PATTERN = /^[a-z0-9-]{1,50}$/;
export const STANDARDS_VERSION_PATTERN = /^[A-Za-z0-9.+-]{1,50}$/;

/** A learning outcome of the package: subject, grade, chapter, topic and position (toan.10.3.2.1). */
export const YCCD_CODE_PATTERN = /^[a-z]+(?:-[a-z]+)?\.(?:[1-9]|1[0-2])\.[1-9]\d?\.[1-9]\d?\.[1-9]\d?$/;

/** A learning outcome that the teacher typed for a free matrix row (tudo.f2.1). */
export const FREE_YCCD_CODE_PATTERN = /^tudo\.f[1-9]\d{0,2}\.[1-9]\d?$/;

/** A matrix row: a topic of the package (c3t2) or a free topic (f4). */
export const ROW_KEY_PATTERN = /^(?:c[1-9]\d?t[1-9]\d?|f[1-9]\d{0,2})$/;
export const RowKey = z.string().regex(ROW_KEY_PATTERN);
export type RowKey = z.infer<typeof RowKey>;

export const QUESTION_ID_PATTERN = /^q[1-9]\d{0,2}$/;
export const QuestionId = z.string().regex(QUESTION_ID_PATTERN);
export type QuestionId = z.infer<typeof QuestionId>;
