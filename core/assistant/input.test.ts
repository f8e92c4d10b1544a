import { expect, test } from "vitest";
import { jsonUtf8Size } from "../base/byte-size.ts";
import type { ChatDocument, ContextItem } from "./context.ts";
import { CONTEXT_MAX_BYTES, WHOLE_TEXT_MAX_BYTES } from "./context-budget.ts";
import { ChatInput } from "./input.ts";

test.each([
  ["ệ", 5],
  ["😀", 6],
  ['"\n', 6],
  ["\ud83d", 8],
  [{ a: undefined, b: null }, 10],
])("the bytes of %j as compact JSON", (value, bytes) => {
  expect(jsonUtf8Size(value)).toBe(bytes);
});

/** Items that take exactly so many bytes. */
function contextOf(bytes: number): ContextItem[] {
  const items = Array.from({ length: 2 }, (_, index) => ({
    id: `item${index}`,
    label: "ệ",
    facts: Array.from({ length: 40 }, () => ({ id: "a.b", text: "a" })),
  }));
  let missing = bytes - jsonUtf8Size(items);
  for (const fact of items.flatMap((item) => item.facts)) {
    const added = Math.min(missing, 499);
    fact.text += "a".repeat(added);
    missing -= added;
  }
  return items;
}

const documentId = "0a1b2c3d-0000-0000-0000-00000000000f";

/** A document of somewhat more than so many bytes. */
const documentOf = (bytes: number, toanVan?: "du" | "cat"): ChatDocument => ({
  id: documentId,
  name: "SGK",
  genre: "textbook",
  outline: [],
  passages: Array.from({ length: Math.ceil(bytes / 10_000) }, (_, index) => ({
    id: `${documentId}:c${index + 1}`,
    path: "",
    label: null,
    text: "a".repeat(Math.min(bytes, 10_000)),
  })),
  toanVan,
});

const contextTooBig = [["context"], "ngữ cảnh vượt 24 KB"];
const allTooBig = [["documents"], "ngữ cảnh và tài liệu vượt giới hạn"];

test.each([
  ["a full context", contextOf(CONTEXT_MAX_BYTES), undefined, []],
  ["a full context and no document", contextOf(CONTEXT_MAX_BYTES), [], []],
  ["a byte more", contextOf(CONTEXT_MAX_BYTES + 1), undefined, [contextTooBig]],
  ["a full context and a passage", contextOf(CONTEXT_MAX_BYTES), [documentOf(1)], [allTooBig]],
  ["a full context and a whole document", contextOf(CONTEXT_MAX_BYTES), [documentOf(600_000, "cat")], []],
  ["a whole document that is too long", [], [documentOf(WHOLE_TEXT_MAX_BYTES, "du")], [allTooBig]],
  ["both too big", contextOf(CONTEXT_MAX_BYTES + 1), [documentOf(WHOLE_TEXT_MAX_BYTES, "du")], [contextTooBig]],
])("the budget of a request: %s", (_, context, documents, expected) => {
  const input = { message: " Chào ", screen: "home", context, history: [], commands: [], documents };
  const issues = ChatInput.safeParse(input).error?.issues ?? [];
  expect(issues.map(({ path, message }) => [path, message])).toEqual(expected);
});
