/**
 * What the main process asks of the two AI skills that write and check the questions of an exam, and what they answer.
 * The local AI tool and the backend service hold to the same records.
 */
import { z } from "zod";
import { SkillText } from "../ai/skill-text.ts";
import { Figure } from "../artifact/figure.ts";
import { MucDo, Subject } from "../base/subjects.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { OptionNumber } from "./questions.ts";
import {
  CellCounts,
  ExamForm,
  Grade,
  MAX_MATRIX_ROWS,
  MAX_NOTE_LENGTH,
  MAX_QUESTIONS,
  Points,
  PointsScale,
} from "./setup.ts";

/** The most questions of one answer of "k12.exam.items". */
export const MAX_ITEMS_PER_CALL = 120;

export const PART_ROW_ID_PATTERN = /^R[1-9]\d?$/;

/** A matrix row within a request: R and its place in the whole matrix, counted from 1. */
export const PartRowId = z.string().regex(PART_ROW_ID_PATTERN);
export type PartRowId = z.infer<typeof PartRowId>;

const OutcomeCode = Utf16Text(0, 80);
const Stem = SkillText(4000);
const Options = z.tuple([SkillText(1000), SkillText(1000), SkillText(1000), SkillText(1000)]);
const MarkingGuide = SkillText(8000);

/** Asks "k12.exam.items" for the questions of a part of the matrix. */
export const ExamItemsInput = z.strictObject({
  mon: Subject,
  /** The subject's name. */
  monTen: Utf16Text(1, 60),
  lop: Grade,
  chuong: z.array(SkillText(200)).max(20),
  hinhThuc: ExamForm,
  thangDiem: PointsScale,
  /** Of the whole matrix: "cao" when it has questions at level 3 or 4. */
  doKhoTong: z.enum(["thap", "cao"]),
  /** This is part `so` of `tren`. */
  phan: z.strictObject({ so: z.int().min(1).max(40), tren: z.int().min(1).max(40) }),
  rows: z
    .array(
      z.strictObject({
        id: PartRowId,
        chuDe: SkillText(200),
        cau: CellCounts,
        yccd: z.array(z.strictObject({ ma: SkillText(80), text: SkillText(2000) })).max(40),
      }),
    )
    .min(1)
    .max(MAX_MATRIX_ROWS),
  /** The essays of this part, with the points that each will give. */
  essays: z
    .array(z.strictObject({ row: PartRowId, mucDo: MucDo, diem: Points.refine((points) => points > 0) }))
    .max(40),
  ghiChu: Utf16Text(0, MAX_NOTE_LENGTH),
});
export type ExamItemsInput = z.infer<typeof ExamItemsInput>;

const itemsOutput = <Drawing extends z.ZodType>(hinh: Drawing) =>
  z.strictObject({
    questions: z
      .array(
        z.discriminatedUnion("loai", [
          z.strictObject({
            loai: z.literal("tn"),
            row: PartRowId,
            mucDo: MucDo,
            yccdMa: OutcomeCode.nullable(),
            deBai: Stem,
            phuongAn: Options,
            dapAn: OptionNumber,
            hinh,
          }),
          z.strictObject({
            loai: z.literal("tl"),
            row: PartRowId,
            mucDo: MucDo,
            yccdMa: OutcomeCode.nullable(),
            deBai: Stem,
            huongDanCham: MarkingGuide,
            hinh,
          }),
        ]),
      )
      .min(1)
      .max(MAX_ITEMS_PER_CALL),
  });

/** A figure is read loosely: one that cannot be drawn is dropped, and the question stays. */
export const ExamItemsOutput = itemsOutput(z.unknown().optional());
export type ExamItemsOutput = z.infer<typeof ExamItemsOutput>;

/** The answer to the skill's first prompt, for callers of contract generations 1 to 3. */
export const ExamItemsOutputG1 = itemsOutput(Utf16Text(0, 20_000).optional());
export type ExamItemsOutputG1 = z.infer<typeof ExamItemsOutputG1>;

