/*
 * Feeds sample answers and requests to the schemas of the AI skills, to pin down what each
 * contract edition lets through and how input is normalised. The samples are built from minimal
 * valid pieces, and a case spoils or extends one piece at a time. `accepts` is used where only the
 * verdict counts, `messages` where the wording or the number of refusals matters. Older editions
 * are tested beside the current one, because an answer valid today may be refused by an earlier
 * contract.
 */
import { expect, test } from "vitest";
import type { z } from "zod";
import { TeachBriefInput } from "./brief-skill.ts";
import { DeckEditOutput } from "./deck-skills.ts";
import { LessonBodyOutput, LessonBodyOutputG1, LessonBodyOutputG6, LessonReviewOutput } from "./lesson-skills.ts";
import { YccdRef } from "./skill-base.ts";
import { SlideKnowledgeOutput, SlideKnowledgeOutputG1, SlidePracticeOutput } from "./slide-skills.ts";
import { SlideThemeInput, SlideThemeOutput } from "./theme-skill.ts";

const accepts = (schema: z.ZodType, value: unknown) => schema.safeParse(value).success;
/**
 * Paths are left out, and a value that parses gives an empty list.
 */
const messages = (schema: z.ZodType, value: unknown) =>
  schema.safeParse(value).error?.issues.map((issue) => issue.message) ?? [];

const step = { gvHs: "x", sanPham: "x" };
const activity = { phut: 10, yccd: ["Y1"], mucTieu: "x", noiDung: "x", sanPham: "x", toChuc: [step, step, step, step] };
/**
 * Only the first activity varies. The four add up to 40 minutes and not 45, which the schemas
 * accept: the total is checked elsewhere, by `checkLessonBody`.
 */
const body = (first: object) => ({
  mucTieu: { kienThuc: ["x"], nangLuc: { chung: ["x"], dacThu: ["x"], so: ["x"] }, phamChat: ["x"] },
  thietBi: { giaoVien: ["x"], hocSinh: ["x"] },
  hoatDong: [{ ...activity, ...first }, activity, activity, activity],
});
const longProduct = { toChuc: [{ ...step, sanPham: "x".repeat(4000) }, step, step, step] };

// The three verdicts belong to the first edition, the sixth and the current one, in the order of
// `schemas`. Each edition here takes whatever the one before it took, so figures come in with the
// sixth and the product of 4000 characters only with the current one. The figure's kind is
// nonsense, which shows that its content is not judged at this stage.
test.each([
  ["as short as can be", {}, [true, true, true]],
  ["with a figure", { hinh: { kieu: "?" } }, [false, true, true]],
  ["with a long product of a step", longProduct, [false, false, true]],
  ["with an activity of 0 minutes", { phut: 0 }, [false, false, false]],
  ["with a step missing", { toChuc: [step, step, step] }, [false, false, false]],
  ["with a text that starts on a new line", { noiDung: "\nx" }, [false, false, false]],
])("a lesson body %s, by edition", (_, first, editions) => {
  const schemas = [LessonBodyOutputG1, LessonBodyOutputG6, LessonBodyOutput];
  expect(schemas.map((schema) => accepts(schema, body(first)))).toEqual(editions);
});

test("a review has one item for each criterion, and its notes may be empty", () => {
  const review = (items: number) => ({ items: Array(items).fill({ dat: true, ghiChu: "" }) });
  // Exactly eight items pass; one fewer or one more is refused.
  expect([7, 8, 9].map((items) => accepts(LessonReviewOutput, review(items)))).toEqual([false, true, false]);
});

const roles = { viecGiaoVien: "x", viecHocSinh: "x" };
const part = { tieuDe: "x", items: [{ kieu: "y", text: "x" }], ...roles, yccd: [] };
/**
 * In a slide proposal the picture is a description in words, not a figure object.
 */
const pictured = { ...part, hinh: "a picture" };

test("slides of the knowledge part may propose a picture since contract generation 3", () => {
  const knowledge = {
    mucTieu: { items: ["x", "x"], ...roles },
    khoiDong: part,
    nhom: Array(3).fill({ ten: "x", slides: [part] }),
    viDu: [part],
  };
  expect(accepts(SlideKnowledgeOutputG1, knowledge)).toBe(true);
  // The first edition refuses the extra `hinh` instead of ignoring it, so newer answers cannot be
  // checked against it.
  expect(accepts(SlideKnowledgeOutputG1, { ...knowledge, khoiDong: pictured })).toBe(false);
  expect(accepts(SlideKnowledgeOutput, { ...knowledge, khoiDong: pictured })).toBe(true);
  // At least one worked example slide is required.
  expect(accepts(SlideKnowledgeOutput, { ...knowledge, viDu: [] })).toBe(false);
});

