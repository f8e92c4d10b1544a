import { expect, test } from "vitest";
import type { ChatDocument } from "#core/assistant/context.ts";
import { range } from "#core/base/lists.ts";
import { citedBlockIds } from "#core/documents/citation-markers.ts";
import { readBlocks } from "#worker/testing/pages.ts";
import { CHAT, testAssistant, writes } from "../../testing/assistant.ts";
import { filler, heading } from "../../testing/retrieval.ts";
import { textToFacts } from "../facts.ts";
import { trimDocuments } from "./budget.ts";

const RULES = readBlocks(
  heading("Khen thưởng"),
  "Giấy khen được ghi vào học bạ của học sinh.",
  heading("Lưu trữ"),
  "Học bạ được nhà trường lưu giữ lâu dài.",
);

async function askingAboutRules(options?: Parameters<typeof testAssistant>[0]) {
  const app = await testAssistant(options);
  const rules = app.add(RULES);
  const found = app.retrieval.preview(app.projectId, "học bạ").passages;
  const question = { text: "Học bạ ghi gì?", passages: found.map(({ chunkId, stamp }) => ({ id: chunkId, stamp })) };
  return { ...app, rules, question, praise: rules.blockId("Giấy khen"), keeping: rules.blockId("Học bạ được") };
}

test("an answer keeps the citations whose quotation is in a block that was sent", async () => {
  const { ask, backend, question, praise, keeping, rules } = await askingAboutRules();
  const madeUp = await ask(question);
  expect(citedBlockIds(madeUp.text)).toEqual(expect.arrayContaining([praise, keeping]));

  backend.next(CHAT, writes(`“ghi vào học bạ” [B: ${praise}`, `“đốt đi” [b:${keeping}]`, `Khác [b:${rules.id}:p9:b9]`));
  expect((await ask(question)).text).toBe(`“ghi vào học bạ” [b:${praise}]\n“đốt đi”\nKhác`);
});

test("a marker that the end of a full block parts is still judged whole", async () => {
  const { ask, backend, question, praise, rules } = await askingAboutRules();
  const prose = "a".repeat(19_990);
  backend.next(CHAT, writes(`${prose} [b:${rules.id}:p9:b9] và. Rồi [b:${praise}]`));
  expect((await ask(question)).blocks.map((block) => "text" in block && block.text).join("")).toBe(
    `${prose} và. Rồi [b:${praise}]`,
  );
});

test("a block that is locked while the answer is written leaves it, and the answer leaves later questions", async () => {
  const { ask, backend, question, praise, rules, requests } = await askingAboutRules();
  backend.next(CHAT, { ...writes("Có.", "::unseen x", `[b:${praise}]`), until: () => rules.hide(praise) });
  const { blocks, conversationId } = await ask(question);
  expect(blocks.map(({ kind }) => kind)).toEqual(["text", "unseen"]);
  await ask({ conversationId });
  expect(requests()[1]?.history).toEqual([{ role: "user", text: question.text }]);
});

test("what is locked during a wait is not in the second request", async () => {
  const app = await askingAboutRules({ sleep: async () => app.rules.hide(app.praise) });
  app.backend.next(CHAT, { refuse: "RATE_LIMITED" });
  await app.ask(app.question);
  expect(app.requests().map((request) => JSON.stringify(request).includes("Giấy khen"))).toEqual([true, false]);
});

test.each([
  ["a short document", RULES, "du"],
  ["one with a block too long for a passage", readBlocks("x".repeat(13_000), filler(100)), "cat"],
])("asked for all of it, %s is sent and marked", async (_, reading, toanVan) => {
  const { ask, add, requests } = await testAssistant();
  add(reading);
  expect(await ask({ text: "tom tat ca bai" })).toMatchObject({ errorCode: null });
  expect(requests()[0]?.documents).toMatchObject([{ toanVan }]);
});

test("the oldest items of the screen make room for the project's guide and for the budget", async () => {
  const { send, answerIn, call, projectId, requests } = await testAssistant();
  await call("setProjectInstructions", { id: projectId, text: "Viết ngắn." });
  const facts = textToFacts("screen", "x".repeat(2000));
  const sent = await send({ context: range(20).map((at) => ({ id: `item${at}`, label: "Mục", facts })) });
  await answerIn(sent);
  const ids = requests()[0]!.context.map(({ id }) => id);
  expect([sent.contextTrimmedTo, ids[0], ...ids.slice(-2)]).toEqual([12, "item9", "item19", `huong_dan.${projectId}`]);
});

test.each([
  [[2, 2], 10_000, [2], 2],
  [Array(22).fill(2), 1, Array(20).fill(2), 4],
])("documents of %j passages of %i characters are trimmed from the end", (counts, length, kept, dropped) => {
  const passage = { id: "c", path: "", label: null, text: "x".repeat(length) };
  const entries = counts.map(
    (count): ChatDocument => ({
      id: "d",
      name: "a",
      genre: "other",
      outline: [],
      passages: Array(count).fill(passage),
    }),
  );
  const trimmed = trimDocuments([], entries);
  expect([trimmed.documents.map(({ passages }) => passages.length), trimmed.dropped]).toEqual([kept, dropped]);
});

test.each([
  ["x".repeat(1300), [500, 500, 300]],
  [`${"x".repeat(20)}\r\n \n`.repeat(45), [480, 480, 66]],
])("a long text becomes facts within their limits (%#)", (text, lengths) => {
  expect(textToFacts("bo_nho", text).map((fact) => fact.text.length)).toEqual(lengths);
});
