import { expect, test } from "vitest";
import { type AssistantBlock, ChatOutput } from "./blocks.ts";
import { appendStreamEvent } from "./merge.ts";

const merge = (deltas: string[], blocks: AssistantBlock[] = []) =>
  deltas.reduce((merged, text) => appendStreamEvent(merged, { type: "delta", text }), blocks);

test("long prose makes the same valid blocks in one piece and in many, and no pair of surrogates is parted", () => {
  const prose = `a${"😀".repeat(22_000)}`;
  const blocks = merge([prose]);
  expect(blocks.map((block) => block.kind === "text" && block.text.length)).toEqual([19_999, 20_000, 4002]);
  expect(merge(prose.match(/.{1,1000}/gs)!)).toEqual(blocks);
  expect(ChatOutput.safeParse({ blocks, dropped: 0 }).success).toBe(true);
});

test("an answer does not grow beyond its cap of blocks", () => {
  const nearlyFull = Array.from({ length: 79 }, () => ({ kind: "nghe" as const }));
  expect(merge(["a".repeat(50_000)], nearlyFull)).toHaveLength(80);
});