/** The place of a question in the exam, counted from 1. */
const QuestionNumber = z.int().min(1).max(MAX_QUESTIONS);

/** Asks "k12.exam.verify" to solve all questions of an exam again. */
export const ExamVerifyInput = z.strictObject({
  mon: Subject,
  monTen: Utf16Text(1, 60),
  lop: Grade,
  /** The matrix rows that have questions. */
  rows: z
    .array(z.strictObject({ id: PartRowId, chuDe: SkillText(200) }))
    .min(1)
    .max(MAX_MATRIX_ROWS),
  questions: z
    .array(
      z.discriminatedUnion("loai", [
        z.strictObject({
          i: QuestionNumber,
          loai: z.literal("tn"),
          row: PartRowId,
          mucDo: MucDo,
          deBai: Stem,
          phuongAn: Options,
          dapAn: OptionNumber,
          hinh: Figure.optional(),
        }),
        z.strictObject({
          i: QuestionNumber,
          loai: z.literal("tl"),
          row: PartRowId,
          mucDo: MucDo,
          deBai: Stem,
          huongDanCham: MarkingGuide,
          diem: Points,
          hinh: Figure.optional(),
        }),
      ]),
    )
    .min(1)
    .max(MAX_QUESTIONS),
});
export type ExamVerifyInput = z.infer<typeof ExamVerifyInput>;

export const ExamVerifyOutput = z.strictObject({
  /** How many questions the checker solved. */
  checked: z.int().min(0).max(MAX_QUESTIONS),
  /** What it would change, and why. */
  changes: z
    .array(
      z
        .strictObject({
          i: QuestionNumber,
          lyDo: SkillText(500),
          dapAn: OptionNumber.optional(),
          deBai: Stem.optional(),
          phuongAn: Options.optional(),
          huongDanCham: MarkingGuide.optional(),
        })
        .refine(
          ({ dapAn, deBai, phuongAn, huongDanCham }) =>
            [dapAn, deBai, phuongAn, huongDanCham].some((field) => field !== undefined),
          "thay đổi không có trường nào",
        ),
    )
    .max(MAX_QUESTIONS),
});
export type ExamVerifyOutput = z.infer<typeof ExamVerifyOutput>;

/** The first line of the text sent to each skill, and the beginning of its last, which compact JSON completes. */
export const EXAM_ITEMS_HEADER = "YÊU CẦU: SINH NGÂN HÀNG CÂU HỎI";
export const EXAM_PLAN_PREFIX = "KẾ HOẠCH (JSON): ";
export const EXAM_VERIFY_HEADER = "YÊU CẦU: KIỂM CHỨNG ĐÁP ÁN";
export const EXAM_STRUCTURE_PREFIX = "CẤU TRÚC (JSON): ";

/** The JSON after `EXAM_PLAN_PREFIX`, with its keys in this order. */
export const ExamItemsPlan = z.strictObject({
  rows: z
    .array(z.strictObject({ id: PartRowId, cau: CellCounts, yccd: z.array(OutcomeCode).max(40) }))
    .min(1)
    .max(MAX_MATRIX_ROWS),
  essays: z.array(z.strictObject({ row: PartRowId, mucDo: MucDo, diem: Points })).max(40),
});
export type ExamItemsPlan = z.infer<typeof ExamItemsPlan>;

/** The JSON after `EXAM_STRUCTURE_PREFIX`, with its keys in this order. */
export const ExamVerifyStructure = z.strictObject({
  /** How many questions there are. */
  n: QuestionNumber,
  /** The numbers of the multiple-choice questions, and the present answer of each. */
  tn: z.array(QuestionNumber).max(MAX_QUESTIONS),
  dapAn: z.array(OptionNumber).max(MAX_QUESTIONS),
});
export type ExamVerifyStructure = z.infer<typeof ExamVerifyStructure>;
