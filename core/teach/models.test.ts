/*
 * Checks what the stored records of decks, lesson plans, reviews and setups accept, how a deck of
 * format 1 is converted on parsing, and which names and keys are derived from them. A valid
 * `setup` lies under both the deck and the lesson builders, and the cases override single parts of
 * it. `issuesOf` turns a refusal into lines of path and message, so most tests on cross-field
 * rules compare where a problem is reported and not just that there is one.
 */
import { expect, test } from "vitest";
import type { z } from "zod";
import { ACK_KEY_PATTERN } from "./ack-keys.ts";
import { DeckModel } from "./deck-model.ts";
import { LESSON_EDIT_KEYS, LESSON_UNIT_KEYS, type LessonActivity, LessonModel, LessonReview } from "./lesson-model.ts";
import { DeckSetup, lessonSubjectName, TeachPrefill, TeachSetup } from "./setup.ts";
import { teachExportFileName } from "./setup-rules.ts";
import { DEFAULT_SLIDE_CHECK, type Slide } from "./slide.ts";

const CODE = "toan.10.3.2.1";

/**
 * It has no `quiz` or `mauId`, which belong to decks alone, and its empty `tenBai` is valid in
 * storage.
 */
const setup: TeachSetup = {
  mon: "toan",
  lop: 10,
  chuong: { index: 3, name: "Hàm số" },
  chuDe: { index: 2, key: "c3t2", name: "Hàm số bậc hai", yccd: [{ ma: CODE, text: "Vẽ được parabol" }] },
  tenBai: "",
  header: { truong: "", to: "", giaoVien: "" },
  ghiChu: "",
};

/**
 * A value that parses has no error, so the result is an empty list.
 */
const issuesOf = (schema: z.ZodType, value: unknown) =>
  schema.safeParse(value).error?.issues.map((issue) => `${issue.path.join(".")}: ${issue.message}`) ?? [];

/**
 * The slides and the edit mark do not fit the current format on purpose: conversion must drop them
 * without reading them. `fields` goes into the setup last, so an undefined value there removes a
 * field.
 */
const oldDeck = (fields: object) => ({
  format: 1,
  setup: { ...setup, ...fields },
  slides: [{ kind: "text" }],
  edited: ["x"],
});

// A missing or null quiz becomes the default 3, 3, 2, 0. The outdated `templateId` has to be taken
// out before the strict setup record sees it, or the whole deck would be refused.
test.each([
  ["no quiz", {}, [3, 3, 2, 0]],
  ["a null quiz", { quiz: null }, [3, 3, 2, 0]],
  ["its own quiz", { quiz: [2, 2, 2, 2] }, [2, 2, 2, 2]],
  ["a field that no longer exists", { templateId: 4 }, [3, 3, 2, 0]],
])("a deck of the old format with %s keeps its setup and starts empty", (_, fields, quiz) => {
  expect(DeckModel.parse(oldDeck(fields))).toEqual({
    format: 2,
    setup: { ...setup, quiz, mauId: null },
    giaoDien: null,
    slides: [],
    edited: [],
    prefilled: [],
  });
});

// Conversion does not repair a broken setup: a count of 11 exceeds `QUIZ_MAX` and is refused, not
// replaced by the default.
test.each([
  ["without slides", { format: 1, setup }],
  ["whose setup is a list", { ...oldDeck({}), setup: [] }],
  ["whose setup lacks a field", oldDeck({ header: undefined })],
  ["whose quiz is out of bounds", oldDeck({ quiz: [11, 0, 0, 0] })],
  ["of an unknown format", { ...oldDeck({}), format: 3 }],
])("a deck %s is refused", (_, deck) => {
  expect(DeckModel.safeParse(deck).success).toBe(false);
});

const slide = (id: string): Slide => ({
  id,
  loai: "kien_thuc",
  tieuDe: "",
  html: "",
  js: "",
  ghiChu: "",
  kiemTra: DEFAULT_SLIDE_CHECK,
});

test("every repeated slide id of a deck is told where it stands", () => {
  // The converted deck serves as a valid empty model, to which the slides are added afterwards.
  const model = { ...DeckModel.parse(oldDeck({})), slides: ["s0001", "s0002", "s0001", "s0001"].map(slide) };
  // The first holder of an id is not reported; the repeats at positions 2 and 3 each get their own
  // issue.
  expect(issuesOf(DeckModel, model)).toEqual(["slides.2.id: hai slide trùng mã", "slides.3.id: hai slide trùng mã"]);
  expect(issuesOf(DeckModel, { ...model, slides: [slide("s0001"), slide("s0002")] })).toEqual([]);
});

/**
 * Zero minutes and empty texts are storable, so an unfinished plan can be saved; the gates judge
 * completeness.
 */
const activity = (fields: Partial<LessonActivity> = {}): LessonActivity => {
  const step = { gvHs: "", sanPham: "" };
  return { phut: 0, yccd: [], mucTieu: "", noiDung: "", sanPham: "", toChuc: [step, step, step, step], ...fields };
};

const lesson = (...hoatDong: LessonActivity[]) => ({
  format: 1,
  setup,
  body: {
    mucTieu: { kienThuc: [], nangLuc: { chung: [], dacThu: [], so: [] }, phamChat: [] },
    thietBi: { giaoVien: [], hocSinh: [] },
    hoatDong,
  },
  review: null,
  guard: null,
  edited: [],
  prefilled: [],
});

