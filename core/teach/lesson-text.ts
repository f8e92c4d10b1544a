/** A lesson plan as plain text under the headings of the official template, for the AI that reviews or builds on it. */
import { describeFigure } from "../artifact/figures/render.ts";
import { isBlank } from "../base/plain-text.ts";
import { ACTIVITY_NAMES, lessonFigureNumbers, STEP_NAMES } from "./lesson-body.ts";
import type { ActivityFigure, LessonActivity, LessonBody } from "./lesson-model.ts";
import type { TeachSetup } from "./setup.ts";
import { lessonNameOf } from "./setup-rules.ts";

/**
 * Stands in for blank parts, so a heading is still followed by something that tells the reader the
 * part is empty.
 */
const UNFILLED = "(chưa có)";

const textOf = (text: string) => (isBlank(text) ? UNFILLED : text);

/**
 * `every` holds for an empty list too, so both [] and ["", " "] give the single line "- (chưa
 * có)"; ["", "A"] gives just "- A".
 */
const listOf = (items: readonly string[]) =>
  (items.every(isBlank) ? [UNFILLED] : items.filter((item) => !isBlank(item))).map((item) => `- ${item}`);

export function lessonPlanText(setup: TeachSetup, body: LessonBody) {
  const { mucTieu, thietBi, hoatDong } = body;
  // Numbered over the whole body at once, because the count runs on from one activity to the next.
  const figureNumbers = lessonFigureNumbers(body);
  return [
    `Tên bài dạy: ${lessonNameOf(setup)}`,
    "Thời gian thực hiện: 1 tiết (45 phút)",
    "I. MỤC TIÊU",
    "1. Về kiến thức",
    ...listOf(mucTieu.kienThuc),
    "2. Về năng lực",
    "a) Năng lực chung:",
    ...listOf(mucTieu.nangLuc.chung),
    "b) Năng lực đặc thù:",
    ...listOf(mucTieu.nangLuc.dacThu),
    "c) Năng lực số:",
    ...listOf(mucTieu.nangLuc.so),
    "3. Về phẩm chất",
    ...listOf(mucTieu.phamChat),
    "II. THIẾT BỊ DẠY HỌC VÀ HỌC LIỆU",
    "1. Giáo viên:",
    ...listOf(thietBi.giaoVien),
    "2. Học sinh:",
    ...listOf(thietBi.hocSinh),
    "III. TIẾN TRÌNH DẠY HỌC",
    ...hoatDong.flatMap((activity, place) => activityLines(activity, place, figureNumbers[place]!)),
  ].join("\n");
}

function activityLines(activity: LessonActivity, place: number, figureNumbers: readonly number[]) {
  // Looks the number up by the index in the stored `hinh`, so filtering by place first would pair
  // captions with wrong numbers. With stored places [sanPham, noiDung] in the first activity, the
  // numbers are [2, 1]: Hình 1 prints under the content, Hình 2 under the product.
  const figureLines = (part: ActivityFigure["o"]) =>
    (activity.hinh ?? []).flatMap(({ o, chuThich, hinh }, index) =>
      o === part ? [`[Hình ${figureNumbers[index]}. ${chuThich}: ${describeFigure(hinh)}]`] : [],
    );
  // Content figures must stay ahead of product figures, the order in which `lessonFigureNumbers`
  // counts them.
  return [
    `Hoạt động ${place + 1}: ${ACTIVITY_NAMES[place]} (${activity.phut} phút)`,
    `a) Mục tiêu: ${textOf(activity.mucTieu)}`,
    `b) Nội dung: ${textOf(activity.noiDung)}`,
    ...figureLines("noiDung"),
    `c) Sản phẩm: ${textOf(activity.sanPham)}`,
    ...figureLines("sanPham"),
    "d) Tổ chức thực hiện:",
    ...activity.toChuc.flatMap((step, index) => [
      `Bước ${index + 1}: ${STEP_NAMES[index]}`,
      textOf(step.gvHs),
      `Sản phẩm: ${textOf(step.sanPham)}`,
    ]),
  ];
}
