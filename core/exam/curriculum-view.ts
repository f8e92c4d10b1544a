/** What the main process tells the interface of the installed curriculum, for choosing subjects, chapters and topics. */
import { z } from "zod";
import { RowKey, Subject } from "../base/subjects.ts";
import { Count, PositiveInt } from "../base/values.ts";
import { Grade, YccdItem } from "./setup.ts";

const Name = z.string().min(1);

export const SubjectInfo = z.strictObject({
  code: Subject,
  name: Name,
  /** Those for which the curriculum has chapters; all twelve when it cannot be read. */
  grades: z.array(Grade),
});
export type SubjectInfo = z.infer<typeof SubjectInfo>;

export const CurriculumTopic = z.strictObject({
  /** Within its chapter. */
  index: PositiveInt,
  /** The key of the matrix row that the topic becomes. */
  key: RowKey,
  name: Name,
  /** Suggested numbers of questions at the four cognitive levels. */
  hint: z.tuple([Count, Count, Count, Count]),
  yccd: z.array(YccdItem),
});
export type CurriculumTopic = z.infer<typeof CurriculumTopic>;

export const CurriculumChapter = z.strictObject({ index: PositiveInt, name: Name, topics: z.array(CurriculumTopic) });
export type CurriculumChapter = z.infer<typeof CurriculumChapter>;
