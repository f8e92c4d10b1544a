import { expect, test } from "vitest";
import { ContextItem } from "#core/assistant/context.ts";
import { range } from "#core/base/lists.ts";
import type { CellCounts } from "#core/exam/setup.ts";
import { choice, examSetup, matrixOf } from "#core/testing/exam.ts";
import { fakeExam } from "../../testing/fake-exam.ts";
import { examScreenFacts } from "./screen-facts.ts";

test("the facts of the largest exam fit what the assistant may be sent", () => {
  const matrix = matrixOf(...range(40).map((): CellCounts => [5, 0, 0, 0]));
  const questions = range(200).map((at) => choice(`q${at + 1}`, { yccdMa: null, deBai: "😀".repeat(2000) }));
  const [item] = examScreenFacts(fakeExam({ setup: examSetup({ matrix }), questions }), questions[1]).items;
  const facts = Object.fromEntries(ContextItem.parse(item).facts.map(({ id, text }) => [id, text]));
  expect(Object.keys(facts).filter((id) => id.startsWith("exam.row."))).toHaveLength(20);
  expect(facts["exam.matrix"]).toBe("Ma trận 200 câu: NB 200, TH 0, VD 0, VDC 0.");
  expect(facts["exam.question"]).toMatch(
    /^Câu 2 \(trắc nghiệm, Nhận biết, \[R1\] Chủ đề 1\): 😀+… Phương án: A\. Một;.* Đáp án: B\.$/u,
  );
});

test("a project without AI tells nothing of its exam", () => {
  const exam = fakeExam();
  expect(examScreenFacts({ ...exam, project: { ...exam.project, aiOff: true } }, undefined)).toMatchObject({
    items: [],
    commands: [],
  });
});