test("the practice part", () => {
  const question = { mucDo: 1, deBai: "x", phuongAn: ["1", "2", "3", "4"], dapAn: 1, giaiThich: "x", yccd: null };
  // The header has two columns, yet a row of three cells passes and one of five does not: the
  // schema bounds the row without comparing it to the header.
  const table = (cells: number) => ({
    tieuDe: "x",
    bang: { cot: ["x", "x"], hang: [Array(cells).fill("x")] },
    ...roles,
  });
  const practice = {
    quiz: [question, question, question],
    luyenTap: part,
    btvn: pictured,
    tomTat: [table(3)],
    tongKet: { tieuDe: "x", items: ["x", "x"], ...roles },
  };
  expect(accepts(SlidePracticeOutput, practice)).toBe(true);
  expect(accepts(SlidePracticeOutput, { ...practice, tomTat: [table(5)] })).toBe(false);
  expect(accepts(SlidePracticeOutput, { ...practice, quiz: [question, question] })).toBe(false);
  // Answers count from 1, so 0 is not the first option but an invalid choice.
  expect(accepts(SlidePracticeOutput, { ...practice, quiz: Array(3).fill({ ...question, dapAn: 0 }) })).toBe(false);
});

test("learning outcomes are referred to as Y1 to Y99", () => {
  // A leading zero, a third digit and a small letter all fail, so an outcome has just one
  // spelling.
  expect(["Y1", "Y99", "Y0", "Y100", "Y01", "y1"].filter((ref) => accepts(YccdRef, ref))).toEqual(["Y1", "Y99"]);
});

const noControl = "mô tả không chứa ký tự điều khiển";
// Control characters are looked for before trimming; otherwise the line feed at the end of the
// third description would vanish unnoticed. The zero-width space and the tag character are refused
// likewise, as they are invisible too. Length is measured after trimming: the last case has six
// characters but only two count, below the minimum of three.
test.each([
  ["  xanh lá  ", []],
  ["\n", [noControl]],
  ["xanh lá\n", [noControl]],
  ["xanh\u200b lá", [noControl]],
  ["xanh\u{E0041} lá", [noControl]],
  ["  xa  ", ["Too small: expected string to have >=3 characters"]],
])("the description %j of a look", (moTa, expected) => {
  expect(messages(SlideThemeInput, { moTa })).toEqual(expected);
});

test("a teacher's sentence may hold tabs and line feeds, but no carriage return", () => {
  // Outer tabs and line feeds are trimmed away, while the one between the two lines stays.
  expect(TeachBriefInput.parse({ loai: "lesson", cau: "\tBài 1\nlớp 6\n" }).cau).toBe("Bài 1\nlớp 6");
  expect(messages(TeachBriefInput, { loai: "lesson", cau: "\r" })).toEqual(["câu không chứa ký tự điều khiển"]);
});

test("a look proposal without a frame and a motion gets none and the usual one", () => {
  // `khung` and `chuyenDong` are missing on purpose, so that parsing has to fill them in.
  const suggestion = {
    ten: " Xanh — nhẹ ",
    coSo: "toi_gian",
    nhan: "#00AAFF",
    nhanPhu: "#00AAFF",
    nen: "#FFFFFF",
    boChu: "noto",
    hoaTiet: "tron",
    thanhTieuDe: "dai",
    kieuThe: "vien",
    matDo: "chuan",
  };
  const goiY = [suggestion, suggestion, suggestion];
  expect(SlideThemeOutput.parse({ goiY }).goiY[0]).toEqual({
    ...suggestion,
    ten: "Xanh — nhẹ",
    khung: null,
    chuyenDong: "hien_dan",
  });
  expect(accepts(SlideThemeOutput, { goiY: [suggestion, suggestion] })).toBe(false);
  // Colours must be in capital hex digits; small ones are refused, not converted.
  expect(accepts(SlideThemeOutput, { goiY: [...goiY.slice(1), { ...suggestion, nen: "#ffffff" }] })).toBe(false);
});

const slide = { html: "", js: "", ghiChu: "" };
const look = { css: "", phong: { tieuDe: "Lexend", than: "Lexend" } };
const redo = { viTri: [1], yeuCau: "" };
/**
 * The message starts with the scope and names the whole rule, so one edit yields one message
 * whichever field is wrong.
 */
const khong = "khong: slide, giaoDien and lamLai must be null";
const one = "slide: slide is required, giaoDien and lamLai must be null";
// The scope `bo` needs a new look or a list of slides to redo. A slide may accompany them, but is
// not enough alone.
test.each([
  ["khong", null, null, null, []],
  ["khong", null, null, redo, [khong]],
  ["slide", slide, null, null, []],
  ["slide", null, null, null, [one]],
  ["slide", slide, look, null, [one]],
  ["bo", slide, null, redo, []],
  ["bo", null, look, null, []],
  ["bo", slide, null, null, ["bo: giaoDien or lamLai is required"]],
])("an edit of the scope %s (case %#)", (phamVi, newSlide, giaoDien, lamLai, expected) => {
  expect(messages(DeckEditOutput, { traLoi: "", phamVi, slide: newSlide, giaoDien, lamLai })).toEqual(expected);
});
