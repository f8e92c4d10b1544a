/** The names that the save dialog proposes for exported files. */
import { slugify } from "../base/plain-text.ts";
import { type Subject, subjectName } from "../base/subjects.ts";
import { toVietnamDate } from "../base/values.ts";

/** `monTen` names a subject outside the catalogue. */
export type FileNameFacts = { mon: Subject; monTen?: string; lop: number; at: Date; ext: string };

/** As in de-vat-ly-lop10-20250105.pdf. */
export const exportFileName = (prefix: string, { mon, monTen, lop, at, ext }: FileNameFacts) =>
  `${prefix}-${slugify(monTen ?? subjectName(mon, lop))}-lop${lop}-${toVietnamDate(at).replaceAll("-", "")}.${ext}`;
