/** The fields of a lesson plan as its editor shows them, and where each lives in the body. */
import {
  LESSON_LIST_LIMITS,
  LESSON_TEXT_LIMITS,
  type LessonBody,
  type LessonUnitKey,
} from "#core/teach/lesson-model.ts";
import { listExcessText } from "../../texts/limit-texts.ts";

type Lists = Omit<LessonBody["mucTieu"], "nangLuc"> & LessonBody["mucTieu"]["nangLuc"] & LessonBody["thietBi"];
export type PlanListKey = keyof Lists;
type PlanListField = { key: PlanListKey; label: string; unit: LessonUnitKey; section: "I" | "II" };

export const planListFields: PlanListField[] = [
  { key: "kienThuc", label: "Về kiến thức", unit: "muc_tieu.kien_thuc", section: "I" },
  { key: "chung", label: "Năng lực chung", unit: "muc_tieu.nang_luc_chung", section: "I" },
  { key: "dacThu", label: "Năng lực đặc thù", unit: "muc_tieu.nang_luc_dac_thu", section: "I" },
  { key: "so", label: "Năng lực số", unit: "muc_tieu.nang_luc_so", section: "I" },
  { key: "phamChat", label: "Về phẩm chất", unit: "muc_tieu.pham_chat", section: "I" },
  { key: "giaoVien", label: "Giáo viên", unit: "thiet_bi.giao_vien", section: "II" },
  { key: "hocSinh", label: "Học sinh", unit: "thiet_bi.hoc_sinh", section: "II" },
];

export const activityTextFields = [
  { key: "mucTieu", unit: "muc_tieu" },
  { key: "noiDung", unit: "noi_dung" },
  { key: "sanPham", unit: "san_pham" },
] as const;

const listsOf = ({ mucTieu: { nangLuc, ...goals }, thietBi }: LessonBody): Lists => ({
  ...goals,
  ...nangLuc,
  ...thietBi,
});

export const readLessonList = (body: LessonBody, key: PlanListKey) => listsOf(body)[key];

export function setLessonListField(body: LessonBody, key: PlanListKey, lines: string[]): LessonBody {
  const lists: Lists = { ...listsOf(body), [key]: lines };
  const { chung, dacThu, so, giaoVien, hocSinh, ...goals } = lists;
  return { ...body, mucTieu: { ...goals, nangLuc: { chung, dacThu, so } }, thietBi: { giaoVien, hocSinh } };
}

/** While the teacher types, a list holds every line as it is; it is stored without blank ones. */
export const trimLessonLists = (body: LessonBody) =>
  planListFields.reduce((trimmed, { key }) => {
    const items = readLessonList(body, key).map((line) => line.trimEnd());
    return setLessonListField(trimmed, key, items.filter(Boolean));
  }, body);

/** The lists that hold more than a plan can, each with the sentence that says so. */
export const overfullLists = (body: LessonBody) =>
  planListFields.flatMap(({ key, label }) => {
    const excess = listExcessText(readLessonList(body, key), {
      lines: LESSON_LIST_LIMITS[key],
      length: LESSON_TEXT_LIMITS.line,
    });
    return excess ? [{ key, label, excess }] : [];
  });

export const countFigures = (body: LessonBody) => body.hoatDong.flatMap(({ hinh = [] }) => hinh).length;

/** Some text names a figure by its number. */
export const mentionsFigure = ({ hoatDong }: LessonBody) =>
  hoatDong
    .flatMap(({ noiDung, sanPham, toChuc }) => [
      noiDung,
      sanPham,
      ...toChuc.flatMap((step) => [step.gvHs, step.sanPham]),
    ])
    .some((text) => /hình\s*\d/i.test(text));
