import { expect, test } from "vitest";
import { SkillText } from "../ai/skill-text.ts";
import { ExamItemsInput, ExamItemsOutput, ExamItemsOutputG1, ExamItemsPlan, ExamVerifyOutput } from "./skills.ts";

test.each([
  ["  *\n ***\n", "  *\n ***"],
  ["  a\n", "a"],
  ["\u00a0\u3000a", "a"],
  ["\na", undefined],
  ["  \ta", undefined],
  ["\u00a0\ra", undefined],
  ["    ", undefined],
  [`  ${"😀".repeat(5)}  `, "😀".repeat(5)],
  [`${"😀".repeat(5)}a`, undefined],
])("skill text %j", (text, expected) => {
  expect(SkillText(10).safeParse(text).data).toBe(expected);
});

const choice = {
  loai: "tn",
  row: "R99",
  mucDo: 1,
  yccdMa: "",
  deBai: "Tính 1 + 1.",
  phuongAn: ["1", "2", "3", "4"],
  dapAn: 2,
};
const accepts = (schema: typeof ExamItemsOutput | typeof ExamItemsOutputG1, question: object) =>
  schema.safeParse({ questions: [question] }).success;

test("a written question", () => {
  expect(accepts(ExamItemsOutput, choice)).toBe(true);
  const bad = [{ row: "R100" }, { row: "r1" }, { dapAn: null }, { id: "q1" }, { phuongAn: ["1", "2", "3", " "] }];
  for (const change of bad)
    expect(accepts(ExamItemsOutput, { ...choice, ...change }), JSON.stringify(change)).toBe(false);
});

test("figures are read loosely, and as text from the first prompt", () => {
  const figures = [{ kieu: "?" }, "<svg/>", null, undefined];
  expect(figures.map((hinh) => accepts(ExamItemsOutput, { ...choice, hinh }))).toEqual([true, true, true, true]);
  expect(figures.map((hinh) => accepts(ExamItemsOutputG1, { ...choice, hinh }))).toEqual([false, true, false, true]);
});

test("a change that names no field to change is refused", () => {
  const answer = {
    checked: 0,
    changes: [
      { i: 1, lyDo: "Sai dấu", dapAn: 3 },
      { i: 2, lyDo: "Sai dấu" },
    ],
  };
  expect(ExamVerifyOutput.safeParse(answer).error?.issues).toMatchObject([
    { path: ["changes", 1], message: "thay đổi không có trường nào" },
  ]);
});

test("an essay is requested with its points, and the plan keeps its key order", () => {
  const essay = { diem: 150, mucDo: 2, row: "R1" };
  const request = {
    mon: "toan",
    monTen: "Toán",
    lop: 10,
    chuong: [],
    hinhThuc: "tn_tl",
    thangDiem: 10,
    doKhoTong: "thap",
    phan: { so: 1, tren: 1 },
    rows: [{ id: "R1", chuDe: "Mệnh đề", cau: [2, 1, 0, 0], yccd: [] }],
    essays: [essay],
    ghiChu: "",
  };
  expect(ExamItemsInput.safeParse(request).success).toBe(true);
  expect(ExamItemsInput.safeParse({ ...request, essays: [{ ...essay, diem: 0 }] }).success).toBe(false);

  const rows = [{ yccd: ["toan.10.3.2.1", "toan.10.3.2.2"], cau: [2, 1, 0, 0], id: "R1" }];
  expect(JSON.stringify(ExamItemsPlan.parse({ essays: [essay], rows }))).toBe(
    '{"rows":[{"id":"R1","cau":[2,1,0,0],"yccd":["toan.10.3.2.1","toan.10.3.2.2"]}],' +
      '"essays":[{"row":"R1","mucDo":2,"diem":150}]}',
  );
});
