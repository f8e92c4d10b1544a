import { expect, test } from "vitest";
import type { z } from "zod";
import { Figure } from "../artifact/figure.ts";
import { EXAM_ACK_KEY_PATTERN } from "./gates.ts";
import { ExamModel, VerificationRecord } from "./model.ts";
import { ExamQuestion } from "./questions.ts";
import { ExamPrefill, ExamSetup, YccdItem } from "./setup.ts";

const row = { key: "c1t1", chuDe: "Mệnh đề", chuong: 1, cau: [2, 1, 0, 0], yccd: [] };
const setup = {
  mon: "toan",
  lop: 10,
  chuong: [{ index: 1, name: "Mệnh đề và tập hợp" }],
  loaiDe: "kt45",
  thoiGian: 45,
  hinhThuc: "tn_tl",
  soBaiTuLuan: 0,
  thangDiem: 10,
  diemTN: 700,
  diemTL: 0,
  soMaDe: 24,
  header: { so: " ", truong: "", to: "", giaoVien: "", namHoc: "", hocKy: null },
  ghiChu: "",
  matrix: [row],
};
const question = { id: "q1", row: "c1t1", mucDo: 1, yccdMa: null, deBai: "Tính 1 + 1.", hinh: null };
const choice = { ...question, loai: "tn", phuongAn: ["1", "2", "3", ""], dapAn: null };
const essay = { ...question, loai: "tl", huongDanCham: "Đúng: 2.", diem: 150 };
const model = { format: 1, setup, questions: [choice], verify: null, prefilled: ["mon"] };

const issues = (schema: z.ZodType, value: unknown) =>
  schema.safeParse(value).error?.issues.map(({ path, message }) => `${path.join(".")}: ${message}`) ?? [];

test.each<[string, z.ZodType, unknown, string[]]>([
  ["a setup whose points do not add up yet", ExamSetup, setup, []],
  [
    "a setup with two faults",
    ExamSetup,
    { ...setup, matrix: [row, row], hinhThuc: "tn", soBaiTuLuan: 3 },
    ["matrix: khoá dòng bị lặp", "soBaiTuLuan: đề trắc nghiệm không có bài tự luận"],
  ],
  ["an outcome code", YccdItem, { ma: "toan.13.1.1.1", text: "x" }, ["ma: mã YCCĐ không hợp lệ"]],
  ["an unfinished question", ExamModel, model, []],
  [
    "a model with two faults",
    ExamModel,
    { ...model, questions: [choice, { ...essay, row: "f9" }] },
    ["questions: mã câu bị lặp", "questions: câu thuộc dòng không có trong ma trận"],
  ],
  [
    "a fault of the setup inside a model",
    ExamModel,
    { ...model, setup: { ...setup, matrix: [row, row] } },
    ["setup.matrix: khoá dòng bị lặp"],
  ],
  ["an essay without points", ExamQuestion, { ...essay, diem: 0 }, ["diem: điểm phải lớn hơn 0"]],
])("%s", (_, schema, value, expected) => {
  expect(issues(schema, value)).toEqual(expected);
});

test("texts of a setup are trimmed, those of its heading are not", () => {
  const parsed = ExamSetup.parse({ ...setup, matrix: [{ ...row, chuDe: " Mệnh đề " }] });
  expect(parsed.matrix[0]?.chuDe).toBe("Mệnh đề");
  expect(parsed.header.so).toBe(" ");
});

const graph = { kieu: "do_thi", ham: [{ f: "x^2", nhan: "" }], x: [-5, 5], y: [0, 1000], diem: [], moTa: "" };

test.each<[z.ZodType, unknown, unknown[]]>([
  [
    ExamSetup,
    setup,
    [
      { ...setup, thoiGian: 30 },
      { ...setup, thangDiem: 20 },
      { ...setup, soMaDe: 25 },
      { ...setup, matrix: [{ ...row, cau: [1, 1, 1] }] },
      { ...setup, matrix: [{ ...row, chuDe: "  " }] },
      { ...setup, header: { ...setup.header, lop: "10A" } },
    ],
  ],
  [
    ExamPrefill,
    { mon: "toan", lop: 10 },
    [
      { mon: "toan", lop: 10, soBaiTuLuan: 0 },
      { mon: "toan", lop: 10, chuong: [] },
    ],
  ],
  [ExamModel, { ...model, layout: 2 }, [{ ...model, layout: 1 }]],
  [
    VerificationRecord,
    { state: "partial", reason: "count", changes: [], unsettled: "all" },
    [{ state: "partial", reason: "count", changes: [], unsettled: [] }],
  ],
  [
    Figure,
    graph,
    [
      { ...graph, x: [2, 2] },
      { ...graph, diem: [{ x: 1000.5, y: 0, nhan: "" }] },
    ],
  ],
  [Figure, { kieu: "bang", dong: [["a"], ["b", "c"]], moTa: "" }, [{ kieu: "bang", dong: [[]], moTa: "" }]],
  // An emoji is two UTF-16 units.
  [
    Figure,
    { kieu: "svg", svg: "😀".repeat(6000), moTa: "" },
    [{ kieu: "svg", svg: `${"😀".repeat(6000)}a`, moTa: "" }],
  ],
])("accepted and refused (%#)", (schema, good, bad) => {
  expect(issues(schema, good)).toEqual([]);
  for (const value of bad) expect(issues(schema, value), JSON.stringify(value).slice(0, 200)).not.toEqual([]);
});

test("only warnings about a question can be acknowledged", () => {
  const keys = ["answer_flag:q3", "essay_plan:q200", "essay_plan:c1t1:2", "options:q3", "answer_flag:q0", "stamp"];
  expect(keys.filter((key) => EXAM_ACK_KEY_PATTERN.test(key))).toEqual(["answer_flag:q3", "essay_plan:q200"]);
});
