import { expect, test } from "vitest";
import { type AssistantBlock, ChatOutput } from "#core/assistant/blocks.ts";
import type { ChatInput } from "#core/assistant/input.ts";
import { appendStreamEvent } from "#core/assistant/merge.ts";
import { splitText } from "#core/base/plain-text.ts";
import { chatInput, readReply } from "../../../testing/skills.ts";
import { createReplyReader } from "./reply-reader.ts";

const FACT = "::fact usage.month";
const MARKER = "[b:3f2a9c1e-7b4d-4e8a-9c21-5d6e7f8a9b0c:p4:b12]";
const times = (count: number, line: string) => `${line}\n`.repeat(count);
const brief = (block: AssistantBlock) => (block.kind === "text" ? block.text : `<${block.kind}>`);

test.each<[answer: string, blocks: string[], reasons: string[], input?: Partial<ChatInput>]>([
  ["\n \n  A\r\n \n\tB \n\n", ["  A\n \n\tB "], []],
  [":\n ::fact x\na::b\n:", [":\n ::fact x\na::b\n:"], []],
  ["A\n::facts x\n:: fact x\nB", ["A\nB"], ["directive.unknown", "directive.unknown"]],
  [`A\n\n${FACT}\n\nB\n${FACT}`, ["A", "<fact>", "B", "<fact>"], []],
  ["::fact\n::fact usage.other\n::step x", [], ["fact.empty", "fact.unknown", "step.kind"]],
  ["::nghe x\n::nghe\n::nghe", ["<nghe>"], ["nghe.again", "nghe.again"], { kieu: "ban_nghe" }],
  [
    '::card {\n::card {"command":"open_screen","label":"Mở","target":"deck"}',
    [],
    ["card.json", "card.contract.card.target:custom"],
  ],
  ['::card {"command":"open_screen","label":"Mở","target":"home"}', [], ["card.command.open_screen"], { commands: [] }],
  [`${FACT.padEnd(4000)}\n${FACT.padEnd(4001)}`, ["<fact>"], ["directive.long"]],
  [`${FACT.padEnd(4001)}\n::hinh {"kieu":"svg"}`, ["<fact>"], ["hinh.figure"], { kieu: "minh_hoa" }],
  [
    times(4, "::suggest a") + times(2, '::tep {"loai":"pdf","ten":"a"}'),
    ["<suggest>", "<suggest>", "<suggest>", "<tep>"],
    [],
  ],
  [`::suggest /giaoan a\n::suggest /rubric\n::suggest a ${MARKER}\n::suggest ${"a".repeat(5000)}`, [], []],
  [String.raw`::hoi {"cau":"$\frac{1}{2}$?","chon":["b","c"]}`, ["<hoi>"], []],
  [`::hoi {"cau":"a","chon":["b","${MARKER}"]}\n::hoi {"kind":"nghe"}\n::hoi []`, [], []],
  ['::suggest a\n::hoi {"cau":"a","chon":["b","c"]}', ["<hoi>"], [], { suggest: undefined }],
  [`${times(80, FACT)}A\nB\n${FACT}\n::suggest a`, Array(80).fill("<fact>"), ["text.cap", "blocks.cap"]],
  [`${times(79, FACT)}${"a".repeat(20_001)}\nb`, [...Array(79).fill("<fact>"), "a".repeat(20_000)], ["text.cap"]],
  [`a${"😀".repeat(10_000)}`, [`a${"😀".repeat(9999)}`, "😀"], []],
])("answer %#: the same blocks, whole and in pieces, stored and live", (answer, blocks, reasons, fields) => {
  const input = chatInput(fields);
  const whole = readReply(input, answer);
  expect([whole.blocks.map(brief), whole.reasons, whole.dropped]).toEqual([blocks, reasons, reasons.length]);

  for (const pieces of [[...answer], splitText(answer, 7)]) {
    const reader = createReplyReader(input);
    const events = [...pieces.flatMap((piece) => reader.push(piece)), ...reader.end()];
    const live = events.reduce<AssistantBlock[]>((merged, event) => appendStreamEvent(merged, event, Infinity), []);
    expect([ChatOutput.parse(reader.result()).blocks, live, reader.reasons()]).toEqual([
      whole.blocks,
      whole.blocks,
      reasons,
    ]);
  }
});

test("a suggestion stays in the kind of its answer, unless it names a skill", () => {
  const { blocks } = readReply(chatInput({ kieu: "giai_bai" }), "::suggest Cách khác\n::suggest /cauhoi \t Ra 5 câu ");
  expect(blocks).toMatchObject([
    { text: "Cách khác", kieu: "giai_bai" },
    { text: "Ra 5 câu", kieu: "cau_hoi" },
  ]);
});

test("a formula in a quiz keeps a backslash that the model did not double", () => {
  const line = String.raw`::quiz {"cauHoi":"$\frac{1}{2}$?","phuongAn":["$2 \times \sqrt{3}$","b","c","d"],"dapAn":0,"giaiThich":"a\nb"}`;
  expect(readReply(chatInput({ kieu: "cau_hoi" }), line).blocks).toMatchObject([
    { quiz: { cauHoi: "$\\frac{1}{2}$?", phuongAn: ["$2 \\times \\sqrt{3}$", "b", "c", "d"], giaiThich: "a\nb" } },
  ]);
});
