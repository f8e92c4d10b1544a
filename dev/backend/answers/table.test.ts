import katex from "katex";
import "katex/contrib/mhchem";
import { expect, test } from "vitest";
import { SUBJECT_NAMES, type Subject } from "#core/base/subjects.ts";
import { ExamItemsOutput } from "#core/exam/skills.ts";
import { SHORT_BODY_CHARS } from "#core/teach/lesson-model.ts";
import { lookupSkill } from "#main/ai/skills/registry.ts";
import type { Target } from "../twists.ts";
import { ANSWERS } from "./table.ts";

const textsOf = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsOf);

/** The answer, once it has passed what the answer of a real model must pass. */
function answerOf(skillId: Target, given: unknown) {
  const { spec, outputContract, checkOutput } = lookupSkill(skillId)!;
  const input = spec.inputContract.parse(given);
  const output = outputContract.parse(ANSWERS[skillId]!.write(input));
  expect(checkOutput?.(input, output)).toEqual([]);
  for (const [, formula] of textsOf(output).flatMap((text) => [...text.matchAll(/\$([^$]+)\$/g)])) {
    katex.renderToString(formula!, { strict: "error" });
  }
  return output;
}

const TOPICS: [Subject, number, string][] = [
  ["toan", 4, "Phân số"],
  ["toan", 10, "Tập hợp"],
  ["toan", 10, "Hàm số bậc hai"],
  ["toan", 10, "Hệ thức lượng trong tam giác"],
  ["toan", 10, "Xác suất"],
  ["khtn", 9, "Năng lượng"],
  ["lichsu", 10, "Văn minh Đại Việt"],
];

test.each(TOPICS)("the questions for %s %i, %s fill the matrix", (mon, lop, chuDe) => {
  const yccd = [1, 2].map((n) => ({ ma: `toan.10.1.1.${n}`, text: `Nêu được ý thứ ${n}` }));
  const { questions } = ExamItemsOutput.parse(
    answerOf("k12.exam.items", {
      ...{ mon, monTen: SUBJECT_NAMES[mon], lop, chuong: [], hinhThuc: "tn", thangDiem: 10, doKhoTong: "cao" },
      phan: { so: 1, tren: 1 },
      rows: [{ id: "R2", chuDe, cau: [12, 10, 6, 2], yccd }],
      essays: [{ row: "R2", mucDo: 3, diem: 150 }],
      ghiChu: "",
    }),
  );
  expect([1, 2, 3, 4].map((level) => questions.filter(({ mucDo }) => mucDo === level).length)).toEqual([12, 10, 6, 2]);
  expect(questions.filter(({ loai }) => loai === "tl")).toMatchObject([{ mucDo: 3 }]);
  for (const question of questions) {
    expect(question.deBai).toContain("Minh họa");
    if (question.loai === "tn") expect(new Set(question.phuongAn).size).toBe(4);
  }
});

test.each(TOPICS)("the lesson plan for %s %i, %s is long enough to be kept", (mon, lop, chuDe) => {
  const topic = { mon, monTen: SUBJECT_NAMES[mon], lop, chuong: "Một", chuDe, tenBai: chuDe, yccd: [], ghiChu: "" };
  const body = answerOf("k12.lesson.body", { ...topic, soTiet: 1, phut: 45 });
  const withoutFigures = JSON.parse(JSON.stringify(body, (key, value) => (key === "hinh" ? undefined : value)));
  expect(textsOf(withoutFigures).join("").length).toBeGreaterThan(SHORT_BODY_CHARS);
});

test.each([
  ["soạn giáo án hóa học 11 bài cân bằng hoá, nhiều thí nghiệm", { mon: "hoahoc", lop: 11, thieu: [] }],
  ["Định lí Pythagore cho lớp 8A1", { mon: "toan", lop: 8, chuDe: "Định lí Pythagore", thieu: ["mon"] }],
  ["làm slide thật đẹp", { vietLai: "", chuDe: "", thieu: ["mon", "lop", "noi_dung"] }],
])("the brief of: %s", (cau, brief) => {
  expect(answerOf("k12.teach.brief", { loai: "lesson", cau })).toMatchObject(brief);
});
