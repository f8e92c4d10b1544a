import { expect, test } from "vitest";
import { ContextItem } from "#core/assistant/context.ts";
import { range } from "#core/base/lists.ts";
import type { CellCounts } from "#core/exam/setup.ts";
import { choice, examSetup, matrixOf } from "#core/testing/exam.ts";
import { fakeExam } from "../../testing/fake-exam.ts";
import { examScreenFacts } from "./screen-facts.ts";

const questionText = ({ facts }: ContextItem) =>
  facts.flatMap(({ id, text }) => (id.startsWith("exam.question") ? text : [])).join(" ");

test("the facts of the largest exam fit what the assistant may be sent", () => {
  const matrix = matrixOf(...range(40).map((): CellCounts => [5, 0, 0, 0]));
  const questions = range(200).map((at) => choice(`q${at + 1}`, { yccdMa: null, deBai: "😀".repeat(2000) }));
  const [item] = examScreenFacts(fakeExam({ setup: examSetup({ matrix }), questions }), questions[1]).items;
  const facts = Object.fromEntries(ContextItem.parse(item).facts.map(({ id, text }) => [id, text]));
  expect(Object.keys(facts).filter((id) => id.startsWith("exam.row."))).toHaveLength(20);
  expect(facts["exam.matrix"]).toBe("Ma trận 200 câu: NB 200, TH 0, VD 0, VDC 0.");
  expect(questionText(item!).replace(/(?<=😀) (?=😀)/gu, "")).toMatch(
    /^Câu 2 \(trắc nghiệm, Nhận biết, \[R1\] Chủ đề 1\): 😀{2000} Phương án: A\. Một;.* Đáp án: B\.$/u,
  );
});

test("a reading question arrives with its passage, its question and its key, however long its options are", () => {
  const matrix = matrixOf(...range(20).map((): CellCounts => [1, 0, 0, 0]));
  const deBai = `${"Read the passage. ".repeat(220)}What is its main idea?`;
  const option = "word ".repeat(200);
  const question = choice("q1", { yccdMa: null, deBai, phuongAn: [option, option, option, option] });
  const [item] = examScreenFacts(fakeExam({ setup: examSetup({ matrix }), questions: [question] }), question).items;
  expect(questionText(ContextItem.parse(item))).toContain(`${deBai} Phương án: A. word`);
  expect(questionText(item!)).toMatch(/D\. word.* Đáp án: B\.$/);
});

test("a project without AI tells nothing of its exam", () => {
  const exam = fakeExam();
  expect(examScreenFacts({ ...exam, project: { ...exam.project, aiOff: true } }, undefined)).toMatchObject({
    items: [],
    commands: [],
  });
});
