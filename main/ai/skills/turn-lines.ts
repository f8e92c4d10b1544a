/**
 * What user turns are made of. A turn opens with its skill's header, states the facts in labelled lines, carries long
 * material in blocks, and ends with a machine line. The prompts name these labels word for word: change both or neither.
 */
import { MUC_DO_LEVELS, MUC_DO_NAMES } from "#core/base/subjects.ts";
import { KHUNG_HEADER, type TeachSkillBase } from "#core/teach/skill-base.ts";

export const turnText = (...lines: string[]) => lines.join("\n");

/** Keeps a teacher's text from starting a line, where it could pass for one of our labels. */
export const oneLine = (text: string) => text.replace(/\r\n?|\n/g, " ");

export const quoted = (text: string) => `"${oneLine(text)}"`;

export const lineOr = (text: string, whenBlank: string) => oneLine(text).trim() || whenBlank;

export const textBlock = (head: string, text: string, end: string) => [head, text.replace(/\r\n?/g, "\n"), end];

/** Repeats the figures that the answer must keep to. */
export const machineLine = <Frame>(frame: Frame, prefix = KHUNG_HEADER) => prefix + JSON.stringify(frame);

/** "Nhận biết 3, Vận dụng 2": the levels that have questions. */
export const levelCounts = (counts: readonly number[]) =>
  MUC_DO_LEVELS.filter((level) => counts[level - 1])
    .map((level) => `${MUC_DO_NAMES[level]} ${counts[level - 1]}`)
    .join(", ");

export const outcomeIds = ({ yccd }: TeachSkillBase) => yccd.map(({ id }) => id);

export const lessonHeaderLines = ({ monTen, lop, chuong, chuDe, tenBai, yccd, ghiChu }: TeachSkillBase) => [
  `Môn: ${oneLine(monTen)}. Lớp ${lop}.`,
  `Chương: ${oneLine(chuong)}`,
  `Chủ đề: ${oneLine(chuDe)}`,
  `Tên bài dạy (trọng tâm): ${oneLine(tenBai)}`,
  yccd.length === 0 ? "Yêu cầu cần đạt của chủ đề: không có trong khung." : "Yêu cầu cần đạt của chủ đề:",
  ...yccd.map(({ id, text }) => `${id}: ${oneLine(text)}`),
  `Ghi chú của giáo viên: ${lineOr(ghiChu, "(không có)")}`,
];
