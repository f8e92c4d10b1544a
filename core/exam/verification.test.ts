import { expect, test } from "vitest";
import { choice, essay, examSetup, matrixOf } from "../testing/exam.ts";
import type { ExamModel } from "./model.ts";
import { ExamVerifyInput, type ExamVerifyOutput } from "./skills.ts";
import { answerFlags, applyVerifyChanges, buildVerifyInput, mergeVerifyRounds, verifyStateOf } from "./verification.ts";

const setup = examSetup({ matrix: matrixOf([1, 0, 2, 0]) });
const bank = [choice("q1"), choice("q2", { mucDo: 3 }), essay("q3", { mucDo: 3 })];
type Proposal = Omit<ExamVerifyOutput["changes"][number], "lyDo">;
const verified = (checked: number, proposals: Proposal[], lyDo = "Sai") =>
  verifyStateOf(applyVerifyChanges(bank, { checked, changes: proposals.map((change) => ({ ...change, lyDo })) }));

test.each<[string, number, Proposal[], string]>([
  ["the same texts again", 3, [{ i: 1, dapAn: 2, deBai: "Tính $1 + 1$. " }], "verified"],
  ["another answer", 3, [{ i: 1, dapAn: 3 }], "verified q1:changed"],
  ["the same answer under another letter", 3, [{ i: 1, dapAn: 1, phuongAn: ["Hai ", "a", "b", "c"] }], "verified"],
  ["one question too few", 2, [], "count q2:unverified"],
  ["two too few", 1, [{ i: 2, dapAn: 1 }], "count q1:unverified q2:changed q3:unverified"],
  ["a question that is not there", 3, [{ i: 4, dapAn: 1 }], "dropped q2:unverified"],
  [
    "one question twice",
    3,
    [
      { i: 1, deBai: "Mới" },
      { i: 1, dapAn: 4 },
    ],
    "dropped q1:unverified q2:unverified",
  ],
  ["an answer for an essay", 3, [{ i: 3, dapAn: 1 }], "dropped q2:unverified q3:unverified"],
])("the verifier sends %s", (_, checked, proposals, expected) => {
  const verify = verified(checked, proposals);
  const flags = answerFlags({ setup, questions: bank, verify } as ExamModel);
  expect([verify.reason ?? verify.state, ...flags.map((flag) => `${flag.questionId}:${flag.detail}`)].join(" ")).toBe(
    expected,
  );
});

test.each([
  ["Aa × aa", "AA × aa", 2],
  ["sữa", "sửa", 2],
  ["CO", "Co", 2],
  ["1 ∈ A", "1 ∉ A", 2],
  ["if x:\n  a()\n  b()", "if x:\n  a()\nb()", 2],
  ["1 2", "1\n2", 2],
  ["sữa  bò", "sữa bò".normalize("NFD"), 1],
])("the key is moved from %j to %j", (first, second, dapAn) => {
  const question = choice("q1", { phuongAn: [first, second, "c", "d"], dapAn: 1 });
  const { questions, changes } = applyVerifyChanges([question], {
    checked: 1,
    changes: [{ i: 1, lyDo: "Sai", dapAn: 2 }],
  });
  expect(questions).toMatchObject([{ dapAn }]);
  expect(changes.map(({ answer }) => answer)).toEqual(dapAn === 2 ? [true] : []);
});

test("a second round keeps what the first one changed", () => {
  const [first, second] = [verified(3, [{ i: 2, dapAn: 1 }]), verified(3, [{ i: 2, deBai: "Mới" }], "Rõ hơn")];
  expect(mergeVerifyRounds(first, second, bank).changes).toEqual([
    { id: "q2", answer: true, content: true, lyDo: "Rõ hơn" },
  ]);
});

test("any complete stored question can be sent, an incomplete one cannot", () => {
  const input = buildVerifyInput(setup, [choice("q1", { phuongAn: ["\na", "b", "c", "d"] }), essay("q2")]);
  expect(ExamVerifyInput.parse(input)).toEqual(input);
  expect(() => buildVerifyInput(setup, [choice("q7", { dapAn: null })])).toThrow("q7 has no valid answer");
});
