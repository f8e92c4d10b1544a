/** The body of a lesson plan as units that gates and edits name, and what can be told from comparing two bodies. */
import { canonicalJson, fingerprintOf, sameData } from "../artifact/fingerprint.ts";
import { sum } from "../base/lists.ts";
import { isBlank } from "../base/plain-text.ts";
import { codePointLength } from "../base/text.ts";
import {
  type ActivityFigure,
  type ActivityStep,
  FIGURE_PLACES,
  LESSON_EDIT_KEYS,
  LESSON_UNIT_KEYS,
  type LessonActivity,
  type LessonBody,
  type LessonEditKey,
  type LessonUnitKey,
} from "./lesson-model.ts";

export const ACTIVITY_NAMES = ["Mở đầu", "Hình thành kiến thức mới", "Luyện tập", "Vận dụng"] as const;

export const STEP_NAMES = [
  "Chuyển giao nhiệm vụ",
  "Thực hiện nhiệm vụ",
  "Báo cáo, thảo luận",
  "Kết luận, nhận định",
] as const;

type UnitValue = string | string[] | ActivityStep;

export function lessonUnitMap({ mucTieu, thietBi, hoatDong }: LessonBody) {
  const activityUnits = hoatDong.flatMap((activity, place) =>
    Object.entries({
      muc_tieu: activity.mucTieu,
      noi_dung: activity.noiDung,
      san_pham: activity.sanPham,
      ...Object.fromEntries(activity.toChuc.map((step, index) => [`buoc${index + 1}`, step])),
      phut: activity.phut,
      yccd: activity.yccd,
    }).map(([part, value]) => [`hd${place + 1}.${part}`, value]),
  );
  const lists: Record<Exclude<LessonUnitKey, `hd${string}`>, string[]> = {
    "muc_tieu.kien_thuc": mucTieu.kienThuc,
    "muc_tieu.nang_luc_chung": mucTieu.nangLuc.chung,
    "muc_tieu.nang_luc_dac_thu": mucTieu.nangLuc.dacThu,
    "muc_tieu.nang_luc_so": mucTieu.nangLuc.so,
    "muc_tieu.pham_chat": mucTieu.phamChat,
    "thiet_bi.giao_vien": thietBi.giaoVien,
    "thiet_bi.hoc_sinh": thietBi.hocSinh,
  };
  return { ...lists, ...Object.fromEntries(activityUnits) } as Record<LessonUnitKey, UnitValue> &
    Record<LessonEditKey, UnitValue | number>;
}

/** 1 to 4, or null for a unit of the objectives or the equipment. */
export const activityOfUnit = (unit: LessonEditKey) => (unit.startsWith("hd") ? Number(unit[2]) : null);

function textsOf(value: UnitValue) {
  if (typeof value === "string") return [value];
  return Array.isArray(value) ? value : [value.gvHs, value.sanPham];
}

/** In the order of the units, without the figures. */
function lessonBodyTexts(body: LessonBody) {
  const units = lessonUnitMap(body);
  return LESSON_UNIT_KEYS.flatMap((unit) => textsOf(units[unit]));
}

/** A list needs one text, a step both of its own. */
export function unfilledLessonUnits(body: LessonBody) {
  const units = lessonUnitMap(body);
  const isUnfilled = (value: UnitValue) => (Array.isArray(value) ? value.every(isBlank) : textsOf(value).some(isBlank));
  return LESSON_UNIT_KEYS.filter((unit) => isUnfilled(units[unit]));
}

export const lessonBodyChars = (body: LessonBody) =>
  sum(lessonBodyTexts(body).map((text) => codePointLength(text.replace(/\s+/g, " ").trim())));

export const lessonMinutesTotal = (body: LessonBody) => sum(body.hoatDong.map(({ phut }) => phut));

/** A review is out of date when it carries another one. */
export const lessonBodyFingerprint = (body: LessonBody) => fingerprintOf(body);

export const figuresAt = ({ hinh = [] }: LessonActivity, place: ActivityFigure["o"]) =>
  hinh.filter(({ o }) => o === place);

/** For each activity the numbers of its figures, as they are listed. They count in print order, through the plan. */
export function lessonFigureNumbers({ hoatDong }: LessonBody) {
  let before = 0;
  return hoatDong.map(({ hinh = [] }) => {
    const printed = FIGURE_PLACES.flatMap((place) => [...hinh.keys()].filter((index) => hinh[index]!.o === place));
    const numbers = hinh.map((_, index) => before + printed.indexOf(index) + 1);
    before += hinh.length;
    return numbers;
  });
}

/** An edit may remove figures, but never add, change or reorder them. */
export const figuresKeptInOrder = (stored: LessonBody, edited: LessonBody) =>
  edited.hoatDong.every(({ hinh = [] }, place) => {
    const known = (stored.hoatDong[place]!.hinh ?? []).map(canonicalJson);
    let next = 0;
    return hinh.every((figure) => {
      next = known.indexOf(canonicalJson(figure), next) + 1;
      return next > 0;
    });
  });

/** A figure counts with the content or the product that it illustrates. */
export function changedLessonUnits(stored: LessonBody, edited: LessonBody) {
  const [before, after] = [lessonUnitMap(stored), lessonUnitMap(edited)];
  const figuresOf = ({ hoatDong }: LessonBody, unit: LessonEditKey) => {
    const activity = hoatDong[(activityOfUnit(unit) ?? 0) - 1];
    if (activity && unit.endsWith(".noi_dung")) return figuresAt(activity, "noiDung");
    return activity && unit.endsWith(".san_pham") ? figuresAt(activity, "sanPham") : [];
  };
  return LESSON_EDIT_KEYS.filter(
    (unit) => !sameData([before[unit], figuresOf(stored, unit)], [after[unit], figuresOf(edited, unit)]),
  );
}
