/** What is said where the teacher has written more than a field holds. */
import { formatInteger } from "./formats.ts";

export const limitTexts = {
  lines: (max: number, count: number) => `Tối đa ${max} dòng, hiện có ${count} dòng. Thầy cô gộp hoặc bỏ bớt.`,
  line: (max: number, n: number, length: number) =>
    `Mỗi dòng tối đa ${formatInteger(max)} ký tự, dòng ${n} hiện có ${formatInteger(length)}. Thầy cô rút gọn hoặc tách dòng.`,
  notSaved: (field: string, why: string) => `Chưa lưu được mục "${field}". ${why}`,
  wishCut: (max: number) =>
    `Yêu cầu của thầy cô dài hơn ${formatInteger(max)} ký tự nên AI chỉ nhận được phần đầu khi soạn. Để không sót ý, thầy cô gửi lại ngắn hơn trong một đoạn chat mới.`,
  full: (max: number) => `Ô này chứa tối đa ${formatInteger(max)} ký tự nên phần vượt quá không được nhận.`,
};

/** A field drops what goes beyond its `maxLength` without a word. A character of two units leaves the last place empty. */
export const fullFieldText = (value: unknown, maxLength = Number.POSITIVE_INFINITY) =>
  String(value).length >= maxLength - 1 ? limitTexts.full(maxLength) : null;

/** Why a list that is typed one item to a line cannot be stored; null when it can. Blank lines are no items. */
export function listExcessText(lines: string[], max: { lines: number; length: number }) {
  const lengths = lines.map((line) => line.trimEnd().length);
  const count = lengths.filter(Boolean).length;
  if (count > max.lines) return limitTexts.lines(max.lines, count);
  const long = lengths.findIndex((length) => length > max.length);
  return long < 0 ? null : limitTexts.line(max.length, long + 1, lengths[long]!);
}
