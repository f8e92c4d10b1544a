/** The least exam, lesson plan and deck that the store takes, for tests and benchmarks. */

import type { ExamModel } from "#core/exam/model.ts";
import type { DeckModel } from "#core/teach/deck-model.ts";
import type { LessonModel } from "#core/teach/lesson-model.ts";
import type { TeachSetup } from "#core/teach/setup.ts";

/** Every question of the exam has the given text. */
export const examModel = ({ questions = 1, deBai = "Tính 1 + 1." } = {}): ExamModel => ({
  format: 1,
  setup: {
    mon: "toan",
    lop: 10,
    chuong: [{ index: 1, name: "Mệnh đề và tập hợp" }],
    loaiDe: "kt45",
    thoiGian: 45,
    hinhThuc: "tn",
    soBaiTuLuan: 0,
    thangDiem: 10,
    diemTN: 1000,
    diemTL: 0,
    soMaDe: 4,
    header: { so: "", truong: "", to: "", giaoVien: "", namHoc: "", hocKy: 1 },
    ghiChu: "",
    matrix: [{ key: "c1t1", chuDe: "Mệnh đề", chuong: 1, cau: [questions, 0, 0, 0], yccd: [] }],
  },
  questions: Array.from({ length: questions }, (_, index) => ({
    id: `q${index + 1}`,
    loai: "tn",
    row: "c1t1",
    mucDo: 1,
    yccdMa: null,
    deBai,
    phuongAn: ["1", "2", "3", "4"],
    dapAn: 2,
    hinh: null,
  })),
  verify: null,
  prefilled: [],
});

/**
 * Treat this as read-only: lessonModel hands out this very object and deckModel a shallow copy, so
 * a change to it or its nested parts would show up in other models. The key "c3t2" agrees with the
 * indexes 3 and 2 beside it.
 */
const setup: TeachSetup = {
  mon: "toan",
  lop: 10,
  chuong: { index: 3, name: "Hàm số" },
  chuDe: { index: 2, key: "c3t2", name: "Hàm số bậc hai", yccd: [] },
  tenBai: "",
  header: { truong: "", to: "", giaoVien: "" },
  ghiChu: "",
};

/**
 * Each call makes a new model with its own lists, but the setup is the shared one.
 */
export const lessonModel = (): LessonModel => ({
  format: 1,
  setup,
  body: null,
  review: null,
  guard: null,
  edited: [],
  prefilled: [],
});

/**
 * The spread adds quiz and mauId without touching the setup that lessonModel uses. Called without
 * an argument, it gives a deck whose mauId is null.
 */
export const deckModel = (mauId: string | null = null): DeckModel => ({
  format: 2,
  setup: { ...setup, quiz: [3, 3, 2, 0], mauId },
  giaoDien: null,
  slides: [],
  edited: [],
  prefilled: [],
});