/**
 * A count of 0 gives an empty list, which differs from having no `hinh` at all.
 */
const figures = (count: number) =>
  activity({
    hinh: Array.from({ length: count }, () => ({
      o: "noiDung" as const,
      chuThich: "",
      hinh: { kieu: "svg" as const, svg: "<svg/>", moTa: "" },
    })),
  });

const foreign = "mã YCCĐ không thuộc chủ đề";
// The figure limit spans the plan: 2 + 2 + 2 fits and one more is reported on the list of
// activities. Outcomes are checked within each activity, and a repeat gets the same message as a
// code that the setup does not list.
test.each([
  ["six figures and the topic's outcome", [figures(2), figures(2), figures(2), activity({ yccd: [CODE] })], []],
  ["seven figures", [figures(2), figures(2), figures(2), figures(1)], ["body.hoatDong: quá 6 hình"]],
  [
    "a repeated outcome and one of another topic",
    [activity({ yccd: [CODE, CODE] }), activity({ yccd: ["toan.10.3.2.2"] }), activity(), activity()],
    [`body.hoatDong.0.yccd: ${foreign}`, `body.hoatDong.1.yccd: ${foreign}`],
  ],
])("a lesson plan with %s", (_, activities, issues) => {
  expect(issuesOf(LessonModel, lesson(...activities))).toEqual(issues);
});

test("a lesson plan that lacks an activity, or has an empty list of figures, is refused", () => {
  expect(LessonModel.safeParse(lesson(activity(), activity(), activity({ yccd: ["x"] }))).success).toBe(false);
  // An activity without figures must leave the field out.
  expect(LessonModel.safeParse(lesson(activity(), activity(), activity(), figures(0))).success).toBe(false);
});

// Only two combinations fit: done with no reason and eight items, or failed with a reason and no
// items.
test.each([
  ["done", null, 8, true],
  ["done", null, 7, false],
  ["done", "contract", 8, false],
  ["failed", "contract", 0, true],
  ["failed", "contract", 8, false],
  ["failed", null, 0, false],
])("a review that is %s, with the reason %s and %i items", (state, reason, items, fits) => {
  const review = {
    state,
    reason,
    items: Array(items).fill({ dat: true, ghiChu: "" }),
    at: "2024-03-31T10:00:00Z",
    promptVersion: null,
    fingerprint: "00000000",
  };
  expect(issuesOf(LessonReview, review)).toEqual(fits ? [] : ["items: thẩm định không khớp trạng thái"]);
});

test("setups", () => {
  const free = { ...setup.chuDe, yccd: [{ ma: "tudo.f2.1", text: "x" }] };
  // Only the code changed, and it does not match the pattern for curriculum outcomes.
  expect(TeachSetup.safeParse({ ...setup, chuDe: free }).success).toBe(false);
  // A total of 2 is below `QUIZ_TOTAL_MIN` but parses, since `isQuizInRange` checks the total
  // separately.
  expect(DeckSetup.safeParse({ ...setup, quiz: [0, 1, 1, 0], mauId: null }).success).toBe(true);
  expect(TeachPrefill.safeParse({ mon: "toan", lop: 10, tenBai: "  " }).success).toBe(false);
  expect(lessonSubjectName({ ...setup, mon: "nguvan", lop: 3 })).toBe("Tiếng Việt");
  expect(lessonSubjectName({ ...setup, mon: "nguvan", lop: 3, monTen: "Tiếng Việt" })).toBe("Tiếng Việt");
  // The teacher's own subject name takes precedence over `mon` in the file name and loses its
  // accents there.
  const music = { mon: "nguvan", monTen: "Âm nhạc", lop: 7, kind: "lesson", at: new Date("2026-03-15") } as const;
  expect(teachExportFileName({ ...music, ext: "docx" })).toBe("giao-an-am-nhac-lop7-20260315.docx");
});

test("the parts of a lesson plan are numbered through", () => {
  // Seven keys come before `hd1.muc_tieu` and four activities add seven each: 7 + 28 = 35. The
  // eight further edit keys make two per activity, such as `hd2.phut` and `hd4.yccd`.
  expect([LESSON_UNIT_KEYS.length, LESSON_EDIT_KEYS.length]).toEqual([35, 43]);
  expect([LESSON_UNIT_KEYS[7], LESSON_UNIT_KEYS[34], LESSON_EDIT_KEYS[42]]).toEqual([
    "hd1.muc_tieu",
    "hd4.buoc4",
    "hd4.yccd",
  ]);
});

test.each([
  ["exam", "answer_flag:q12", "answer_flag:q0 anchor_missing:hd1"],
  ["lesson", "anchor_missing:hd1 anchor_missing:hd4", "anchor_missing:hd5 anchor_missing:q1"],
  ["deck", "check:s0a1b deck_level:l4", "deck_level:l0 deck_level:l5 check:S0a1b check:s0a1"],
] as const)("warnings of a %s can be acknowledged under its own keys", (kind, good, bad) => {
  // Filtering for the misjudged keys makes a failure name them.
  expect(good.split(" ").filter((key) => !ACK_KEY_PATTERN[kind].test(key))).toEqual([]);
  expect(bad.split(" ").filter((key) => ACK_KEY_PATTERN[kind].test(key))).toEqual([]);
});
