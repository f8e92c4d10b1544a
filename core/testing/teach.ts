/** The smallest lesson setup and a complete body, for tests to change what they are about. */
import type { LessonActivity, LessonBody } from "../teach/lesson-model.ts";
import type { TeachSetup } from "../teach/setup.ts";

/**
 * The setup lists this outcome and each default activity of the body claims it, so the two
 * fixtures agree as long as both use this constant.
 */
export const OUTCOME = "toan.10.3.1.1";

export const teachSetup = (change: Partial<TeachSetup> = {}): TeachSetup => ({
  mon: "toan",
  lop: 10,
  chuong: { index: 3, name: "Hàm số" },
  chuDe: { index: 1, key: "c3t1", name: "Hàm số bậc hai", yccd: [{ ma: OUTCOME, text: "Vẽ được parabol." }] },
  tenBai: "Parabol",
  header: { truong: "", to: "", giaoVien: "" },
  ghiChu: "",
  ...change,
});

/** Each argument changes one activity. */
export function lessonBody(...changes: Partial<LessonActivity>[]): LessonBody {
  // One object stands for all four steps of all four activities, so a test that mutates a step in
  // place changes sixteen places.
  const step = { gvHs: "GV nêu.", sanPham: "Lời giải." };
  // A missing argument spreads as nothing. lessonBody({}, { phut: 30 }) therefore changes only the
  // second activity, from 20 to 30.
  const activity = (place: number, phut: number): LessonActivity => ({
    phut,
    yccd: [OUTCOME],
    mucTieu: "Hiểu.",
    noiDung: "Đồ thị.",
    sanPham: "Bài làm.",
    toChuc: [step, step, step, step],
    ...changes[place],
  });
  // The default times are 5 + 20 + 15 + 5 = 45.
  return {
    mucTieu: {
      kienThuc: ["Biết."],
      nangLuc: { chung: ["Tự học."], dacThu: ["Tư duy."], so: ["Vẽ."] },
      phamChat: ["Chăm."],
    },
    thietBi: { giaoVien: ["Máy chiếu."], hocSinh: ["Thước."] },
    hoatDong: [activity(0, 5), activity(1, 20), activity(2, 15), activity(3, 5)],
  };
}
