/*
 * Checks where hidden marks and citations land when a document is read a second time. Pages are
 * written as arrays of short texts, from which an old and a fresh reading are built. Both go
 * through the real carrying code, and the resulting ids are compared without the document's id,
 * such as "p1:b2" for the second block of page 1 or "s1" for the first section. Nothing is stored,
 * so the cases do not depend on one another.
 */
import { expect, test } from "vitest";
import type { DocumentBlock } from "#core/documents/reading.ts";
import { testBlock, testSection } from "../testing/documents.ts";
import { carriedBlockIds, carryExclusions } from "./carried-exclusions.ts";

const doc = "0a1b2c3d-0000-0000-0000-00000000000f";

/** Pages of blocks by their texts; each block that begins with "#" opens a section of one page. */
function reading(...pages: string[][]) {
  const blocks = pages.flatMap((texts, page) =>
    texts.map((text, index) => testBlock(doc, page + 1, index + 1, { text })),
  );
  // The "#" stays in the block's text, so "#a" and "A" are different texts when blocks are
  // matched.
  const headings = blocks.filter(({ text }) => text.startsWith("#"));
  const toSection = ({ id, pageNo }: DocumentBlock, index: number) =>
    testSection(doc, index + 1, id, { firstPage: pageNo, lastPage: pageNo });
  return { blocks, sections: headings.map(toSection) };
}

/** Where marks on the given blocks and sections end up, without the document's id. */
const carry = (targets: string[], old: ReturnType<typeof reading>, fresh: ReturnType<typeof reading>) =>
  carryExclusions(
    doc,
    targets.map((target) => ({ targetId: `${doc}:${target}`, createdAt: "then" })),
    old,
    fresh,
  ).map(({ targetId }) => targetId.slice(doc.length + 1));

// Columns: name, marked targets, old pages, fresh pages, expected targets. When a page's text
// without white space is unchanged, position decides: in "x", "y", "a", "a" the last block starts
// at 3, and in "x y", "a", "a" that place is in b3. When it has changed, any place with the same
// text counts, and fewer places than before hide the whole page.
test.each<[string, string[], string[][], string[][], string[]]>([
  ["nothing changed", ["p1:b2", "s1"], [["#a", "b", ""]], [["#a", "b", ""]], ["p1:b2", "s1"]],
  ["a new heading comes before", ["p1:b2", "s1"], [["#a", "b"]], [["#new", "#a", "b"]], ["p1:b3", "s2"]],
  ["the block now goes on", ["p1:b1"], [["a b"]], [["x", "a  b c"]], ["p1:b2"]],
  ["the second of two alike", ["p1:b4"], [["x", "y", "a", "a"]], [["x y", "a", "a"]], ["p1:b3"]],
  ["two alike are read in another order", ["p1:b3"], [["a", "x", "a"]], [["a", "a", "x"]], ["p1:b1", "p1:b2"]],
  ["it is cut, and its like is joined", ["p1:b1"], [["a b", "a", "b"]], [["a", "b", "a b"]], ["p1:b1", "p1:b2"]],
  ["text is recognised in a picture", ["p1:b1"], [[""]], [["a", ""]], ["p1:b1", "p1:b2"]],
  ["another one alike appears", ["p1:b1"], [["a", "x"]], [["a", "x", "a"]], ["p1:b1", "p1:b3"]],
  ["the same text on another page only", ["p1:b1"], [["a"], []], [["x", "y"], ["a"]], ["p1:b1", "p1:b2"]],
  ["the block is cut in two", ["p1:b1"], [["a b"]], [["a", "b"]], ["p1:b1", "p1:b2"]],
  ["the heading is gone", ["s1"], [["#a", "b"]], [["A", "b"]], ["p1:b1", "p1:b2"]],
  ["the first of two alike is joined to the block before", ["p1:b2"], [["x", "a", "a"]], [["x a", "a"]], ["p1:b1"]],
  ["one of two alike is gone", ["p1:b1"], [["a", "x", "a"]], [["y", "x", "a"]], ["p1:b1", "p1:b2", "p1:b3"]],
  [
    "a new heading cuts the section",
    ["s1"],
    [["#a"], ["b", "c"], ["d"]],
    [["#a"], ["b", "#new", "c"], ["d"]],
    ["s1", "p2:b3", "p3:b1"],
  ],
  ["the page has no text now", ["p1:b1"], [["a"]], [[]], ["p1:b0"]],
  ["the page has text again", ["p1:b0"], [[]], [["a", ""]], ["p1:b1", "p1:b2"]],
])("what is hidden from the AI stays hidden: %s", (_, targets, old, fresh, expected) => {
  expect(carry(targets, reading(...old), reading(...fresh))).toEqual(expected);
});

test("a scan in the middle of a hidden section stays hidden, though it had a page number and now has a heading", () => {
  const old = reading(["#a"], ["2"], ["b"]);
  // Page 2 must lie strictly between the first and last page, or its changed text would not count
  // as newly read.
  old.sections[0]!.lastPage = 3;
  const fresh = reading(["#a"], ["2", "#new", "c"], ["b"]);
  // Sorted because blocks carried one by one come before those of newly read pages.
  expect(carry(["s1"], old, fresh).sort()).toEqual(["p2:b2", "p2:b3", "p3:b1", "s1"]);
});

test("the end of a row stays hidden when it is moved to the table on the page before", () => {
  const fresh = reading(["row end"], ["next row"]);
  // An empty array is enough to make the block a table; `continuesFrom` then adds p1:b1 to the
  // hidden blocks of page 2.
  Object.assign(fresh.blocks[1]!, { cells: [], continuesFrom: fresh.blocks[0]!.id });
  expect(carry(["p2:b1"], reading([], ["end next row"]), fresh)).toEqual(["p1:b1", "p2:b1"]);
});

// Unlike a mark, a citation gets a single block. With as many alike as before, the rank among them
// decides, so the second "a" goes to b3 and not to b2, the first match.
test.each<[string, string, string[], string[], string]>([
  ["the second of two alike", "p1:b2", ["a", "a"], ["x", "a", "a"], "p1:b3"],
  ["a block that is cut in two", "p1:b1", ["a b"], ["x", "a", "b"], "p1:b2"],
  ["a text that is gone keeps only its page", "p1:b1", ["a"], ["x"], "p1:b0"],
])("a citation follows its text: %s", (_, cited, old, fresh, expected) => {
  expect(carriedBlockIds(doc, reading(old), reading(fresh)).cited(`${doc}:${cited}`)).toBe(`${doc}:${expected}`);
});
