/*
 * Checks which misread labels are mended and which lines stay as they are.
 */
import { expect, test } from "vitest";
import { mendLabels } from "./label-mends.ts";

// Bars part the lines of a page; a row without a second string must come back unchanged.
test.each([
  ["Điêu 6. Trách nhiệm|l. Tuyên truyền.|9, Kiểm soát", "Điều 6. Trách nhiệm|1. Tuyên truyền.|9. Kiểm soát"],
  [".. Chương lJ . ;|_c) Sửa đổi|ø) Bãi bỏ", "Chương II|c) Sửa đổi|d) Bãi bỏ"],
  ["I. Học phần|2. Tín chỉ", "1. Học phần|2. Tín chỉ"],
  ["I. Mục tiêu|1. Kiến thức|2. Năng lực"],
  ["I. Mục tiêu|II. Chuẩn bị"],
  ["theo khoản|9, Điều 4 của Luật"],
  ["b) Sửa đổi|*) Ghi chú"],
])("%s", (lines, mended = lines) => expect(mendLabels(lines.split("|")).join("|")).toBe(mended));
