import { z } from "zod";

export const MAX_EXAM_CODES = 24;
export const FIRST_EXAM_CODE = 101;
export const LAST_EXAM_CODE = FIRST_EXAM_CODE + MAX_EXAM_CODES - 1;

/** The number printed on one shuffled paper: an exam with n codes prints 101 to 100 + n. */
export const ExamCode = z.int().min(FIRST_EXAM_CODE).max(LAST_EXAM_CODE);
export type ExamCode = z.infer<typeof ExamCode>;
